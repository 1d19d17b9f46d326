import type { Id } from '../../../api/common.ts'
import { parseDay } from '../../../api/time/days.ts'
import type { DayStatusChange, StatusChangesAnswer } from '../../../api/operations/works/records.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { HttpError } from '../../core/httpError.ts'
import {
  idSchema,
  optionalIdSchema,
  objectSchema,
  stringSchema,
  nullableStringSchema,
} from '../../core/requests/schemas.ts'
import { periodOf } from '../../core/time/period.ts'
import { requireOverviewAccess } from '../works/openWork.ts'

interface ChangesRequest {
  quorlID: Id
  startTime: string
  routineGroup?: string | null
  routineID?: Id | null
  count?: 'all' | number
  sort?: string
}

/** Number of changes that are returned by default. */
const defaultCount = 100

/** Lists who did what on a day, and when. */
function listStatusChanges(request: FastifyRequest<{ Body: ChangesRequest }>): StatusChangesAnswer {
  const { db } = request.server
  const { startTime, routineGroup, routineID, count = defaultCount, sort } = request.body
  const { quorlID, flavours } = requireOverviewAccess(request, request.body.quorlID)
  const day = parseDay(startTime)
  if (day === undefined) throw new HttpError(400, 'Please enter a valid date')
  const { start, end } = periodOf(timezoneOfQuorl(db, quorlID), {
    periodStart: startTime,
    periodEnd: startTime,
  })

  const order = sort === 'time_ASC' ? 'ASC' : 'DESC'
  const workStatusChanges = db.all<DayStatusChange>(
    // The user who started the work, even if it was reassigned since.
    `SELECT coalesce(
         (SELECT begun.userID FROM workChanges AS begun
          WHERE begun.workID = works.ID AND begun.newStatus = 'in_progress' AND begun.ID <= workChanges.ID
          ORDER BY begun.ID DESC LIMIT 1),
         works.userID, 0) AS assignedUserID, works.unitID,
       coalesce(nullif(workUnits.name, ''), treeNodes.name, '') AS unitName,
       newStatus, workChanges.createTime, routines.type AS routineType, coalesce(workChanges.userID, 0) AS userID
     FROM works JOIN routines ON routines.ID = routineID JOIN workUnits ON workUnits.ID = unitID
       JOIN workChanges ON workID = works.ID
       LEFT JOIN treeNodes ON workUnits.type = 'location' AND treeNodes.ID = objID
     WHERE works.quorlID = ?1 AND works.flavour IN (SELECT value FROM json_each(?2)) AND day = ?3
       AND (?4 IS NULL OR stepGroup = ?4) AND (?5 IS NULL OR routineID = ?5)
       -- Overdue maintenance has moved to this day with its earlier changes.
       AND workChanges.createTime >= ?6 AND workChanges.createTime < ?7
     ORDER BY workChanges.createTime ${order}, workChanges.ID ${order}
     LIMIT ?8`,
    quorlID,
    JSON.stringify(flavours),
    day,
    routineGroup || null,
    routineID ? Number(routineID) : null,
    start!,
    end!,
    count === 'all' ? -1 : count,
  )
  return { success: true, workStatusChanges }
}

/** Route for the status changes of a day. */
export function statusChanges(app: FastifyInstance) {
  app.post(
    '/housekeeping/workStatusChange.json',
    {
      schema: {
        body: objectSchema<ChangesRequest>(
          { quorlID: idSchema, startTime: stringSchema(10) },
          {
            routineGroup: nullableStringSchema(200),
            routineID: optionalIdSchema,
            count: { anyOf: [{ enum: ['all'] }, { type: 'integer', minimum: 1, maximum: 1000 }] },
            sort: stringSchema(20),
          },
        ),
      },
    },
    listStatusChanges,
  )
}
