import type { Checklist, Quest } from '@api/tasks/checklists.ts'
import { textBlocks, textOfBlocks } from '../richText/editor/textBlocks.ts'
import type { BlockFormat } from './threeWayMerge.ts'

export const textFormat: BlockFormat = {
  split: text => textBlocks(text as string),
  build: textOfBlocks,
}

/** The content of a question without its IDs, since every save assigns new ones. */
const questText = (quest: Quest) =>
  JSON.stringify({ ...quest, ID: undefined, checklistID: undefined, formerQuestID: undefined, pos: undefined })

/** Splits a checklist into blocks to merge: first its settings, then one block for each question. */
export const checklistFormat: BlockFormat = {
  split(list) {
    const { quests, title, flags, fixedOrder } = list as Checklist
    return [JSON.stringify({ title, flags, fixedOrder }), ...quests.map(questText)]
  },
  build(blocks, ours) {
    const { quests, ...list } = ours as Checklist
    const ownQuestions = new Map(quests.map(quest => [questText(quest), quest]))
    const parsed = blocks.map(piece => {
      const quest = ownQuestions.get(piece)
      // Each question is used only once, so that two questions with the same text stay two.
      ownQuestions.delete(piece)
      return quest ?? (JSON.parse(piece) as Partial<Quest>)
    })
    const isQuest = (one: Partial<Quest>): one is Quest => 'questType' in one
    return Object.assign(list, ...parsed.filter(one => !isQuest(one)), { quests: parsed.filter(isQuest) })
  },
}
