import { roomLocations, type TreeQuestions } from '@/core/house/trees.ts'
import { hasValue, plainText } from '@/core/text.ts'
import type { ScannedTag } from '@/device/tags.ts'
import { lang } from '@/i18n/lang.ts'
import type { ChecklistTag, Quest } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { metaOf, needsNfc } from '@api/tasks/quests.ts'

/** Whether it is known yet what hangs there. */
export function hasTag(quest: Quest): boolean {
  const { nfcID, smartTagID } = metaOf(quest)
  return Boolean(nfcID || (!needsNfc(quest) && smartTagID))
}

/** Some tags begin with a sign that nobody sees. */
const readable = (code = '') => code.replace('\u0004', '')

/** Only what both know is compared: a checkpoint without a code is not passed with just any. */
export function isTagOf(quest: Quest, tag: ScannedTag): boolean {
  const { nfcID, smartTagID } = metaOf(quest)
  const code = readable(smartTagID)
  return Boolean((nfcID && nfcID === tag.nfcID) || (code && readable(tag.smartTagID).includes(code)))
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

export const locationText = (quest: Quest) => lang.list(locationOf(quest).map(({ name }) => name))

/** What an item is called where its own markup doesn't fit. */
export const questText = (quest: Quest) =>
  plainText(quest.quest ?? '').trim() || quest.asset?.name || locationText(quest)
