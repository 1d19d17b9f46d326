import type { Answer, Id } from '../../../api/common.ts'
import type { StartedWorks, PassOnRequest } from '../../../api/operations/works/records.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import { isStarted } from '../../../api/operations/works/steps.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema, timeSchema } from '../../core/requests/schemas.ts'
import type { Day } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { requireDay } from '../requestedDays.ts'
import { assignWork } from '../works/assignWork.ts'
import { idsSchema, openAvailableWork, openWork, requireWorkAccess } from '../works/openWork.ts'
import { dayIn } from '../works/days.ts'
import { assignedCreditsSql, hasBegun, isAbsentSql, noonOf } from '../planning/distributeWorks.ts'
import { possibleRecipients } from '../works/recipients.ts'
import { workRecords } from '../works/records.ts'
import type { WorkRow } from '../works/rows.ts'
import { notifyAssignees, notifyNewAssignee, notifyUnassigned } from '../works/notify.ts'
import { writeStatus } from '../works/writeStatus.ts'

function requireMember(db: Database, quorlID: number, userID: number) {
  const isHere = db.get(
    "SELECT 1 FROM memberships WHERE quorlID = ? AND userID = ? AND isActivated != '0'",
    quorlID,
    userID,
  )
  if (!isHere) throw new HttpError(400, 'This person does not work here')
}

/** Assigns these works to another user, or to nobody. Each user concerned gets a single notification. */
function reassignWorks(db: Database, works: WorkRow[], userID: number | null, actorID: number) {
  const actor = { userID: actorID, time: unixNow() }
  db.transaction(() => {
    for (const work of works) {
      // Pause a work that is in progress: the next assignee isn't in the room yet.
      if (work.status === 'in_progress') writeStatus(db, work, 'paused', actor)
      assignWork(db, work.ID, userID, { time: actor.time })
    }
    // Assignees are only notified about days that have begun. They haven't looked at the rooms of other days yet, and
    // would take the notification as being about today.
    const worksOfBegunDays = works.filter(work => hasBegun(db, work))
    notifyAssignees(db, worksOfBegunDays, 'takeOff', actor)
    if (userID) {
      notifyNewAssignee(db, worksOfBegunDays, userID, actor)
      return
    }
    // Managers who had one of these works themselves have just been notified.
    const previousAssignees = worksOfBegunDays.map(work => work.userID)
    notifyUnassigned(db, works, actor, previousAssignees)
  })
}

/** Returns the capacity and the assigned credits of each user who does this routine on a day. */
function readStaffLoad(db: Database, routineID: number, quorlID: number, day: Day) {
  const staff = db.all<{ userID: number; capacity: number; assigned: number }>(
    `SELECT helpers.userID, capacity, ${assignedCreditsSql('helpers.userID', '?2', '?1')} AS assigned
     FROM routineHelpers AS helpers WHERE routineID = ?1 AND NOT ${isAbsentSql('helpers.userID', '?2', '?3')}`,
    routineID,
    day,
    noonOf(db, quorlID, day),
  )
  return {
    creditsCapacity: Object.fromEntries(staff.map(({ userID, capacity }) => [userID, capacity])),
    creditsAssigned: Object.fromEntries(staff.map(({ userID, assigned }) => [userID, assigned])),
  }
}

/** Reassigns works. With `keepBegun`, throws if somebody has already started one of them. */
function passOnWorks(request: FastifyRequest<{ Body: PassOnRequest }>): Answer {
  const { db } = request.server
  const { workID, keepBegun } = request.body
  const newAssigneeID = Number(request.body.userID)
  const works = [workID].flat().map(ID => openWork(request, ID, 'manage'))
  for (const quorlID of new Set(works.map(work => work.quorlID))) requireMember(db, quorlID, newAssigneeID)

  const worksToReassign = works.filter(work => work.userID !== newAssigneeID)
  const startedWorks = worksToReassign.filter(work => work.userID && isStarted(work.status))
  if (keepBegun && startedWorks.length) {
    // The app shows these works, and asks whether to reassign them, too.
    const errorData: StartedWorks = { begun: workRecords(db, startedWorks) }
    throw new HttpError(409, 'This work has changed in the meantime', errorData)
  }
  reassignWorks(db, worksToReassign, newAssigneeID, sessionOf(request).userID)
  return { success: true }
}

