import NamedField from '@/ui/forms/NamedField.vue'
import { useForm } from '@/ui/forms/useForm.ts'
import { Quasar } from 'quasar'
import { expect, it, vi } from 'vitest'
import { createApp, defineComponent, h } from 'vue'
import FormCard from './FormCard.vue'

it('a collapsed card opens if a field in it is invalid', async () => {
  let form!: ReturnType<typeof useForm<{ days: number | null }>>
  const Page = defineComponent(() => {
    form = useForm({ days: null as number | null }, () => [
      { name: 'days', type: 'number', label: 'Days', required: true },
    ])
    return () => h(FormCard, { title: 'Archive', alwaysFolds: true }, () => h(NamedField, { form, name: 'days' }))
  })
  const place = document.body.appendChild(document.createElement('div'))
  createApp(Page).use(Quasar).mount(place)
  const card = place.querySelector('details')!
  expect(card.textContent).not.toContain('Days')

  expect(form.check()).toBe(false)
  await vi.waitFor(() => expect(card.open).toBe(true))
  expect(card.textContent).toContain('This field is required!')
  expect(form.refusal.value).toBe('')
})
