import { roomLocations, type CategoryTree } from '@/core/org/trees.ts'
import { hasValue, plainText } from '@/core/text.ts'
import type { ScannedTag } from '@/device/tags.ts'
import { lang } from '@/i18n/lang.ts'
import type { ChecklistTag, Quest } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { metaOf, needsNfc } from '@api/tasks/quests.ts'

/** Whether a tag was assigned to this checkpoint. */
export function hasTag(quest: Quest): boolean {
  const { nfcID, smartTagID } = metaOf(quest)
  return Boolean(nfcID || (!needsNfc(quest) && smartTagID))
}

/** Removes an invisible character at the start of some tag codes. */
const readable = (code = '') => code.replace('\u0004', '')

/**
 * Whether a tag belongs to a checkpoint. Compares only IDs that both have: a checkpoint without a code must not accept
 * every tag.
 */
export function isTagOf(quest: Quest, tag: ScannedTag): boolean {
  const { nfcID, smartTagID } = metaOf(quest)
  const code = readable(smartTagID)
  return Boolean((nfcID && nfcID === tag.nfcID) || (code && readable(tag.smartTagID).includes(code)))
}

/** Returns the node of a tree in the format of checklists, or an empty list if the tree doesn't have it. */
const nodeTag = (tree: CategoryTree, id: Id): ChecklistTag[] => {
  const node = tree.getSearchInputValue(id)
  return node ? [node] : []
}

/** Returns locations or categories as a list: older checklists have a single ID. */
export function asTags(value: Id | ChecklistTag[] | undefined, tree: CategoryTree): ChecklistTag[] {
  if (Array.isArray(value)) return value
  return hasValue(value) ? nodeTag(tree, value!) : []
}

/** Returns the location of a checkpoint, or the location that follow-up entries of a checklist item get. */
export function locationOf(quest: Quest): ChecklistTag[] {
  const { location, locExtra } = metaOf(quest)
  const tags = asTags(location, roomLocations)
  return locExtra ? [...tags, { type: 'tag', name: locExtra, shortName: locExtra }] : tags
}

export const locationText = (quest: Quest) => lang.list(locationOf(quest).map(({ name }) => name))

/** Returns the name of an item as plain text. */
export const questText = (quest: Quest) =>
  plainText(quest.quest ?? '').trim() || quest.asset?.name || locationText(quest)
