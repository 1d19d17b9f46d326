import type { Checklist, Quest } from '@api/tasks/checklists.ts'
import type { UploadApi } from '@/entries/uploads/uploads.ts'
import { isFilled } from '@api/tasks/quests.ts'
import { expect, test, vi } from 'vitest'
import { submit } from '../checklists/editing.ts'
import { checklistSaver, continuedList, listElsewhere } from './checklistOfForm.ts'

vi.mock('../checklists/editing.ts', () => ({ submit: vi.fn(async (list: Checklist) => ({ ...list, ID: 2 })) }))

const quest = (ID: number, formerQuestID?: number): Quest => ({
  ID,
  formerQuestID,
  questType: 'quest',
  response: 'none',
})
const idsOf = (list?: Checklist) => [list?.ID, ...(list?.quests ?? []).map(({ ID }) => ID)]

test('whoever goes on with the draft of an entry changes the items to which its answers belong', () => {
  const own: Checklist = { ID: 1, quests: [quest(11, 5), quest(12, 6)] }
  // The second was moved up, and one was added.
  const kept: Checklist = { ID: 2, quests: [quest(22, 12), quest(21, 11), quest(23)] }
  expect(idsOf(continuedList(kept, own))).toEqual([1, 12, 11, undefined])
  expect(continuedList(own, own)).toBe(own)
  expect(continuedList(kept, undefined)).toBe(kept)
})

test('a list that nobody has changed is saved anew when its answers are to go', async () => {
  const own: Checklist = { ID: 1, quests: [{ ...quest(11), quest: 'Lamp' }] }
  const uploads = { uploaded: [{ ID: 5, role: 'checklist' }], removeMultiple: vi.fn(), addReference: vi.fn() }
  const save = (transferResponses: boolean) =>
    checklistSaver()(uploads as unknown as UploadApi, own, {
      subject: { taskID: 7 },
      mode: 'alone',
      own,
      isDraft: false,
      transferResponses,
    })
  await save(true)
  expect(submit).not.toHaveBeenCalled()
  await save(false)
  expect(submit).toHaveBeenCalledOnce()
})

test('a walk that begins in another hotel has all of its checkpoints', () => {
  const location = [{ type: 'category' as const, ID: 7, name: 'Lobby' }]
  const walk: Checklist = { quests: [{ ...quest(11), questType: 'checkpoint', meta: { location, nfcID: '04:a2' } }] }
  const [checkpoint] = listElsewhere(walk).quests
  expect(checkpoint?.meta).toEqual({ locExtra: 'Lobby' })
  expect(isFilled(checkpoint!)).toBe(true)
})
