import type { Checklist, Quest } from '@api/checklists.ts'
import { expect, test } from 'vitest'
import { continuedList } from './checklistOfForm.ts'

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
