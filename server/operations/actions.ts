import type { Answer, Id } from '../../api/common.ts'
import type { WantedLabels } from '../../api/works/labels.ts'
import type { BegunWorks, PassOnRequest, StepRequest } from '../../api/works/records.ts'
import { housekeepingStatuses, type HousekeepingStatus } from '../../api/works/rooms.ts'
import { isBegun, isFinished, workStatuses, workSteps } from '../../api/works/steps.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { sessionOf } from '../core/requests/access.ts'
import { Refusal } from '../core/requests/refusal.ts'
import { id, idOrNothing, record, text, time } from '../core/requests/schemas.ts'
import { notify } from '../entries/happenings.ts'
import { setReader } from '../entries/readers.ts'
import { cleanHtml, excerpt } from '../entries/richText.ts'
import { setRoomStatus, takeStep } from './changing.ts'
import { requireDay } from './days.ts'
import { timeRemaining } from './details.ts'
import { giveWork } from './giveWork.ts'
import { openWanted, openWork, requireWorks } from './openWork.ts'
import { dayIn } from './planning/planDay.ts'
import { creditsOf, isAway, noonOf } from './planning/sharing.ts'
import { possibleRecipients } from './recipients.ts'
import { checkpointsOf, workRecords } from './records.ts'
import { findUnit, findWork, placeOfWork, readUnits, type UnitRow, type WorkRow } from './rows.ts'
import { writeLabels } from './workLabels.ts'
import { writeStatus } from './writeStatus.ts'

const oneOrMore = { anyOf: [...id.anyOf, { type: 'array', items: id, minItems: 1, maxItems: 5000 }] }

