/*
 * Checks how a form's checklist keeps or changes its identity: when a draft is continued, when it
 * is saved, and when it is copied to another hotel. Saving runs against a mock, so the tests only
 * see whether a list would be submitted.
 */
import type { Checklist, Quest } from '@api/tasks/checklists.ts'
import type { UploadApi } from '@/entries/uploads/uploads.ts'
import { isFilled } from '@api/tasks/quests.ts'
import { expect, test, vi } from 'vitest'
import { submitChecklist } from '../checklists/editing.ts'
import { checklistSaver, checklistOfDraft, checklistForOtherHotel } from './checklistOfForm.ts'

// Answers like a successful save that gives the list the ID 2.
vi.mock('../checklists/editing.ts', () => ({ submitChecklist: vi.fn(async (list: Checklist) => ({ ...list, ID: 2 })) }))

const quest = (ID: number, formerQuestID?: number): Quest => ({
  ID,
  formerQuestID,
  questType: 'quest',
  response: 'none',
})
const idsOf = (list?: Checklist) => [list?.ID, ...(list?.quests ?? []).map(({ ID }) => ID)]

test("a continued draft changes the items to which the entry's answers belong", () => {
  const stored: Checklist = { ID: 1, quests: [quest(11, 5), quest(12, 6)] }
  // The second item was moved up, and a new one was added.
  const draft: Checklist = { ID: 2, quests: [quest(22, 12), quest(21, 11), quest(23)] }
  // Item 22 was made from 12 and 21 from 11, so they get those IDs back, in the draft's order.
  // Item 23 has no predecessor and stays without an ID.
  expect(idsOf(checklistOfDraft(draft, stored))).toEqual([1, 12, 11, undefined])
  expect(checklistOfDraft(stored, stored)).toBe(stored)
  expect(checklistOfDraft(draft, undefined)).toBe(draft)
})

test('an unchanged checklist is saved again if its answers are to be removed', async () => {
  const stored: Checklist = { ID: 1, quests: [{ ...quest(11), quest: 'Lamp' }] }
  const uploads = { uploaded: [{ ID: 5, role: 'checklist' }], removeMultiple: vi.fn(), addReference: vi.fn() }
  const save = (transferResponses: boolean) =>
    checklistSaver()(uploads as unknown as UploadApi, stored, {
      subject: { taskID: 7 },
      mode: 'alone',
      stored,
      isDraft: false,
      transferResponses,
    })
  // This save has to come first: the mock keeps counting calls, and here none is expected, since
  // the list equals the stored one and its answers are kept.
  await save(true)
  expect(submitChecklist).not.toHaveBeenCalled()
  await save(false)
  expect(submitChecklist).toHaveBeenCalledOnce()
})

test('a walk that is copied to another hotel keeps all its checkpoints', () => {
  const location = [{ type: 'category' as const, ID: 7, name: 'Lobby' }]
  const walk: Checklist = { quests: [{ ...quest(11), questType: 'checkpoint', meta: { location, nfcID: '04:a2' } }] }
  // `toEqual` ignores keys that are undefined, so the cleared hotel settings don't count. What
  // remains is the location as text, which is enough for the checkpoint to count as filled.
  const [checkpoint] = checklistForOtherHotel(walk).quests
  expect(checkpoint?.meta).toEqual({ locExtra: 'Lobby' })
  expect(isFilled(checkpoint!)).toBe(true)
})
