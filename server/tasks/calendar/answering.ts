import type { ParticipationAction, ParticipationState } from '../../../api/tasks/calendar.ts'
import type { TaskActions } from '../../../api/tasks/taskActions.ts'
import type { Database } from '../../core/data/database.ts'
import { Refusal } from '../../core/refusal.ts'
import { minute, unixNow } from '../../core/time/time.ts'
import type { Action } from '../../entries/telling/actions.ts'
import { participantsOf } from './people.ts'
import { rightsOn } from './rights.ts'
import { answersOf, optionsOf, placeOfDay, type AppointmentDay } from './rows.ts'
import { remind, tellOfAnswer } from './tell.ts'
import { isOver } from './times.ts'

type OwnAction = Exclude<ParticipationAction, 'remind'>

const states: Record<OwnAction, Exclude<ParticipationState, 'pending'>> = {
  accept: 'accepted',
  maybe: 'maybe',
  deny: 'denied',
}
const told: Record<OwnAction, Action> = { accept: 'accept', maybe: 'maybe', deny: 'deny' }

interface Invitation {
  userID: number
  state: ParticipationState
}

/** What each may do for herself, and whoever answers for the appointment about those who haven't answered. */
export function offeredActions(
  invited: Invitation[],
  { userID, manage }: { userID: number; manage: boolean },
  isOver: boolean,
): TaskActions {
  const lists = invited.flatMap((one): [number, ParticipationAction[]][] => {
    if (one.userID === userID) {
      return [[userID, (Object.keys(states) as OwnAction[]).filter(action => states[action] !== one.state)]]
    }
    return manage && !isOver && one.state === 'pending' ? [[one.userID, ['remind']]] : []
  })
  return {
    length: lists.length,
    elements: Object.fromEntries(lists.map(([person, actions]) => [person, actions.map(action => ({ action }))])),
  }
}

/** Everybody who is asked whether she comes, with what she has said. */
export function invitationsOf(db: Database, day: AppointmentDay) {
  if (!optionsOf(day).hasParticipation || day.isTemplate) return []
  const answers = answersOf(db, day)
  const invited = day.isKept && isOver(day) ? [...answers.keys()] : participantsOf(db, day)
  return invited.map(userID => ({
    userID,
    state: answers.get(userID)?.state ?? ('pending' as const),
    since: answers.get(userID)?.since ?? day.createTime,
  }))
}

/** Once it is over, people who join a group weren't invited, and those who leave it were. */
export function keepInvited(db: Database, { eventID, createTime }: AppointmentDay, invited: number[]) {
  const people = JSON.stringify(invited)
  db.run(
    'DELETE FROM appointmentAnswers WHERE eventID = ? AND userID NOT IN (SELECT value FROM json_each(?))',
    eventID,
    people,
  )
  db.run(
    `INSERT OR IGNORE INTO appointmentAnswers (eventID, userID, state, since)
       SELECT ?, value, 'pending', ? FROM json_each(?)`,
    eventID,
    createTime,
    people,
  )
  db.update('appointmentDays', eventID, { isKept: 1 }, 'eventID')
}

/** A second tap says nothing new. */
const shortestPause = minute

/** Takes an answer, or reminds somebody of hers. To be called in a transaction. */
export function answer(db: Database, day: AppointmentDay, userID: number, action: ParticipationAction, who: number) {
  const invited = invitationsOf(db, day)
  const one = invited.find(invitation => invitation.userID === who)
  const isOwn = who === userID && action !== 'remind'
  // The answer to the first attempt got lost on its way: it is done already.
  if (isOwn && one?.state === states[action]) return
  const { manage } = rightsOn(db, day, userID)
  const offers = offeredActions(invited, { userID, manage }, day.endTime < unixNow()).elements[who] ?? []
  if (!offers.some(offer => offer.action === action)) {
    throw new Refusal(409, 'INVALID_ACTION', { errors: 'INVALID_ACTION' })
  }
  if (action === 'remind') {
    const { kind, ID, dayID } = placeOfDay(day)
    const wasReminded = db.get(
      `SELECT 1 FROM notifications WHERE kind = ? AND entryID = ? AND dayID = ? AND action = 'remind' AND userID = ?
         AND timestamp > ?`,
      kind,
      ID,
      dayID,
      who,
      unixNow() - shortestPause,
    )
    if (!wasReminded) remind(db, day, userID, [who])
    return
  }
  db.run(
    `INSERT INTO appointmentAnswers (eventID, userID, state, since) VALUES (?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET state = excluded.state, since = excluded.since`,
    day.eventID,
    userID,
    states[action],
    unixNow(),
  )
  tellOfAnswer(db, day, userID, told[action])
}
