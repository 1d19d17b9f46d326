import { quorls, type QuorlRecord } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { membership } from '@/core/people/membership.ts'

const mayIn =
  (action: 'read' | 'write') =>
  ({ ID, products }: QuorlRecord) =>
    products.includes('moments') && rights.hasAccess(ID, 'moment', action)

/** Returns the hotels in which the user may read or share moments. */
export const momentQuorls = (action: 'read' | 'write') => membership.getSortedQuorls().filter(mayIn(action))

export const canReadMoments = () => quorls.getArray().some(mayIn('read'))
