import type { Quest } from '../../../api/tasks/checklists.ts'
import { parseStoredNumber } from '../../../api/numbers.ts'
import { metaOf } from '../../../api/tasks/quests.ts'
import { plainText } from '../../entries/richText.ts'

/** Returns the title of a checklist item in one line. Some items have only a location or a machine. */
export function questTitle(quest: Quest): string {
  const { location } = metaOf(quest)
  const places = Array.isArray(location) ? location.map(({ name }) => name).join(', ') : ''
  return [plainText(quest.quest ?? ''), places, quest.asset?.name].filter(Boolean).join(', ')
}

/**
 * Returns distinct titles for all items. On a walk, many checkpoints ask the same questions, so the name of the
 * checkpoint is added.
 */
export function questTitles<Item extends Quest>(quests: Item[]): Map<Item, string> {
  const titles = new Map(quests.map(quest => [quest, questTitle(quest)]))
  const sameTitles = Map.groupBy(titles.values(), title => title)
  let checkpoint = ''
  for (const [quest, title] of titles) {
    const isAmbiguous = sameTitles.get(title)!.length > 1
    if (quest.questType === 'checkpoint') checkpoint = title
    else if (checkpoint && isAmbiguous) titles.set(quest, `${checkpoint}: ${title}`)
  }
  return titles
}

/** Returns an answer, as a number if the item asks for one. */
export function responseValue({ questType, response: kind }: Quest, response: unknown): string | number | null {
  const number = parseStoredNumber(response)
  if (number === undefined) return null
  const asksForNumber = kind === 'number' || questType === 'measurement'
  return asksForNumber && !Number.isNaN(number) ? number : String(response)
}
