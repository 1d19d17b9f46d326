import type { Checklist, Quest } from '@api/checklists.ts'
import { toRaw } from 'vue'

const key = Symbol('key')
let count = 0

/** Tells an item from the others before it has an id. Its changed copies keep it, and it is never sent. */
export const keyOf = (quest: Quest): number => ((toRaw(quest) as Quest & { [key]?: number })[key] ??= ++count)

/** Gives what a save has answered to a checklist that was changed while the save was under way. */
export function takeIds(checklist: Checklist, saved: Checklist): Checklist {
  const savedQuests = new Map(saved.quests.map(quest => [keyOf(quest), quest]))
  return {
    ...checklist,
    ID: saved.ID,
    quests: checklist.quests.map(quest => {
      const { ID, checklistID, formerQuestID } = savedQuests.get(keyOf(quest)) ?? quest
      return { ...quest, ID, checklistID, formerQuestID }
    }),
  }
}
