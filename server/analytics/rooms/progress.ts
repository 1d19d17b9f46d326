import { hasValue, type Answer, type Id } from '../../../api/common.ts'
import type { RoomCounts, WorkCounts } from '../../../api/analytics/rooms.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { currentQuorl } from '../../core/org/access.ts'
import { idSchema, optionalIdSchema, objectSchema, stringSchema, timeSchema } from '../../core/requests/schemas.ts'
import { localTime } from '../../core/time/localTime.ts'
import { secondsPerHour } from '../../core/time/time.ts'
import { basicSettingsOf } from '../../operations/operationsSettings.ts'
import { todayIn } from '../../operations/works/days.ts'
import { planDay } from '../../operations/planning/planDay.ts'
import { isFollowedSql } from '../../operations/works/rows.ts'
import { requireRoomMetrics } from './requireRoomMetrics.ts'

interface WorksRequest {
  routineType: string
  /** Midnight of the day, in Unix seconds. */
  day: number
  userID?: Id | null
  quorlID: Id
}

/** Counts the works of a day by status, in vacant and in occupied rooms. */
function countWorks(request: FastifyRequest<{ Body: WorksRequest }>): Answer & { result: WorkCounts[] } {
  const { db } = request.server
  const { routineType, userID } = request.body
  const { quorlID, flavours } = requireRoomMetrics(request, request.body.quorlID)
  // The day is sent as midnight of the user's time zone. At noon, hotels in nearby time zones have the same date.
  const { day } = localTime(request.body.day + 12 * secondsPerHour, timezoneOfQuorl(db, currentQuorl(request)))
  for (const flavour of flavours) planDay(db, quorlID, flavour, day)
  const hasAssignees = !hasValue(basicSettingsOf(db, quorlID, 'housekeeping').deactivateWorkAllocation)
  const result = db.all<WorkCounts>(
    `SELECT workStatus, count(*) FILTER (WHERE NOT isOccupied) AS vacant,
       count(*) FILTER (WHERE isOccupied) AS occupied
     FROM (
       SELECT
         CASE
           WHEN ?6 AND userID IS NULL AND status NOT IN ('done', 'inspection_pending') THEN 'unassigned'
           -- A room without an inspection is only clean, not inspected.
           WHEN ?4 = 'housekeeping' AND status = 'done' AND housekeepingStatus != 'inspected' AND NOT ${isFollowedSql}
           THEN 'inspection_pending'
           ELSE status
         END AS workStatus,
         -- For past days, only the kind of cleaning says whether the room was occupied.
         iif(day = ?7, frontOfficeStatus = 'occupied', conditions LIKE '%stay%') AS isOccupied
       FROM works JOIN routines ON routines.ID = routineID JOIN workUnits ON workUnits.ID = unitID
       WHERE works.quorlID = ?1 AND works.flavour IN (SELECT value FROM json_each(?2)) AND day = ?3
         AND routines.type = ?4 AND (?5 IS NULL OR userID = ?5) AND status != 'inactive')
     GROUP BY workStatus`,
    quorlID,
    JSON.stringify(flavours),
    day,
    routineType,
    Number(userID) || null,
    hasAssignees ? 1 : 0,
    todayIn(db, quorlID),
  )
  return { success: true, result }
}

/** Counts the guest rooms by their current state, such as "vacant_statusCount_clean". */
function countRooms(request: FastifyRequest<{ Body: { quorlID: Id } }>): Answer & { result: [RoomCounts] } {
  const { quorlID } = requireRoomMetrics(request, request.body.quorlID)
  const rows = request.server.db.all<{ state: keyof RoomCounts; count: number }>(
    `SELECT count(*) AS count, CASE
         WHEN 'out_of_service' IN (housekeepingStatus, frontOfficeStatus) THEN 'outOfService'
         WHEN 'out_of_order' IN (housekeepingStatus, frontOfficeStatus) THEN 'outOfOrder'
         ELSE iif(frontOfficeStatus = 'occupied', 'occupied', 'vacant') || '_statusCount_'
           || iif(housekeepingStatus IN ('pickup', 'clean', 'inspected'), housekeepingStatus, 'dirty')
       END AS state
     FROM workUnits WHERE quorlID = ? AND type = 'location' AND roomType = 'room' AND isActive = 1 GROUP BY state`,
    quorlID,
  )
  const counts: RoomCounts = { overallCount: rows.reduce((sum, { count }) => sum + count, 0) }
  for (const { state, count } of rows) counts[state] = count
  return { success: true, result: [counts] }
}

/** Routes for the progress of works, and for the status of the rooms. */
export function roomProgressRoutes(app: FastifyInstance) {
  app.post(
    '/housekeeping/work/statistics',
    {
      schema: {
        body: objectSchema<WorksRequest>(
          { routineType: stringSchema(100, 1), day: timeSchema, quorlID: idSchema },
          { userID: optionalIdSchema },
        ),
      },
    },
    countWorks,
  )

  app.post(
    '/housekeeping/workUnit/statistics',
    { schema: { body: objectSchema<{ quorlID: Id }>({ quorlID: idSchema }) } },
    countRooms,
  )
}
