import type { Id } from '../../../api/common.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { RequestContext } from '../../core/org/access.ts'
import { requireOverviewAccess } from '../../operations/works/openWork.ts'
import { metricAccess } from '../rights.ts'

/** Returns the hotel and the kinds of work that the user may see, either in analytics or in the overview of the day. */
export function requireRoomMetrics(request: RequestContext, ID: Id): { quorlID: number; flavours: Flavour[] } {
  const quorlID = Number(ID)
  const seesMetrics = metricAccess(request, [quorlID]).get(quorlID)?.has('housekeeping')
  if (seesMetrics) return { quorlID, flavours: ['housekeeping'] }
  return requireOverviewAccess(request, quorlID)
}
