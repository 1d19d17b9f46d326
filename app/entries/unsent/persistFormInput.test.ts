import { ajax } from '@/core/requests/ajax.ts'
import { useForm } from '@/ui/forms/useForm.ts'
import { expect, test } from 'vitest'
import { createApp, nextTick } from 'vue'
import { persistFormInput } from './persistFormInput.ts'

function open(name = '') {
  let form!: ReturnType<typeof useForm<{ name: string; password: string }>>
  const app = createApp({
    setup() {
      form = useForm({ name, password: '' }, () => [])
      persistFormInput(form, 'article_3', ['password'])
      return () => null
    },
  })
  app.mount(document.createElement('div'))
  return { form, close: () => app.unmount() }
}

test('form input survives the end of the session, except for secrets, until the form is left', async () => {
  ajax.setUID(7)
  const first = open()
  Object.assign(first.form.values, { name: 'Cola', password: 'right password' })
  await nextTick()
  ajax.setUID(null)
  first.close()

  ajax.setUID(7)
  const second = open()
  expect(second.form.values).toEqual({ name: 'Cola', password: '' })
  second.close()
  expect(open().form.values.name).toBe('')
})

test("stored input doesn't hide what a colleague has changed since", async () => {
  ajax.setUID(7)
  const first = open('Cola')
  first.form.values.name = 'Cola light'
  await nextTick()
  ajax.setUID(null)
  first.close()

  ajax.setUID(7)
  expect(open('Lemonade').form.values.name).toBe('Lemonade')
  expect(open('Cola').form.values.name).toBe('Cola light')
})
