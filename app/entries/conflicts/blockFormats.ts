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
    const { quests: ownQuests, ...ownSettings } = ours as Checklist
    const questsByText = new Map(ownQuests.map(quest => [questText(quest), quest]))
    const parsedBlocks = blocks.map(block => {
      // Prefer the user's own question, since it still has its IDs.
      const ownQuest = questsByText.get(block)
      // Each question is used only once, so that two questions with the same text stay two.
      questsByText.delete(block)
      return ownQuest ?? (JSON.parse(block) as Partial<Quest>)
    })
    const isQuest = (block: Partial<Quest>): block is Quest => 'questType' in block
    const quests = parsedBlocks.filter(isQuest)
    const settings = parsedBlocks.filter(block => !isQuest(block))
    return Object.assign(ownSettings, ...settings, { quests })
  },
}
