import type { Answer, Id } from '../../../api/common.ts'
import type { BegunWorks, PassOnRequest } from '../../../api/operations/works/records.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import { isBegun } from '../../../api/operations/works/steps.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record, text, time } from '../../core/requests/schemas.ts'
import type { Day } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { requireDay } from '../askedDays.ts'
import { giveWork } from '../works/giveWork.ts'
import { oneOrMore, openWanted, openWork, requireWorks } from '../works/openWork.ts'
import { dayIn } from '../works/days.ts'
import { creditsOf, hasBegun, isAway, noonOf } from '../planning/sharing.ts'
import { possibleRecipients } from '../works/recipients.ts'
import { workRecords } from '../works/records.ts'
import type { WorkRow } from '../works/rows.ts'
import { tellHolders, tellOfGift, tellOfReturn } from '../works/tell.ts'
import { writeStatus } from '../works/writeStatus.ts'

function requireColleague(db: Database, quorlID: number, userID: number) {
  const isHere = db.get(
    "SELECT 1 FROM memberships WHERE quorlID = ? AND userID = ? AND isActivated != '0'",
    quorlID,
    userID,
  )
  if (!isHere) throw new Refusal(400, 'This person does not work here')
}

/** Somebody else has these from now on, or nobody: whom it concerns is told once. */
function handOver(db: Database, works: WorkRow[], userID: number | null, byWhom: number) {
  const doer = { userID: byWhom, time: unixNow() }
  db.transaction(() => {
    for (const work of works) {
      // Whoever has it next isn't in the room yet.
      if (work.status === 'in_progress') writeStatus(db, work, 'paused', doer)
      giveWork(db, work.ID, userID, { time: doer.time })
    }
    // Nobody has looked at the rooms of another day yet, and a notice would be read as if it were of today's.
    const begun = works.filter(work => hasBegun(db, work))
    tellHolders(db, begun, 'takeOff', doer)
    if (userID) tellOfGift(db, begun, userID, doer)
    else
      tellOfReturn(
        db,
        works,
        doer,
        begun.map(work => work.userID),
      )
  })
}

/** How much those who help with a routine can do on a day, and have to do by now. */
function loadOf(db: Database, routineID: number, quorlID: number, day: Day) {
  const staff = db.all<{ userID: number; capacity: number; assigned: number }>(
    `SELECT helpers.userID, capacity, ${creditsOf('helpers.userID', '?2', '?1')} AS assigned
     FROM routineHelpers AS helpers WHERE routineID = ?1 AND NOT ${isAway('helpers.userID', '?2', '?3')}`,
    routineID,
    day,
    noonOf(db, quorlID, day),
  )
  return {
    creditsCapacity: Object.fromEntries(staff.map(({ userID, capacity }) => [userID, capacity])),
    creditsAssigned: Object.fromEntries(staff.map(({ userID, assigned }) => [userID, assigned])),
  }
}

/** Who has which work: it is taken, given back and passed on. */
export function passOn(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/housekeeping/work/passOnWork',
    { schema: { body: record<PassOnRequest>({ workID: oneOrMore, userID: id }, { keepBegun: { type: 'boolean' } }) } },
    (request): Answer => {
      const works = [request.body.workID].flat().map(ID => openWork(request, ID, 'manage'))
      const userID = Number(request.body.userID)
      for (const quorlID of new Set(works.map(work => work.quorlID))) requireColleague(db, quorlID, userID)
      const others = works.filter(work => work.userID !== userID)
      const begun = others.filter(work => work.userID && isBegun(work.status))
      if (request.body.keepBegun && begun.length) {
        const more: BegunWorks = { begun: workRecords(db, begun) }
        throw new Refusal(409, 'This work has changed in the meantime', more)
      }
      handOver(db, others, userID, sessionOf(request).userID)
      return { success: true }
    },
  )

  app.post<{ Params: { ID: string } }>('/housekeeping/workGroups/:ID/accept', (request): Answer => {
    const work = openWanted(request, request.params.ID)
    const { userID } = sessionOf(request)
    if (work.userID === userID) return { success: true }
    if (work.userID) throw new Refusal(409, 'Somebody else has taken this already')
    handOver(db, [openWork(request, work.ID, 'set')], userID, userID)
    return { success: true }
  })

  app.post<{ Params: { ID: string } }>('/housekeeping/workGroups/:ID/unassign', (request): Answer => {
    const work = openWork(request, request.params.ID)
    if (work.userID) handOver(db, [openWork(request, work.ID, 'unassign')], null, sessionOf(request).userID)
    return { success: true }
  })

  app.post(
    '/housekeeping/work/userCredits.json',
    {
      schema: {
        body: record<{ quorlID: Id; day: string | number; routineID: Id }>({
          quorlID: id,
          day: { anyOf: [text(20), time] },
          routineID: id,
        }),
      },
    },
    (request): Answer & { result: ReturnType<typeof loadOf> } => {
      const { day } = request.body
      const routineID = Number(request.body.routineID)
      const routine = db.get<{ quorlID: number; flavour: Flavour }>(
        'SELECT quorlID, flavour FROM routines WHERE ID = ?',
        routineID,
      )
      const quorlID = requireWorks(request, request.body.quorlID, routine?.flavour ?? 'housekeeping', 'manage')
      if (routine?.quorlID !== quorlID) throw new Refusal(404, 'This no longer exists.')
      const asked = typeof day === 'number' ? dayIn(db, quorlID, day) : requireDay(day)
      return { success: true, result: loadOf(db, routineID, quorlID, asked) }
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
