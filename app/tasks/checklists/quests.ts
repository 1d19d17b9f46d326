import { hasValue } from '@/core/text.ts'
import { roomLocations, type TreeQuestions } from '@/core/trees.ts'
import type { ChecklistTag, Quest, QuestMeta } from '@api/checklists.ts'
import type { Id } from '@api/common.ts'

export const metaOf = ({ meta }: Quest): QuestMeta => (Array.isArray(meta) ? {} : (meta ?? {}))

export const isHeadline = ({ questType }: Quest) => questType === 'headline'
export const isCheckpoint = ({ questType }: Quest) => questType === 'checkpoint'

/** Editors leave paragraphs and line breaks behind. */
export const isBlank = ({ quest = '' }: Quest) => !quest.replace(/<\/?(p|br)\b[^>]*>|&nbsp;|\s/gi, '')

/** A checkpoint that only its NFC tag proves, not a code. */
export const needsNfc = (quest: Quest) => isCheckpoint(quest) && hasValue(metaOf(quest).nfcRequired)

/** A checkpoint that is reached by scanning what hangs there, and by nothing else. */
export const needsTag = (quest: Quest) =>
  needsNfc(quest) || (isCheckpoint(quest) && hasValue(metaOf(quest).tagRequired))

/** Whether it is known yet what hangs there. */
export function hasTag(quest: Quest): boolean {
  const { nfcID, smartTagID } = metaOf(quest)
  return Boolean(nfcID || (!needsNfc(quest) && smartTagID))
}

/** A chosen node as lists hold it, from its id; nothing where the tree doesn't know it. */
const nodeTag = (tree: TreeQuestions, id: Id): ChecklistTag[] => {
  const node = tree.getSearchInputValue(id)
  return node ? [node] : []
}

/** Places and categories are lists; older checklists hold an id. */
export const asTags = (value: Id | ChecklistTag[] | undefined, tree: TreeQuestions): ChecklistTag[] =>
  Array.isArray(value) ? value : hasValue(value) ? nodeTag(tree, value!) : []

/** Where a checkpoint is, or what is created from an answer. */
export function locationOf(quest: Quest): ChecklistTag[] {
  const { location, locExtra } = metaOf(quest)
  const extra: ChecklistTag[] = locExtra ? [{ type: 'tag', name: locExtra, shortName: locExtra }] : []
  return [...asTags(location, roomLocations), ...extra]
}

export const locationText = (quest: Quest) =>
  locationOf(quest)
    .map(({ name }) => name)
    .join(', ')

/** What the button of a subheading answers: all up to the next one that are done by a tap. */
export function questsBelow(quests: Quest[], headline: Quest): Quest[] {
  const below = quests.slice(quests.indexOf(headline) + 1)
  const end = below.findIndex(isHeadline)
  return below
    .slice(0, end < 0 ? undefined : end)
    .filter(quest => ['none', 'optional'].includes(quest.response) && !needsTag(quest))
}
