import { people } from '@/core/people.ts'
import { currentGlobals } from '@/core/quorlGlobals.ts'
import { rights } from '@/core/rights.ts'
import type { Id } from '@api/common.ts'

/**
 * What of a profile the signed-in person may change: all of it; only how the app behaves for her, where others keep the
 * names; or only the place of somebody in this quorl who has her home in another one.
 */
export type ProfileScope = 'all' | 'app' | 'place'

/** Nothing when she may not change it. Whoever asks while drawing follows the rights. */
export function profileScope(userID: Id): ProfileScope | undefined {
  const { ID: home } = people.getUserHomeQuorl(userID)
  if (people.isUser(userID)) return rights.hasAccess(home, 'profile', 'editSelf') ? 'all' : 'app'
  if (rights.hasAccess(home, 'profile', 'edit')) return 'all'
  return rights.hasAccess(currentGlobals.value?.ID ?? '', 'profile', 'edit') ? 'place' : undefined
}
