import type { Quest, QuestState } from '@api/checklists.ts'
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, shallowRef } from 'vue'
import type { ChecklistApi } from './checklistApi.ts'
import { meters } from './meters.ts'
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

it('keeps an odd reading as typed until somebody says that it is meant', async () => {
  const quest: Quest = { ID: 1, questType: 'measurement', response: 'number', asset: { ID: 4, name: 'Boiler' } }
  const api = {
    apiBase: 'tm2/checklists',
    subject: { type: 'TASK', taskID: 9 },
    checklist: { ID: 1, quests: [quest] },
    responses: [],
    recipients: { 0: { roles: ['recipient'] } },
  } as unknown as ChecklistApi
  const open = () => effectScope().run(() => useChecklist(() => api, { completed: vi.fn(), changed: vi.fn() }))!
  let isMeant = false
  meters.value = { prepare: vi.fn(), doubt: vi.fn(async () => isMeant) }
  const checklist = open()
  checklist.type(quest, '9999')
  checklist.giveText(quest, '9999')
  await nextTick()
  expect([checklist.typedFor(quest), checklist.answerOf(quest).state]).toEqual(['9999', 'unset'])

  // She comes back to it later, and is asked again.
  isMeant = true
  const later = open()
  expect(later.typedFor(quest)).toBe('9999')
  await nextTick()
  expect([later.typedFor(quest), later.answerOf(quest).response]).toEqual([undefined, '9999'])
})
