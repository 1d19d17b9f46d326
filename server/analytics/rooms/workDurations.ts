import type { Answer, Id } from '../../../api/common.ts'
import { timeBucketTypes, timeBucketOf, type TimeBucket } from '../../../api/analytics/timeBuckets.ts'
import type { WorkDuration } from '../../../api/analytics/rooms.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { currentQuorl } from '../../core/org/access.ts'
import { optionalIdSchema, objectSchema, stringSchema, timeSchema } from '../../core/requests/schemas.ts'
import { rangeOfTimes } from '../requests.ts'
import type { Kind } from './jobs.ts'
import { requireRoomMetrics } from './requireRoomMetrics.ts'
import { secondsByDay } from './loadSums.ts'

interface DurationsRequest {
  routineType: string
  startDate?: number
  endDate?: number
  quorlID?: Id | null
  groupBy: TimeBucket
}

const kinds = new Map<string, Kind>([
  ['housekeeping', 'clean'],
  ['inspection', 'inspect'],
])

/** Returns the working time of all users for each day, week, month or year. */
function listDurations(
  request: FastifyRequest<{ Body: DurationsRequest }>,
): Answer & { statusStatistics: WorkDuration[] } {
  const { routineType, startDate, endDate, groupBy } = request.body
  const { quorlID, flavours } = requireRoomMetrics(request, request.body.quorlID || currentQuorl(request))
  const kind = kinds.get(routineType)
  // There are no metrics for other routines, and none for maintenance.
  if (!kind || !flavours.includes('housekeeping')) return { success: true, statusStatistics: [] }

  const secondsByBucket = new Map<string, number>()
  const days = secondsByDay(request.server.db, kind, quorlID, rangeOfTimes(request, startDate, endDate))
  for (const { day, seconds } of days) {
    const bucket = timeBucketOf(groupBy, day)
    secondsByBucket.set(bucket, (secondsByBucket.get(bucket) ?? 0) + seconds)
  }
  const statusStatistics = [...secondsByBucket].map(([statusDate, diff]) => ({ statusDate, diff }))
  return { success: true, statusStatistics }
}

/** Route for the chart that shows how long cleaning or inspections took, over time. */
export function workDurationRoutes(app: FastifyInstance) {
  app.post(
    '/housekeeping/workTimeStatistics',
    {
      schema: {
        body: objectSchema<DurationsRequest>(
          { routineType: stringSchema(100, 1), groupBy: { enum: timeBucketTypes } },
          { startDate: timeSchema, endDate: timeSchema, quorlID: optionalIdSchema },
        ),
      },
    },
    listDurations,
  )
}
