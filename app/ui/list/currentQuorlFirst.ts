import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'

/**
 * Sorts the hotels for which the menu of a list offers an action: the hotel that the list shows comes first. If the
 * action isn't offered there, returns none.
 */
export function currentQuorlFirst(quorlIDs: Id[], shown?: Id): Id[] {
  if (!shown) return quorlIDs
  const shownID = quorlIDs.find(ID => sameId(ID, shown))
  return shownID === undefined ? [] : [shownID, ...quorlIDs.filter(ID => ID !== shownID)]
}
