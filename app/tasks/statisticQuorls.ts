import { rights } from '@/core/house/rights.ts'
import { membership } from '@/core/people/membership.ts'

/** The hotels in which the person may see how repairs, guest requests or a tool's entries went, by their module of rights. */
export const statisticQuorls = (module: string) =>
  membership
    .getSortedQuorls()
    .filter(({ ID, products }) => products.includes('tmStatDiags') && rights.hasAccess(ID, module, 'statistic'))
