import type { Answer, Id } from '../../../api/common.ts'
import { timeBucketTypes, timeBucketOf, type TimeBucket } from '../../../api/analytics/timeBuckets.ts'
import type { WorkDuration } from '../../../api/analytics/rooms.ts'
import type { FastifyInstance } from 'fastify'
import { namedQuorl } from '../../core/org/access.ts'
import { optionalIdSchema, objectSchema, stringSchema, timeSchema } from '../../core/requests/schemas.ts'
import { rangeOfTimes } from '../requests.ts'
import type { Kind } from './jobs.ts'
import { requireRoomMetrics } from './requireRoomMetrics.ts'
import { secondsByDay } from './loadSums.ts'

interface Asked {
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

/** Route for the chart that shows how long cleaning or inspections took, over time. */
export function workDurationRoutes(app: FastifyInstance) {
  app.post(
    '/housekeeping/workTimeStatistics',
    {
      schema: {
        body: objectSchema<Asked>(
          { routineType: stringSchema(100, 1), groupBy: { enum: timeBucketTypes } },
          { startDate: timeSchema, endDate: timeSchema, quorlID: optionalIdSchema },
        ),
      },
    },
    (request): Answer & { statusStatistics: WorkDuration[] } => {
      const { routineType, startDate, endDate, groupBy } = request.body
      const { quorlID, flavours } = requireRoomMetrics(request, request.body.quorlID || namedQuorl(request))
      const kind = flavours.includes('housekeeping') ? kinds.get(routineType) : undefined
      const days = kind ? secondsByDay(app.db, kind, quorlID, rangeOfTimes(request, startDate, endDate)) : []
      const sums = new Map<string, number>()
      for (const { day, seconds } of days) {
        const name = timeBucketOf(groupBy, day)
        sums.set(name, (sums.get(name) ?? 0) + seconds)
      }
      return { success: true, statusStatistics: [...sums].map(([statusDate, diff]) => ({ statusDate, diff })) }
    },
  )
}
