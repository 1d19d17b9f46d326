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
  type AppointmentChange,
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
  const users: number[] = []
  if (commentCreater) users.push(occurrence.createrID)
  if (commentRecipient) users.push(...invitedUsers(db, occurrence))
  if (commentSubscriber) users.push(...observersOf(db, occurrence))
  return users
}

/**
 * Call this when an occurrence is separated from its series: moves unread notifications about the whole series to each
 * user's next occurrence, unless this one is still their first. `existing` are the occurrences after the change.
 */
function moveToNextOccurrence(
  db: Database,
  before: OccurrenceSnapshot,
  after: OccurrenceSnapshot | undefined,
  existing: OccurrenceSnapshot[],
  mode: EditMode,
) {
  const later = existing.filter(({ begins, eventID }) => begins > before.begins && eventID !== before.eventID)
  const movedUsers = new Set<number>()
  // Occurrences for the same users share one object `people`, so only the first of them matters.
  for (const occurrences of Map.groupBy(later, ({ people }) => people).values()) {
    const next = occurrences[0]!
    const isMovedAlone = mode === 'onlyMe' && after !== undefined
    const isNoLongerFirst = isMovedAlone && (isAskedAgain({ before, after }) || next.begins < after.begins)
    const people = [...next.people.invited].filter(userID => {
      if (movedUsers.has(userID)) return false
      const isStillInvited = after?.people.invited.has(userID)
      return isNoLongerFirst || !isStillInvited
    })
    if (!people.length) continue
    for (const userID of people) movedUsers.add(userID)
    const { dayID, text } = next
    moveNotificationsToOccurrence(db, appointmentRef(before), { dayID, text: beginning(text), people })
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
function resolveObsolete(db: Database, changes: OccurrenceChange[], { taskID }: AppointmentOccurrence, userID: number) {
  const unread = db.all<{ dayID: number }>(
    "SELECT DISTINCT dayID FROM notifications WHERE kind = 'calendar' AND entryID = ? AND isOpen = 1",
    taskID,
  )
  const daysWithUnread = new Set(unread.map(({ dayID }) => dayID))
  for (const change of changes) {
    const { before, after } = change
    if (!before || !after || !daysWithUnread.has(after.dayID)) continue
    const entry = appointmentRef(after)
    const removed = [...before.people.invited].filter(person => !after.people.invited.has(person))
    if (removed.length) {
      resolveNotifications(db, entry, { people: removed, actions: [...forGuests, 'edit', 'editAll'] })
      resolveNotifications(db, entry, { doers: removed, actions: ofAnswers })
    }
    if (!beginsSoon(after)) resolveNotifications(db, entry, { actions: ['start'] })
    if (isAskedAgain(change)) resolveNotifications(db, entry, { actions: [...ofAnswers, 'invite', 'move', 'moveAll'] })
  }

  const movedIDs = changes.filter(isAskedAgain).map(({ after }) => after!.eventID)
  // Keep the answer of the user who moved the appointment: they know the new time.
  db.run(
    'DELETE FROM appointmentAnswers WHERE userID != ? AND eventID IN (SELECT value FROM json_each(?))',
    userID,
    JSON.stringify(movedIDs),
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
 * still exists. `isWanted` is whether the author notifies users who don't have to answer.
 */
function sendNotifications(
  db: Database,
  notifications: AppointmentNotification[],
  existing: AppointmentOccurrence,
  userID: number,
  isWanted = true,
) {
  const groups = Map.groupBy(
    notifications,
    ({ action, occurrence, hasAnswered }) => `${action} ${occurrence.eventID} ${hasAnswered}`,
  )
  for (const sameNotifications of groups.values()) {
    const notification = sameNotifications[0]!
    const { action, occurrence } = notification
    const people = sameNotifications.map(item => item.userID)
    const activity = { entry: entryOf(occurrence), action, userID, text: beginning(occurrence.text) }
    if (ofLosses.includes(action)) {
      const notifyOfLoss = cancellationNotifier(notification)
      notifyOfLoss(db, appointmentRef(existing), action, userID, people, notificationHead(occurrence))
    } else if (forGuests.includes(action)) {
      requestAction(db, activity, people)
    } else if (isWanted) {
      notify(db, activity, people)
    }
  }
}

/** The state of an appointment before an edit, and how it was edited. */
export interface PreviousState extends Pick<AppointmentChange, 'mode' | 'answers' | 'hasOnlyNewGuests'> {
  before: OccurrenceSnapshot[]
}

/** Notifies users of a new or edited appointment. Without `previous`, it is new. */
export function notifyOfSave(
  db: Database,
  occurrence: AppointmentOccurrence,
  userID: number,
  previous?: PreviousState,
  isWanted = true,
) {
  const { before, ...edit } = previous ?? { before: [], mode: 'future' as const, answers: new Map() }
  const after = takeSnapshot(db, occurrence)
  const changes = occurrenceChanges(before, after)
  const savedChange = changes.find(change => change.after?.eventID === occurrence.eventID)!
  const main = mainChange(changes, savedChange, edit.mode)
  const subject = main.after!
  const news = { entry: entryOf(subject), userID, text: beginning(subject.text) }
  if (previous) moveToNextOccurrence(db, savedChange.before!, savedChange.after, after, edit.mode)
  resolveObsolete(db, changes, occurrence, userID)
  recordActivity(db, { ...news, action: previous ? 'edit' : 'add' })
  const newCreators = notifyNewOwner(db, news, subject.createrID, main.before?.createrID)
  const notifications = appointmentNotifications({ ...edit, occurrences: changes, main, newCreators })
  sendNotifications(db, notifications, occurrence, userID, isWanted)
}

/**
 * Returns the occurrence to which the notifications of an edit refer: the edited one or, if that has ended, the next one
 * that has changed with it.
 */
function mainChange(changes: OccurrenceChange[], savedChange: OccurrenceChange, mode: EditMode): OccurrenceChange {
  const hasChanged = ({ before, after }: OccurrenceChange) =>
    after !== undefined && (!before || visibleContent(before) !== visibleContent(after))
  const mayBeLater = mode === 'future' && isOver(savedChange.after!)
  return changes.find(change => change === savedChange || (mayBeLater && hasChanged(change)))!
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
  const deleted = before.filter(({ dayID }) => dayIDs.includes(dayID))
  const after = before.filter(snapshot => !deleted.includes(snapshot))
  const [firstDeleted] = deleted
  if (!firstDeleted) return
  moveToNextOccurrence(db, firstDeleted, undefined, after, mode)
  const occurrences = occurrenceChanges(before, after)
  const notifications = appointmentNotifications({ occurrences, mode, answers: answersTo(db, deleted) })
  sendNotifications(db, notifications, occurrence, userID)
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
  const { createrID } = occurrence
  const answers = answersOf(db, occurrence)
  const guests = invitedUsers(db, occurrence).filter(userID => answers.get(userID)?.state !== 'denied')
  const people: number[] = []
  if (roles.includes('CREATER')) people.push(createrID)
  if (roles.includes('RECIPIENTS')) people.push(...guests)
  if (roles.includes('SUBSCRIBER')) people.push(...observersOf(db, occurrence))
  const isCreatorHere = responsibleUsers(db, occurrence).includes(createrID)
  const host = isCreatorHere ? createrID : (guests[0] ?? createrID)
  notify(db, { entry: entryOf(occurrence), action: 'start', userID: host }, people)
}
