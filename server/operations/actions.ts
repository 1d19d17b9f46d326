import type { Answer, Id } from '../../api/common.ts'
import { housekeepingStatuses, type HousekeepingStatus } from '../../api/works/rooms.ts'
import { workSteps, type WorkStep } from '../../api/works/steps.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { sessionOf } from '../core/requests/access.ts'
import { Refusal } from '../core/requests/refusal.ts'
import { id, record, text, time } from '../core/requests/schemas.ts'
import { readDay } from '../core/time/localTime.ts'
import { notify } from '../entries/happenings.ts'
import { setReader } from '../entries/readers.ts'
import { cleanHtml } from '../entries/richText.ts'
import { setRoomStatus, takeStep } from './changing.ts'
import { timeRemaining } from './details.ts'
import { giveWork } from './giveWork.ts'
import { openWork, requireWorks } from './openWork.ts'
import { dayIn } from './planning/planDay.ts'
import { possibleRecipients } from './recipients.ts'
import { findWork, placeOfWork, type WorkRow } from './rows.ts'
import { writeLabels } from './workLabels.ts'

/** What people do with the works of rooms and machines. */
export function workActions(app: FastifyInstance) {
  const { db } = app

  app.post<{ Body: { workID: Id; status: WorkStep; result?: string } }>(
    '/housekeeping/allocatedWork/status',
    { schema: { body: record({ workID: id, status: { enum: workSteps } }, { result: text(100_000) }) } },
    (request): Answer & { timeRemaining?: number } => {
      const work = openWork(request, request.body.workID)
      const { status, result } = request.body
      takeStep(db, work, status, sessionOf(request).userID, { result: result && cleanHtml(result) })
      return { success: true, timeRemaining: timeRemaining(db, findWork(db, work.ID)!) }
    },
  )

  /** Somebody else has it from now on. */
  function assign(request: FastifyRequest, work: WorkRow, userID: number | null) {
    const own = sessionOf(request).userID
    db.transaction(() => {
      giveWork(db, work.ID, userID)
      if (userID && userID !== own) {
        notify(db, { entry: { ...placeOfWork(work), quorlID: work.quorlID }, action: 'assign', userID: own }, [userID])
      }
    })
  }

  app.post<{ Body: { workID: Id; userID: Id } }>(
    '/housekeeping/work/passOnWork',
    { schema: { body: record({ workID: id, userID: id }) } },
    (request): Answer => {
      const work = openWork(request, request.body.workID, 'manage')
      const userID = Number(request.body.userID)
      const isHere = db.get(
        "SELECT 1 FROM memberships WHERE quorlID = ? AND userID = ? AND isActivated != '0'",
        work.quorlID,
        userID,
      )
      if (!isHere) throw new Refusal(400, 'This person does not work here')
      if (work.userID !== userID) assign(request, work, userID)
      return { success: true }
    },
  )

  app.post<{ Params: { ID: string } }>('/housekeeping/workGroups/:ID/accept', (request): Answer => {
    const work = openWork(request, request.params.ID)
    const { userID } = sessionOf(request)
    if (work.userID === userID) return { success: true }
    if (work.userID) throw new Refusal(409, 'Somebody else has taken this already')
    assign(request, openWork(request, work.ID, 'set'), userID)
    return { success: true }
  })

  app.post<{ Params: { ID: string } }>('/housekeeping/workGroups/:ID/unassign', (request): Answer => {
    const work = openWork(request, request.params.ID)
    if (work.userID) assign(request, openWork(request, work.ID, 'unassign'), null)
    return { success: true }
  })

  app.post<{ Body: { workID: Id; observe: boolean } }>(
    '/housekeeping/work/observe',
    { schema: { body: record({ workID: id, observe: { type: 'boolean' } }) } },
    (request): Answer & { ownRole: string[] } => {
      const { observe } = request.body
      const work = openWork(request, request.body.workID)
      setReader(db, placeOfWork(work), sessionOf(request).userID, 'isObserver', observe)
      return { success: true, ownRole: observe ? ['observer'] : [] }
    },
  )

  app.post<{ Body: { workID: Id; works: Record<string, { workLabels: Id[] }> } }>(
    '/housekeeping/work/assignLabels',
    {
      schema: {
        body: record({
          workID: id,
          works: {
            type: 'object',
            maxProperties: 10,
            additionalProperties: record({ workLabels: { type: 'array', items: id, maxItems: 1000 } }),
          },
        }),
      },
    },
    (request): Answer => {
      const work = openWork(request, request.body.workID)
      const wanted = Object.entries(request.body.works).map(([entryID, { workLabels }]): [number, number[]] => [
        Number(entryID),
        workLabels.map(Number),
      ])
      db.transaction(() => writeLabels(db, work, new Map(wanted), sessionOf(request).userID))
      return { success: true }
    },
  )

  app.post<{ Body: { fromWorkID: Id; unitID: Id; housekeepingStatus: HousekeepingStatus } }>(
    '/housekeeping/workUnit/setStatus',
    { schema: { body: record({ fromWorkID: id, unitID: id, housekeepingStatus: { enum: housekeepingStatuses } }) } },
    (request): Answer & { newWorkCreated?: Id } => {
      const { fromWorkID, unitID, housekeepingStatus } = request.body
      const work = openWork(request, fromWorkID, 'manage')
      if (work.unitID !== Number(unitID)) throw new Refusal(400, 'This work is done in another room')
      const newWorkCreated = setRoomStatus(db, work, housekeepingStatus, sessionOf(request).userID)
      return { success: true, ...(newWorkCreated && { newWorkCreated }) }
    },
  )

  app.post<{ Body: { quorlID: Id; day: string | number; routineID: Id } }>(
    '/housekeeping/work/userCredits.json',
    {
      schema: {
        body: record({ quorlID: id, day: { anyOf: [text(20), time] }, routineID: id }),
      },
    },
    (
      request,
    ): Answer & { result: { creditsCapacity: Record<string, number>; creditsAssigned: Record<string, number> } } => {
      const { routineID, day } = request.body
      const routine = db.get<{ quorlID: number; flavour: 'housekeeping' | 'ppm' }>(
        'SELECT quorlID, flavour FROM routines WHERE ID = ?',
        Number(routineID),
      )
      const quorlID = requireWorks(request, request.body.quorlID, routine?.flavour ?? 'housekeeping', 'manage')
      if (routine?.quorlID !== quorlID) throw new Refusal(404, 'There is no such routine')
      const date = typeof day === 'string' ? readDay(day) : dayIn(db, quorlID, day)
      if (date === undefined) throw new Refusal(400, 'Please enter a valid date')
      const staff = db.all<{ userID: number; capacity: number; assigned: number | null }>(
        `SELECT routineStaff.userID, capacity,
           (SELECT sum(credits) FROM works
              WHERE works.userID = routineStaff.userID AND day = ?2 AND works.routineID = ?1) AS assigned
         FROM routineHelpers AS routineStaff JOIN memberships ON memberships.userID = routineStaff.userID AND quorlID = ?3
         WHERE routineID = ?1 AND isActivated != '0'`,
        Number(routineID),
        date,
        quorlID,
      )
      return {
        success: true,
        result: {
          creditsCapacity: Object.fromEntries(staff.map(({ userID, capacity }) => [userID, capacity])),
          creditsAssigned: Object.fromEntries(staff.map(({ userID, assigned }) => [userID, assigned ?? 0])),
        },
      }
    },
  )

  app.get<{ Params: { ID: string } }>(
    '/ppm/workGroups/:ID/possibleRecipients',
    (request): Answer & { possibleRecipients: { ID: Id }[] } => {
      const work = openWork(request, request.params.ID, 'manage')
      return { success: true, possibleRecipients: possibleRecipients(db, work).map(ID => ({ ID })) }
    },
  )
}
