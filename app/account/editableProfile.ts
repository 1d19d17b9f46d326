import { people } from '@/core/people/people.ts'
import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { rights } from '@/core/house/rights.ts'
import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import type { Id } from '@api/common.ts'

/**
 * What of a profile the signed-in person may change: all of it; only how the app behaves for her, where others keep the
 * names; or only the place of somebody in this quorl who has her home in another one.
 */
export type ProfileScope = 'all' | 'app' | 'place'

const rank = (userID: Id, quorlID: Id) =>
  membership.getUserIsMainAdmin({ ID: userID }, quorlID)
    ? 2
    : Number(membership.getUserIsAdmin({ ID: userID }, quorlID))

/** Administrators are changed by their like. */
const ranksBelow = (userID: Id, quorlID: Id) => rank(user.get()!.ID, quorlID) < rank(userID, quorlID)

/** Nothing when she may not change it. Whoever asks while drawing follows the rights. */
export function profileScope(userID: Id): ProfileScope | undefined {
  const { ID: home } = people.getUserHomeQuorl(userID)
  if (people.isUser(userID)) return rights.hasAccess(home, 'profile', 'editSelf') ? 'all' : 'app'
  if (rights.hasAccess(home, 'profile', 'edit')) return ranksBelow(userID, home) ? undefined : 'all'
  // Of a guest only her groups and locks here can change, and those are given by administrators.
  const here = currentGlobals.value?.ID ?? ''
  return quorls.isUserInQuorl(userID, here) && membership.getUserIsAdmin(user.get()!, here) ? 'place' : undefined
}
