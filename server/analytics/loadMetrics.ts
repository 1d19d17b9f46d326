import type { RequestContext } from '../core/org/access.ts'
import type { DayRange, Sums } from './metric.ts'
import { requireMetric, metricsByUser, metricsByQuorl } from './metrics.ts'
import { requireMetricAccess } from './rights.ts'

/** Returns the metrics of hotels, or of the users of a single hotel. Throws if the user has no access to them. */
export function loadMetrics(
  request: RequestContext,
  keys: string[],
  quorlIDs: number[],
  span: DayRange,
  byPerson = false,
): Promise<Sums> {
  const { db } = request.server
  const tools = new Set(keys.map(key => requireMetric(db, key).tool))
  requireMetricAccess(request, [...tools], quorlIDs)
  const [quorlID = 0] = quorlIDs
  return byPerson ? metricsByUser(db, keys, quorlID, span) : metricsByQuorl(db, keys, quorlIDs, span)
}
