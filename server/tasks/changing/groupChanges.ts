import type { RecipientsJson } from '../../../api/common.ts'
import type { Database } from '../../core/data/database.ts'
import { adminsOf } from '../../core/org/rights.ts'
import { unixNow } from '../../core/time/time.ts'
import { lockOfList } from '../taskLists.ts'
import { dispatchersOf, usersIn } from '../people.ts'
import {
  optionsOf,
  readOccurrences,
  recipientsOf,
  taskProgress,
  type OccurrenceRow,
  type RecipientRow,
} from '../rows.ts'
import { applyStatusAction } from './statusActions.ts'
import { findOffer } from '../actions.ts'
import { dispatchersFor, isPastOccurrence, setDispatchers, updateParticipants } from './occurrences.ts'
import { isUntouched } from './recipients.ts'
import { notifyOfLeavers, resolveReassignment, keepFirstNotification } from './leavers.ts'
import { involvedIn, notifyOfGroupChange } from './notify.ts'

/** A batch takes a few milliseconds, unless its tasks have hundreds of recipients. */
const batchSize = 10
const maxBatchMs = 20

/**
 * Background job: updates recipients, observers and dispatchers of open tasks after users have joined or left a group
 * or the hotel. Handles one batch, and returns false if there was none.
 */
export function updateAfterGroupChanges(db: Database): boolean {
  const batch = db.all<{ eventID: number }>('SELECT eventID FROM regroupedDays LIMIT ?', batchSize)
  if (!batch.length) return false
  const start = performance.now()
  db.transaction(() => {
    for (const { eventID } of batch) {
      db.run('DELETE FROM regroupedDays WHERE eventID = ?', eventID)
      const [day] = readOccurrences(db, [eventID]) as [OccurrenceRow]
      if (day.state !== 'done') updateRecipients(db, day)
      resolveReassignment(db, day)
      if (performance.now() - start > maxBatchMs) break
    }
    if (!db.get('SELECT 1 FROM regroupedDays')) notifyOfLeavers(db)
  })
  return true
}

/** Whether the occurrence is past, and a later one of its series is due, too. */
const isOvertaken = (db: Database, day: OccurrenceRow) =>
  isPastOccurrence(db, day) &&
  !!db.get(
    'SELECT 1 FROM taskDays WHERE taskID = ? AND deadline > ? AND deadline <= ?',
    day.taskID,
    day.deadline,
    unixNow(),
  )

function updateRecipients(db: Database, day: OccurrenceRow) {
  // Nobody will do an occurrence that a later one has overtaken. So users who left don't have to decline it, and nobody
  // is notified.
  const isPast = isOvertaken(db, day)
  const recipients = recipientsOf(db, [day.eventID])
  if (!isPast && declineForLeavers(db, day, recipients)) return
  const before = involvedIn(db, day)
  if (day.state === 'inDispatch') setDispatchers(db, day, nextDispatchers(db, day))
  const now = readOccurrences(db, [day.eventID])[0]!
  updateParticipants(db, now, now, isPast)
  notifyOfGroupChange(
    db,
    before,
    recipients.map(recipient => recipient.userID),
    !isPast,
  )
  // If the last dispatcher has left, users were notified of each occurrence.
  if (day.state === 'inDispatch') keepFirstNotification(db, day, day.createrID)
}

/**
 * Returns the current dispatchers. If neither dispatchers nor recipients are left, the previous dispatchers keep the
 * task, or else administrators get it.
 */
function nextDispatchers(db: Database, day: OccurrenceRow): number[] {
  const presentUsersIn = (people: RecipientsJson) => usersIn(db, day.quorlID, people, lockOfList(day.list))
  const dispatchers = dispatchersFor(db, day)
  if (dispatchers.length || presentUsersIn(optionsOf(day).recipients).length) return dispatchers
  const last = presentUsersIn({ user: dispatchersOf(db, day) })
  return last.length ? last : adminsOf(db, day.quorlID)
}

/**
 * Declines the task for recipients who had started it and have left, if a colleague can do it instead. Returns true if
 * there were any.
 */
function declineForLeavers(db: Database, day: OccurrenceRow, recipients: RecipientRow[]): boolean {
  const active = recipients.filter(recipient => recipient.state !== 'inactive')
  const started = active.filter(recipient => !isUntouched(recipient))
  if (!started.length) return false
  const presentIDs = new Set(
    usersIn(db, day.quorlID, { user: active.map(recipient => recipient.userID) }, lockOfList(day.list)),
  )
  const work = taskProgress(day, recipients)
  const canDecline = (userID: number) =>
    findOffer(work, { userID, manage: false, dispatch: false }, 'cancel') !== undefined
  const leavers = presentIDs.size
    ? started.filter(recipient => !presentIDs.has(recipient.userID) && canDecline(recipient.userID))
    : []
  for (const { userID } of leavers) {
    const [now] = readOccurrences(db, [day.eventID]) as [OccurrenceRow]
    applyStatusAction(db, now, userID, { taskID: day.taskID, dayID: day.dayID, action: 'cancel', userID })
    keepFirstNotification(db, day, userID)
  }
  return leavers.length > 0
}
