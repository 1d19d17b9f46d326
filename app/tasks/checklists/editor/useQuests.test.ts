/*
 * Checks that edits to the empty starting items stay inside the editor until one is filled.
 */
import { expect, it } from 'vitest'
import { shallowRef } from 'vue'
import { newChecklist } from '../editing.ts'
import { useQuests } from './useQuests.ts'

it("a checklist doesn't change as long as its new items are empty", () => {
  const untouched = newChecklist('WALK')
  const checklist = shallowRef(untouched)
  const { quests, add, change, remove } = useQuests(checklist, () => 'checkpoint')
  add({ questType: 'checkpoint' })
  remove(quests.value[0]!)
  add({ questType: 'quest' })
  // Three starting items, plus one, minus one, plus one make four.
  expect([quests.value.length, checklist.value]).toEqual([4, untouched])

  change(quests.value.at(-1)!, { quest: 'Close the windows' })
  // The first text emits the whole list, including the items that are still empty.
  expect(checklist.value.quests.map(({ questType }) => questType)).toEqual([...Array(3).fill('checkpoint'), 'quest'])
})