/** What people do with the works of rooms and machines. */
export function workActions(app: FastifyInstance) {
  const { db } = app

  app.post<{ Body: StepRequest }>(
    '/housekeeping/allocatedWork/status',
    {
      schema: {
        body: record(
          { workID: id, status: { enum: workSteps } },
          { result: text(100_000), seen: { enum: workStatuses }, questCount: { type: 'integer', minimum: 0 } },
        ),
      },
    },
    (request): Answer & { timeRemaining?: number } => {
      const work = openWanted(request, request.body.workID)
      const { status, result, seen, questCount = Infinity } = request.body
      // Somebody has added to it, and whoever calls it done hasn't seen that yet.
      if (status === 'done' && !isFinished(work.status) && checkpointsOf(db, work) > questCount) {
        throw new Refusal(409, 'This work has changed in the meantime')
      }
      takeStep(db, work, status, sessionOf(request).userID, { result: result && cleanHtml(result), seen })
      return { success: true, timeRemaining: timeRemaining(db, findWork(db, work.ID)!) }
    },
  )

  /** Somebody else has these from now on, and is told once. */
  function assign(request: FastifyRequest, works: WorkRow[], userID: number | null) {
    const own = sessionOf(request).userID
    const [first] = works
    db.transaction(() => {
      for (const work of works) {
        // Whoever has it next isn't in the room yet.
        if (work.status === 'in_progress') writeStatus(db, work, 'paused', { userID: own })
        giveWork(db, work.ID, userID)
      }
      if (!first || !userID || userID === own) return
      const names = works.map(({ unitID }) => findUnit(db, unitID)!.name)
      const entry = { ...placeOfWork(first), quorlID: first.quorlID }
      const text = works.length > 1 ? excerpt(names.join(', ')) : ''
      notify(db, { entry, action: 'assign', userID: own, text }, [userID])
    })
  }

  app.post<{ Body: PassOnRequest }>(
    '/housekeeping/work/passOnWork',
    { schema: { body: record({ workID: oneOrMore, userID: id }, { keepBegun: { type: 'boolean' } }) } },
    (request): Answer => {
      const works = [request.body.workID].flat().map(ID => openWork(request, ID, 'manage'))
      const userID = Number(request.body.userID)
      for (const quorlID of new Set(works.map(work => work.quorlID))) {
        const isHere = db.get(
          "SELECT 1 FROM memberships WHERE quorlID = ? AND userID = ? AND isActivated != '0'",
          quorlID,
          userID,
        )
        if (!isHere) throw new Refusal(400, 'This person does not work here')
      }
      const others = works.filter(work => work.userID !== userID)
      const begun = others.filter(work => work.userID && isBegun(work.status))
      if (request.body.keepBegun && begun.length) {
        const more: BegunWorks = { begun: workRecords(db, begun) }
        throw new Refusal(409, 'This work has changed in the meantime', more)
      }
      assign(request, others, userID)
      return { success: true }
    },
  )

  app.post<{ Params: { ID: string } }>('/housekeeping/workGroups/:ID/accept', (request): Answer => {
    const work = openWanted(request, request.params.ID)
    const { userID } = sessionOf(request)
    if (work.userID === userID) return { success: true }
    if (work.userID) throw new Refusal(409, 'Somebody else has taken this already')
    assign(request, [openWork(request, work.ID, 'set')], userID)
    return { success: true }
  })

  app.post<{ Params: { ID: string } }>('/housekeeping/workGroups/:ID/unassign', (request): Answer => {
    const work = openWork(request, request.params.ID)
    if (work.userID) assign(request, [openWork(request, work.ID, 'unassign')], null)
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

  const labelIDs = { type: 'array', items: id, maxItems: 1000 }
  app.post<{ Body: { workID: Id; works: WantedLabels } }>(
    '/housekeeping/work/assignLabels',
    {
      schema: {
        body: record({
          workID: id,
          works: {
            type: 'object',
            maxProperties: 10,
            additionalProperties: record({ workLabels: labelIDs }, { before: labelIDs }),
          },
        }),
      },
    },
    (request): Answer => {
      const work = openWork(request, request.body.workID)
      db.transaction(() => writeLabels(db, work, request.body.works, sessionOf(request).userID))
      return { success: true }
    },
  )

  /** From a work, or from the overview: there also for several rooms, and for those where nothing is to be done. */
  app.post<{ Body: { fromWorkID?: Id | null; unitID: Id | Id[]; housekeepingStatus: HousekeepingStatus } }>(
    '/housekeeping/workUnit/setStatus',
    {
      schema: {
        body: record(
          { unitID: oneOrMore, housekeepingStatus: { enum: housekeepingStatuses } },
          { fromWorkID: idOrNothing },
        ),
      },
    },
    (request): Answer & { newWorkCreated?: Id } => {
      const { unitID, housekeepingStatus } = request.body
      const IDs = new Set([unitID].flat().map(Number))
      const units = readUnits(db, IDs)
      const quorlID = requireWorks(request, units[0]?.quorlID ?? 0, 'housekeeping', 'manage')
      const isRoom = (unit: UnitRow) => unit.quorlID === quorlID && unit.type === 'location'
      if (units.length < IDs.size || !units.every(isRoom)) throw new Refusal(400, 'This is no longer there.')
      const made = setRoomStatus(db, units, housekeepingStatus, sessionOf(request).userID)
      const newWorkCreated = made.find(({ routineType }) => routineType === 'housekeeping')?.ID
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
      if (routine?.quorlID !== quorlID) throw new Refusal(404, 'This is no longer there.')
      const asked = typeof day === 'number' ? dayIn(db, quorlID, day) : requireDay(day)
      const staff = db.all<{ userID: number; capacity: number; assigned: number }>(
        `SELECT helpers.userID, capacity, ${creditsOf('helpers.userID', '?2', '?1')} AS assigned
         FROM routineHelpers AS helpers WHERE routineID = ?1 AND NOT ${isAway('helpers.userID', '?3')}`,
        Number(routineID),
        asked,
        noonOf(db, quorlID, asked),
      )
      return {
        success: true,
        result: {
          creditsCapacity: Object.fromEntries(staff.map(({ userID, capacity }) => [userID, capacity])),
          creditsAssigned: Object.fromEntries(staff.map(({ userID, assigned }) => [userID, assigned])),
        },
      }
    },
  )

  app.get<{ Params: { ID: string } }>(
    '/ppm/workGroups/:ID/possibleRecipients',
    (request): Answer & { possibleRecipients: { ID: Id }[] } => {
      const work = openWork(request, request.params.ID, 'manage')
      const away = db.all<{ userID: number }>(
        'SELECT userID FROM absences WHERE ? BETWEEN startTime AND endTime',
        noonOf(db, work.quorlID, work.day),
      )
      const here = possibleRecipients(db, work).filter(ID => !away.some(({ userID }) => userID === ID))
      return { success: true, possibleRecipients: here.map(ID => ({ ID })) }
    },
  )
}
