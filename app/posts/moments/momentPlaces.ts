import { quorls, type QuorlRecord } from '@/core/house/quorls.ts'
import { rights } from '@/core/house/rights.ts'
import { membership } from '@/core/people/membership.ts'

const lets =
  (action: 'read' | 'write') =>
  ({ ID, products }: QuorlRecord) =>
    products.includes('moments') && rights.hasAccess(ID, 'moment', action)

/** The quorls in which the person may read moments, or share some. */
export const momentPlaces = (action: 'read' | 'write') => membership.getSortedQuorls().filter(lets(action))

export const canReadMoments = () => quorls.getArray().some(lets('read'))
