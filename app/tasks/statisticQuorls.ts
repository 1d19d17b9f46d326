import { rights } from '@/core/org/rights.ts'
import { membership } from '@/core/people/membership.ts'

/**
 * Returns the hotels whose statistics of repairs, guest requests or a tool the user may see. `module` is the name used
 * for permissions.
 */
export const statisticQuorls = (module: string) =>
  membership
    .getSortedQuorls()
    .filter(({ ID, products }) => products.includes('tmStatDiags') && rights.hasAccess(ID, module, 'statistic'))
