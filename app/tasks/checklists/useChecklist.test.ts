import type { Quest, QuestState } from '@api/checklists.ts'
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, shallowRef } from 'vue'
import type { ChecklistApi } from './checklistApi.ts'
import { useChecklist } from './useChecklist.ts'

// The server doesn't answer.
vi.stubGlobal('fetch', () => new Promise(() => undefined))
afterEach(() => void vi.useRealTimers())

it('asks whoever has given the last answer whether all is done, and nobody who only looks on', async () => {
  vi.useFakeTimers()
  const quests: Quest[] = [1, 2].map(ID => ({ ID, questType: 'quest', response: 'none' }))
  const read = (taskID: number, ...states: QuestState[]) =>
    ({
      apiBase: 'tm2/checklists',
      subject: { type: 'TASK', taskID },
      checklist: { ID: 1, quests },
      responses: states.map((state, at) => ({ questID: at + 1, userID: 9, activeUserID: 9, state, createTime: 1 })),
      recipients: { 0: { roles: ['recipient'] } },
    }) as unknown as ChecklistApi
  const api = shallowRef(read(7, 'done'))
  const completed = vi.fn()
  const checklist = effectScope().run(() => useChecklist(() => api.value, { completed, changed: vi.fn() }))!

  api.value = read(7, 'done', 'done')
  await vi.advanceTimersByTimeAsync(5000)
  expect(completed).not.toHaveBeenCalled()

  api.value = read(8, 'done')
  await nextTick()
  checklist.give(quests[1]!, { state: 'done' })
  await vi.advanceTimersByTimeAsync(5000)
  expect(completed).toHaveBeenCalledOnce()
})
