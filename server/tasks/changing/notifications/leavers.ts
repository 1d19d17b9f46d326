import type { Database } from '../../../core/data/database.ts'
import { adminsOf } from '../../../core/org/rights.ts'
import { textsFor } from '../../../core/texts.ts'
import { secondsPerHour, unixNow } from '../../../core/time/time.ts'
import { completionTypes } from '../../../entries/notifications/actionTypes.ts'
import { requestAction, resolveActionRequests } from '../../../entries/notifications/notify.ts'
import { beginning, excerpt } from '../../../entries/richText.ts'
import { responsibleUsers, tasksWithoutOtherRecipient, usersForTask } from '../../people.ts'
import { taskRef, readOccurrenceHeads, recipientsOf, type OccurrenceRow, type HistoryRow } from '../../rows.ts'
import { completionNotification } from './completions.ts'

interface Leaver {
  userID: number
  quorlID: number
  name: string
}

/** Notifies others of the open tasks and results of users who have left the hotel, or were locked out of a list. */
export function notifyOfLeavers(db: Database) {
  const leavers = db.all<Leaver>('SELECT userID, quorlID, name FROM leavers JOIN users ON users.ID = userID')
  db.run('DELETE FROM leavers')
  const reported = new Set<number>()
  for (const leaver of leavers) {
    requestReassignment(db, leaver, reported)
    requestEvaluation(db, leaver)
  }
}

/**
 * Asks others to reassign the tasks whose only recipient has left: the creators of these tasks, or administrators if
 * the user had created them. Everybody gets one notification for all of them, on the first task. `reported` contains
 * tasks that were already reported for another user who left at the same time.
 */
function requestReassignment(db: Database, leaver: Leaver, reported: Set<number>) {
  const lonelyTasks = tasksWithoutOtherRecipient(db, leaver.userID, leaver.quorlID)
  const newIDs = lonelyTasks.map(({ eventID }) => eventID).filter(eventID => !reported.has(eventID))
  const hasLostAccess = (occurrence: OccurrenceRow) =>
    usersForTask(db, occurrence, { user: [leaver.userID] }).length === 0
  const openTasks = readOccurrenceHeads(db, newIDs).filter(hasLostAccess)
  for (const { eventID } of openTasks) reported.add(eventID)

  const requests = openTasks.flatMap(occurrence =>
    responsibleUsers(db, occurrence).map(userID => ({ userID, occurrence })),
  )
  const requestsToOthers = requests.filter(({ userID }) => userID !== leaver.userID)
  for (const [userID, userRequests] of Map.groupBy(requestsToOthers, request => request.userID)) {
    const occurrences = userRequests.map(({ occurrence }) => occurrence)
    requestReassignmentBy(db, userID, leaver, occurrences)
  }
}

/** Asks one user to reassign all of these tasks, with a notification on the first one. */
function requestReassignmentBy(db: Database, userID: number, leaver: Leaver, occurrences: OccurrenceRow[]) {
  const { tn } = textsFor(db, userID)
  const count = tn(
    '%count open entry is only for %name. Please give it to someone else.',
    '%count open entries are only for %name. Please give them to someone else.',
    occurrences.length,
    'user',
    { '%count': occurrences.length, '%name': leaver.name },
  )
  const titles = occurrences.map(({ title }) => title).join(', ')
  const entry = { ...taskRef(occurrences[0]!), quorlID: leaver.quorlID }
  // Resolve an earlier request to reassign the tasks: users can be locked out before they leave, or leave twice.
  for (const occurrence of occurrences) {
    resolveActionRequests(db, taskRef(occurrence), { people: [userID], actions: ['cancel'], doers: [leaver.userID] })
  }
  const text = `${count} ${excerpt(titles)}`
  requestAction(db, { entry, action: 'cancel', userID: leaver.userID, text }, [userID])
}

