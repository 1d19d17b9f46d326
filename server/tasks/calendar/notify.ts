import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import type { ActionType } from '../../entries/notifications/actionTypes.ts'
import { notifyRemoved, notifyAllRemoved } from '../../entries/notifications/tombstones.ts'
import {
  recordActivity,
  requestAction,
  notify,
  resolveNotifications,
  notifyNewOwner,
  moveNotificationsToOccurrence,
} from '../../entries/notifications/notify.ts'
import { beginning } from '../../entries/richText.ts'
import { responsibleUsers } from '../people.ts'
import {
  isAskedAgain,
  appointmentNotifications,
  occurrenceChanges,
  type Change,
  type AppointmentNotification,
  type OccurrenceChange,
} from './changeNotifications.ts'
import { observersOf, invitedUsers } from './people.ts'
import { answersTo, takeSnapshot, visibleContent, type OccurrenceSnapshot } from './snapshot.ts'
import { answersOf, notificationHead, optionsOf, appointmentRef, type AppointmentOccurrence } from './rows.ts'
import { isOver } from './times.ts'

const entryOf = (occurrence: AppointmentOccurrence) => ({ ...appointmentRef(occurrence), quorlID: occurrence.quorlID })

/**
 * Notifications for invited users. They are resolved when the appointment is over, or when the user is no longer
 * invited.
 */
export const forGuests: ActionType[] = ['invite', 'move', 'moveAll', 'remind', 'start']
const ofAnswers: ActionType[] = ['accept', 'maybe', 'deny']
const ofLosses: ActionType[] = ['callOff', 'callOffAll', 'takeOff', 'takeOffAll']

/** Returns who is notified of comments on an appointment. */
export function commentAudience(db: Database, occurrence: AppointmentOccurrence): number[] {
  const {
    commentCreater = true,
    commentRecipient = true,
    commentSubscriber = true,
  } = optionsOf(occurrence).notificationConfig
  return [
    ...(commentCreater ? [occurrence.createrID] : []),
    ...(commentRecipient ? invitedUsers(db, occurrence) : []),
    ...(commentSubscriber ? observersOf(db, occurrence) : []),
  ]
}

/**
 * Call this when an occurrence is separated from its series: moves unread notifications about the whole series to each
 * user's next occurrence, unless this one is still their first.
 */
function moveToNextOccurrence(db: Database, pair: OccurrenceChange, after: OccurrenceSnapshot[], mode: EditMode) {
  const { was, now } = pair
  const later = after.filter(next => next.begins > was!.begins && next.eventID !== was!.eventID)
  const moved = new Set<number>()
  for (const [next] of Map.groupBy(later, occurrence => occurrence.people).values()) {
    const isMovedLater = mode === 'onlyMe' && now && (isAskedAgain(pair) || next!.begins < now.begins)
    const people = [...next!.people.invited].filter(
      userID => !moved.has(userID) && (isMovedLater || !now?.people.invited.has(userID)),
    )
    for (const userID of people) moved.add(userID)
    const { dayID, text } = next!
    if (people.length) moveNotificationsToOccurrence(db, appointmentRef(was!), { dayID, text: beginning(text), people })
  }
}

/**
 * Whether a reminder of this occurrence was already due. It won't be sent again, so the existing notification has to
 * stay.
 */
const beginsSoon = ({ begins, settings }: OccurrenceSnapshot) =>
  Object.values(settings.reminder).some(minutes => begins - Number(minutes) * secondsPerMinute <= unixNow())

/**
 * Resolves notifications that are no longer true because an occurrence was moved or is for other users. Deletes the
 * answers to occurrences that were moved.
 */
function resolveObsolete(db: Database, pairs: OccurrenceChange[], { taskID }: AppointmentOccurrence, userID: number) {
  const open = db.all<{ dayID: number }>(
    "SELECT DISTINCT dayID FROM notifications WHERE kind = 'calendar' AND entryID = ? AND isOpen = 1",
    taskID,
  )
  const dayIDs = new Set(open.map(({ dayID }) => dayID))
  for (const pair of pairs) {
    const { was, now } = pair
    if (!was || !now || !dayIDs.has(now.dayID)) continue
    const removed = [...was.people.invited].filter(person => !now.people.invited.has(person))
    if (removed.length) {
      resolveNotifications(db, appointmentRef(now), { people: removed, actions: [...forGuests, 'edit', 'editAll'] })
      resolveNotifications(db, appointmentRef(now), { doers: removed, actions: ofAnswers })
    }
    if (!beginsSoon(now)) resolveNotifications(db, appointmentRef(now), { actions: ['start'] })
    if (isAskedAgain(pair))
      resolveNotifications(db, appointmentRef(now), { actions: [...ofAnswers, 'invite', 'move', 'moveAll'] })
  }
  // Keep the answer of the user who moved the appointment: they know the new time.
  db.run(
    'DELETE FROM appointmentAnswers WHERE userID != ? AND eventID IN (SELECT value FROM json_each(?))',
    userID,
    JSON.stringify(pairs.filter(isAskedAgain).map(({ now }) => now!.eventID)),
  )
}

/**
 * Returns the function that notifies users of a cancelled appointment. If they weren't notified when it was created,
 * only those who know of it are notified.
 */
