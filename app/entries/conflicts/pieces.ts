import type { Checklist, Quest } from '@api/tasks/checklists.ts'
import { textBlocks, textOfBlocks } from '../richText/editor/textBlocks.ts'
import type { Pieces } from './joining.ts'

export const textPieces: Pieces = {
  of: text => textBlocks(text as string),
  whole: textOfBlocks,
}

/** Each save gives the points of a checklist new numbers: what they say makes them the same. */
const pointText = (quest: Quest) =>
  JSON.stringify({ ...quest, ID: undefined, checklistID: undefined, formerQuestID: undefined, pos: undefined })

/** Its points, and before them whatever else it says. */
export const checklistPieces: Pieces = {
  of(list) {
    const { quests, title, flags, fixedOrder } = list as Checklist
    return [JSON.stringify({ title, flags, fixedOrder }), ...quests.map(pointText)]
  },
  whole(pieces, hers) {
    const { quests, ...list } = hers as Checklist
    const own = new Map(quests.map(quest => [pointText(quest), quest]))
    const read = pieces.map(piece => {
      const point = own.get(piece)
      // Two that say the same stay two.
      own.delete(piece)
      return point ?? (JSON.parse(piece) as Partial<Quest>)
    })
    const isPoint = (one: Partial<Quest>): one is Quest => 'questType' in one
    return Object.assign(list, ...read.filter(one => !isPoint(one)), { quests: read.filter(isPoint) })
  },
}
