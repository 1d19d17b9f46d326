import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'

/**
 * The hotels in which the menu of a list offers something: first the one that the list shows, and none where that one
 * isn't among them.
 */
export function shownFirst(quorlIDs: Id[], shown?: Id): Id[] {
  if (!shown) return quorlIDs
  const own = quorlIDs.find(ID => sameId(ID, shown))
  return own === undefined ? [] : [own, ...quorlIDs.filter(ID => ID !== own)]
}
