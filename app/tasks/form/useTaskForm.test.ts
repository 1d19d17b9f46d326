import { rights } from '@/core/org/rights.ts'
import { Quasar } from 'quasar'
import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { typeFromUrl } from './formKinds.ts'
import { useTaskForm, type TaskFormApi } from './useTaskForm.ts'

it('warns users who may not create the entry as soon as its form opens', async () => {
  vi.spyOn(rights, 'ready').mockResolvedValue({})
  let task!: TaskFormApi
  const Page = () => null
  createApp({ setup: () => ((task = useTaskForm()), Page) })
    .use(Quasar)
    .mount(document.createElement('div'))
  await vi.waitFor(() => expect(task.form.refusal.value).toBe('You don’t have permission to write this here.'))
})

it('a link to a tool that the hotel no longer has does not open the form of a task', () => {
  expect(typeFromUrl({ toolName: 'lostAndFound', quorlID: '1' })).not.toBe('TASK')
})
