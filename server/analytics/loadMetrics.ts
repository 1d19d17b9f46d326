import type { RequestContext } from '../core/org/access.ts'
import type { DayRange, Sums } from './metric.ts'
import { requireMetric, metricsByUser, metricsByQuorl } from './metrics.ts'
import { requireMetricAccess } from './rights.ts'

/** Returns the metrics by hotel or by user. Throws if the user has no access to them in all of these hotels. */
export function loadMetrics(
  request: RequestContext,
  keys: string[],
  quorlIDs: number[],
  span: DayRange,
  by: 'hotel' | 'user',
): Promise<Sums> {
  const { db } = request.server
  const tools = new Set(keys.map(key => requireMetric(db, key).tool))
  requireMetricAccess(request, [...tools], quorlIDs)
  if (by === 'hotel') return metricsByQuorl(db, keys, quorlIDs, span)
  // The app requests metrics by user only for a single hotel.
  const [quorlID = 0] = quorlIDs
  return metricsByUser(db, keys, quorlID, span)
}
