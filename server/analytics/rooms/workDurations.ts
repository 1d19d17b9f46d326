import type { Answer, Id } from '../../../api/common.ts'
import { stretches, stretchOf, type Stretch } from '../../../api/analytics/stretches.ts'
import type { WorkDuration } from '../../../api/analytics/rooms.ts'
import type { FastifyInstance } from 'fastify'
import { namedQuorl } from '../../core/house/access.ts'
import { idOrNothing, record, text, time } from '../../core/requests/schemas.ts'
import { rangeOfTimes } from '../requests.ts'
import type { Kind } from './jobs.ts'
import { requireRoomMetrics } from './overseen.ts'
import { secondsByDay } from './readSums.ts'

interface Asked {
  routineType: string
  startDate?: number
  endDate?: number
  quorlID?: Id | null
  groupBy: Stretch
}

const kinds = new Map<string, Kind>([
  ['housekeeping', 'clean'],
  ['inspection', 'inspect'],
])

/** How long users cleaned or inspected, over time. */
export function workDurations(app: FastifyInstance) {
  app.post(
    '/housekeeping/workTimeStatistics',
    {
      schema: {
        body: record<Asked>(
          { routineType: text(100, 1), groupBy: { enum: stretches } },
          { startDate: time, endDate: time, quorlID: idOrNothing },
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
        const name = stretchOf(groupBy, day)
        sums.set(name, (sums.get(name) ?? 0) + seconds)
      }
      return { success: true, statusStatistics: [...sums].map(([statusDate, diff]) => ({ statusDate, diff })) }
    },
  )
}
