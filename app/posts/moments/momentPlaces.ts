import { rights } from '@/core/house/rights.ts'
import { user } from '@/core/session/user.ts'

/** The quorls in which the person may read moments, or share some. */
export const momentPlaces = (action: 'read' | 'write') =>
  user
    .getSortedQuorls()
    .filter(({ ID, products }) => products.includes('moments') && rights.hasAccess(ID, 'moment', action))