/** Asks other users to evaluate the results that were waiting for the user who has left. */
function requestEvaluation(db: Database, { userID: leaver, quorlID }: Leaver) {
  const pending = db.all<{ eventID: number }>(
    "SELECT eventID FROM taskDays WHERE createrID = ? AND isDone = 0 AND state = 'inEvaluation' AND quorlID = ?",
    leaver,
    quorlID,
  )
  const IDs = pending.map(({ eventID }) => eventID)
  for (const occurrence of readOccurrenceHeads(db, IDs)) {
    // If every recipient does the task separately, several results may be pending. Nobody can see more than 20
    // notifications of one task.
    const steps = db.all<HistoryRow>(
      `SELECT DISTINCT taskHistory.* FROM taskRecipients AS own JOIN taskHistory ON taskHistory.ID = stepID
       WHERE own.eventID = ? AND own.state = 'inEvaluation' ORDER BY taskHistory.ID DESC LIMIT 20`,
      occurrence.eventID,
    )
    const people = responsibleUsers(db, occurrence).filter(userID => userID !== leaver)
    if (!steps.length || !people.length) continue
    const entry = { ...taskRef(occurrence), quorlID }
    resolveActionRequests(db, entry, { people, actions: completionTypes })
    for (const step of steps.reverse()) {
      const { action, text } = completionNotification(db, occurrence, step)
      requestAction(db, { entry, action, userID: step.createrID, text: beginning(text) }, people)
    }
  }
}

/** Resolves the requests to reassign a task if one of its recipients is back. */
export function resolveReassignment(db: Database, occurrence: OccurrenceRow) {
  const active = recipientsOf(db, [occurrence.eventID]).filter(recipient => recipient.state !== 'inactive')
  const activeIDs = active.map(recipient => recipient.userID)
  const doers = usersForTask(db, occurrence, { user: activeIDs })
  const people = [...responsibleUsers(db, occurrence), ...adminsOf(db, occurrence.quorlID)]
  resolveActionRequests(db, taskRef(occurrence), { people, actions: ['cancel'], doers })
}

/**
 * A user who leaves declines all occurrences of a series at once, or others have to do or dispatch all of them. Deletes
 * the notifications and activities of this occurrence for users who were notified of an earlier one within the last
 * hour, and haven't read that yet. `userID` is the user whom the notifications name.
 */
export function keepFirstNotification(db: Database, occurrence: OccurrenceRow, userID: number) {
  const notifications = { table: 'notifications', reader: 'userID', doer: 'createrID', isNewSql: 'isOpen = 1' }
  const activities = { table: 'activities', reader: 'quorlID', doer: 'userID', isNewSql: 'true' }
  deleteRepeated(db, notifications, occurrence, userID)
  deleteRepeated(db, activities, occurrence, userID)
}

interface NotificationTable {
  table: string
  /** The column with the user or the hotel that was notified. */
  reader: string
  /** The column with the user whom the notification names. */
  doer: string
  isNewSql: string
}

/** Deletes rows about an occurrence if their reader has a recent one about an earlier occurrence. */
function deleteRepeated(
  db: Database,
  { table, reader, doer, isNewSql }: NotificationTable,
  { taskID, dayID, deadline }: OccurrenceRow,
  userID: number,
) {
  const isOfSeriesSql = "kind = 'task' AND entryID = ?1 AND action IN ('cancel', 'decline', 'assign', 'dispatchable')"
  db.run(
    `DELETE FROM ${table} WHERE ${isOfSeriesSql} AND dayID = ?2 AND ${doer} = ?3 AND (${reader}, action) IN (
       SELECT ${reader}, action FROM ${table} WHERE ${isOfSeriesSql} AND ${doer} = ?3 AND timestamp > ?4 AND ${isNewSql}
         AND dayID IN (SELECT dayID FROM taskDays WHERE taskID = ?1 AND deadline < ?5))`,
    taskID,
    dayID,
    userID,
    unixNow() - secondsPerHour,
    deadline,
  )
}
