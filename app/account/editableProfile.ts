import { people } from '@/core/people/people.ts'
import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import type { Id } from '@api/common.ts'

/**
 * The part of a profile that the current user may change:
 * `all`: everything.
 * `app`: only their own app settings, because the hotel manages the names.
 * `place`: only groups and locks in the current hotel, for a member whose home is another hotel.
 */
export type ProfileScope = 'all' | 'app' | 'place'

/** Returns 2 for a main administrator, 1 for another administrator, and 0 for other users. */
function rank(userID: Id, quorlID: Id): 0 | 1 | 2 {
  if (membership.getUserIsMainAdmin({ ID: userID }, quorlID)) return 2
  return membership.getUserIsAdmin({ ID: userID }, quorlID) ? 1 : 0
}

/**
 * Whether the current user has a lower rank than this user. Only administrators of at least the same rank may edit an
 * administrator.
 */
const ranksBelow = (userID: Id, quorlID: Id) => rank(user.get()!.ID, quorlID) < rank(userID, quorlID)

/**
 * Returns which part of a profile the current user may edit, or undefined for none. Reactive when called during
 * rendering.
 */
export function profileScope(userID: Id): ProfileScope | undefined {
  const { ID: homeQuorlID } = people.getUserHomeQuorl(userID)
  if (people.isUser(userID)) return rights.hasAccess(homeQuorlID, 'profile', 'editSelf') ? 'all' : 'app'
  if (rights.hasAccess(homeQuorlID, 'profile', 'edit')) return ranksBelow(userID, homeQuorlID) ? undefined : 'all'
  // For members whose home is another hotel, administrators can only change groups and locks here.
  const currentQuorlID = currentGlobals.value?.ID ?? ''
  const isMemberHere = quorls.isUserInQuorl(userID, currentQuorlID)
  return isMemberHere && membership.getUserIsAdmin(user.get()!, currentQuorlID) ? 'place' : undefined
}