interface StaffLoadRequest {
  quorlID: Id
  /** "DD.MM.YYYY", or Unix seconds. */
  day: string | number
  routineID: Id
}

function listStaffLoad(
  request: FastifyRequest<{ Body: StaffLoadRequest }>,
): Answer & { result: ReturnType<typeof readStaffLoad> } {
  const { db } = request.server
  const { day } = request.body
  const routineID = Number(request.body.routineID)
  const routine = db.get<{ quorlID: number; flavour: Flavour }>(
    'SELECT quorlID, flavour FROM routines WHERE ID = ?',
    routineID,
  )
  const quorlID = requireWorkAccess(request, request.body.quorlID, routine?.flavour ?? 'housekeeping', 'manage')
  if (routine?.quorlID !== quorlID) throw new HttpError(404, 'This no longer exists.')
  const requestedDay = typeof day === 'number' ? dayIn(db, quorlID, day) : requireDay(day)
  return { success: true, result: readStaffLoad(db, routineID, quorlID, requestedDay) }
}

/** Lists the users who can get a maintenance work and are present on its day. */
function listPossibleRecipients(
  request: FastifyRequest<{ Params: { ID: string } }>,
): Answer & { possibleRecipients: { ID: Id }[] } {
  const { db } = request.server
  const work = openWork(request, request.params.ID, 'manage')
  let candidateIDs = possibleRecipients(db, work)
  if (!candidateIDs.length) {
    // If no recipients are set, or all of them have left, everyone who does this routine can get the work.
    const staff = db.all<{ userID: number }>('SELECT userID FROM routineHelpers WHERE routineID = ?', work.routineID)
    candidateIDs = staff.map(({ userID }) => userID)
  }
  const presentUsers = db.all<{ ID: number }>(
    `SELECT value AS ID FROM json_each(?1) AS candidates WHERE NOT ${isAbsentSql('candidates.value', '?2', '?3')}`,
    JSON.stringify(candidateIDs),
    work.day,
    noonOf(db, work.quorlID, work.day),
  )
  return { success: true, possibleRecipients: presentUsers }
}

/** Routes for accepting, declining and reassigning works. */
export function assignmentRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/housekeeping/work/passOnWork',
    {
      schema: {
        body: objectSchema<PassOnRequest>({ workID: idsSchema, userID: idSchema }, { keepBegun: { type: 'boolean' } }),
      },
    },
    passOnWorks,
  )

  app.post<{ Params: { ID: string } }>('/housekeeping/workGroups/:ID/accept', (request): Answer => {
    const work = openAvailableWork(request, request.params.ID)
    const { userID } = sessionOf(request)
    if (work.userID === userID) return { success: true }
    if (work.userID) throw new HttpError(409, 'Somebody else has taken this already')
    reassignWorks(db, [openWork(request, work.ID, 'set')], userID, userID)
    return { success: true }
  })

  app.post<{ Params: { ID: string } }>('/housekeeping/workGroups/:ID/unassign', (request): Answer => {
    const work = openWork(request, request.params.ID)
    // The right to unassign only exists as long as there is an assignee.
    if (work.userID) reassignWorks(db, [openWork(request, work.ID, 'unassign')], null, sessionOf(request).userID)
    return { success: true }
  })

  app.post(
    '/housekeeping/work/userCredits.json',
    {
      schema: {
        body: objectSchema<StaffLoadRequest>({
          quorlID: idSchema,
          day: { anyOf: [stringSchema(20), timeSchema] },
          routineID: idSchema,
        }),
      },
    },
    listStaffLoad,
  )

  app.get('/ppm/workGroups/:ID/possibleRecipients', listPossibleRecipients)
}
