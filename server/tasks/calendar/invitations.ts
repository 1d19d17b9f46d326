import type { ParticipationAction, ParticipationState } from '../../../api/tasks/calendar.ts'
import type { TaskActions } from '../../../api/tasks/taskActions.ts'
import type { Database } from '../../core/data/database.ts'
import { HttpError } from '../../core/httpError.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import type { ActionType } from '../../entries/notifications/actionTypes.ts'
import { invitedUsers } from './people.ts'
import { rightsOn } from './rights.ts'
import { answersOf, optionsOf, appointmentRef, type AppointmentOccurrence } from './rows.ts'
import { remindInvited, notifyOfAnswer } from './notify.ts'
import { isOver } from './times.ts'

/** The actions with which a user answers their own invitation. */
const answerActions = ['accept', 'maybe', 'deny'] as const satisfies ParticipationAction[]
type AnswerAction = (typeof answerActions)[number]

const states: Record<AnswerAction, Exclude<ParticipationState, 'pending'>> = {
  accept: 'accepted',
  maybe: 'maybe',
  deny: 'denied',
}
const notificationTypes: Record<AnswerAction, ActionType> = { accept: 'accept', maybe: 'maybe', deny: 'deny' }

interface Invitation {
  userID: number
  state: ParticipationState
}

/**
 * Returns the actions that a user is offered: to answer their own invitation and, if they manage the appointment, to
 * remind those who haven't answered.
 */
export function offeredActions(
  invited: Invitation[],
  { userID, manage }: { userID: number; manage: boolean },
  isOver: boolean,
): TaskActions {
  const elements: TaskActions['elements'] = {}
  for (const invitation of invited) {
    if (invitation.userID === userID) {
      const otherAnswers = answerActions.filter(action => states[action] !== invitation.state)
      elements[userID] = otherAnswers.map(action => ({ action }))
    } else if (manage && !isOver && invitation.state === 'pending') {
      elements[invitation.userID] = [{ action: 'remind' }]
    }
  }
  return { length: Object.keys(elements).length, elements }
}

/** Returns all users who are asked whether they will attend, with their answers. */
export function invitationsOf(db: Database, occurrence: AppointmentOccurrence) {
  if (!optionsOf(occurrence).hasParticipation || occurrence.isTemplate) return []
  const answers = answersOf(db, occurrence)
  // After an appointment, the stored list counts, since groups may have changed.
  const hasStoredList = occurrence.isKept && isOver(occurrence)
  const invited = hasStoredList ? [...answers.keys()] : invitedUsers(db, occurrence)
  return invited.map(userID => {
    const { state, since } = answers.get(userID) ?? { state: 'pending' as const, since: occurrence.createTime }
    return { userID, state, since }
  })
}

/** Stores who was invited to an appointment that has ended, since its groups may change later. */
export function storeInvited(db: Database, { eventID, createTime }: AppointmentOccurrence, invited: number[]) {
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

/** Seconds in which a second reminder counts as a double tap. */
const minReminderIntervalSeconds = secondsPerMinute

/** Stores the answer to an invitation, or reminds another user to answer. Call this inside a transaction. */
export function answerInvitation(
  db: Database,
  occurrence: AppointmentOccurrence,
  userID: number,
  action: ParticipationAction,
  invitedID: number,
) {
  const invited = invitationsOf(db, occurrence)
  const invitation = invited.find(invitation => invitation.userID === invitedID)
  const isOwn = invitedID === userID && action !== 'remind'
  // A retry: the response to the first request was lost.
  if (isOwn && invitation?.state === states[action]) return

  const { manage } = rightsOn(db, occurrence, userID)
  const { elements } = offeredActions(invited, { userID, manage }, occurrence.endTime < unixNow())
  const isOffered = elements[invitedID]?.some(offer => offer.action === action)
  if (!isOffered) throw new HttpError(409, 'INVALID_ACTION', { errors: 'INVALID_ACTION' })
  if (action === 'remind') {
    if (!wasJustReminded(db, occurrence, invitedID)) remindInvited(db, occurrence, userID, [invitedID])
    return
  }
  db.run(
    `INSERT INTO appointmentAnswers (eventID, userID, state, since) VALUES (?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET state = excluded.state, since = excluded.since`,
    occurrence.eventID,
    userID,
    states[action],
    unixNow(),
  )
  notifyOfAnswer(db, occurrence, userID, notificationTypes[action])
}

function wasJustReminded(db: Database, occurrence: AppointmentOccurrence, userID: number): boolean {
  const { kind, ID, dayID } = appointmentRef(occurrence)
  const reminder = db.get(
    `SELECT 1 FROM notifications WHERE kind = ? AND entryID = ? AND dayID = ? AND action = 'remind' AND userID = ?
       AND timestamp > ?`,
    kind,
    ID,
    dayID,
    userID,
    unixNow() - minReminderIntervalSeconds,
  )
  return reminder !== undefined
}