function cancellationNotifier({ occurrence, hasAnswered }: AppointmentNotification) {
  const { notificationType, notificationConfig } = occurrence.settings
  const isSilent = notificationType === 'NONE' || notificationConfig.createRecipient === false
  return isSilent && !hasAnswered ? notifyRemoved : notifyAllRemoved
}

/**
 * Sends notifications of changes to an appointment. Those of a cancellation refer to `existing`, an occurrence that
 * still exists.
 */
function send(
  db: Database,
  all: AppointmentNotification[],
  existing: AppointmentOccurrence,
  userID: number,
  isWanted = true,
) {
  for (const news of Map.groupBy(
    all,
    ({ action, occurrence, hasAnswered }) => `${action} ${occurrence.eventID} ${hasAnswered}`,
  ).values()) {
    const { action, occurrence } = news[0]!
    const people = news.map(item => item.userID)
    const activity = { entry: entryOf(occurrence), action, userID, text: beginning(occurrence.text) }
    if (ofLosses.includes(action))
      cancellationNotifier(news[0]!)(db, appointmentRef(existing), action, userID, people, notificationHead(occurrence))
    else if (forGuests.includes(action)) requestAction(db, activity, people)
    else if (isWanted) notify(db, activity, people)
  }
}

/** The state of an appointment before an edit. */
export interface PreviousState extends Pick<Change, 'mode' | 'answers' | 'hasOnlyNewGuests'> {
  before: OccurrenceSnapshot[]
}

/** Notifies users of a new or edited appointment. */
export function notifyOfSave(
  db: Database,
  occurrence: AppointmentOccurrence,
  userID: number,
  previous?: PreviousState,
  isWanted = true,
) {
  const { before, ...said } = previous ?? { before: [], mode: 'future' as const, answers: new Map() }
  const after = takeSnapshot(db, occurrence)
  const pairs = occurrenceChanges(before, after)
  const saved = pairs.find(({ now }) => now?.eventID === occurrence.eventID)!
  // If the edited occurrence has ended, the notifications refer to the next one that has changed with it.
  const hasChanged = ({ was, now }: OccurrenceChange) => now && (!was || visibleContent(was) !== visibleContent(now))
  const main = pairs.find(pair => pair === saved || (isOver(occurrence) && said.mode === 'future' && hasChanged(pair)))!
  const news = { entry: entryOf(main.now!), userID, text: beginning(main.now!.text) }
  if (previous) moveToNextOccurrence(db, saved, after, said.mode)
  resolveObsolete(db, pairs, occurrence, userID)
  recordActivity(db, { ...news, action: previous ? 'edit' : 'add' })
  const newCreators = notifyNewOwner(db, news, main.now!.createrID, main.was?.createrID)
  send(db, appointmentNotifications({ ...said, pairs, main, newCreators }), occurrence, userID, isWanted)
}

/** Notifies users of deleted occurrences. Call this before deleting them. */
export function notifyOfDeletion(
  db: Database,
  occurrence: AppointmentOccurrence,
  dayIDs: number[],
  userID: number,
  mode: EditMode,
) {
  const before = takeSnapshot(db, occurrence)
  const gone = before.filter(({ dayID }) => dayIDs.includes(dayID))
  const after = before.filter(snapshot => !gone.includes(snapshot))
  const [was] = gone
  if (!was) return
  moveToNextOccurrence(db, { was }, after, mode)
  send(
    db,
    appointmentNotifications({ pairs: occurrenceChanges(before, after), mode, answers: answersTo(db, gone) }),
    occurrence,
    userID,
  )
}

/**
 * Notifies the creator of an appointment when a user answers the invitation; everybody else finds the answer in the
 * appointment. Resolves the notification of the user's previous answer.
 */
export function notifyOfAnswer(db: Database, occurrence: AppointmentOccurrence, userID: number, action: ActionType) {
  resolveNotifications(db, appointmentRef(occurrence), { actions: ofAnswers, doers: [userID] })
  notify(db, { entry: entryOf(occurrence), action, userID }, [occurrence.createrID])
}

export const remindInvited = (db: Database, occurrence: AppointmentOccurrence, userID: number, people: number[]) =>
  requestAction(db, { entry: entryOf(occurrence), action: 'remind', userID }, people)

/**
 * Reminds users that an appointment begins soon, except those who declined. The notification names its creator or, if
 * they have left, somebody who comes.
 */
export function notifyOfStart(db: Database, occurrence: AppointmentOccurrence, roles: string[]) {
  const answers = answersOf(db, occurrence)
  const coming = invitedUsers(db, occurrence).filter(userID => answers.get(userID)?.state !== 'denied')
  const people = [
    ...(roles.includes('CREATER') ? [occurrence.createrID] : []),
    ...(roles.includes('RECIPIENTS') ? coming : []),
    ...(roles.includes('SUBSCRIBER') ? observersOf(db, occurrence) : []),
  ]
  const [host = occurrence.createrID] = responsibleUsers(db, occurrence).includes(occurrence.createrID) ? [] : coming
  notify(db, { entry: entryOf(occurrence), action: 'start', userID: host }, people)
}
