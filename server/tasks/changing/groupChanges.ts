import type { Database } from '../../core/data/database.ts'
import { adminsOf } from '../../core/org/rights.ts'
import { unixNow } from '../../core/time/time.ts'
import { dispatchersOf, usersForTask } from '../people.ts'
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
import {
  daysAgo,
  dispatchersFor,
  isPastOccurrence,
  setDispatchers,
  updateParticipants,
} from './recipients/participants.ts'
import { takeNewSnapshot, takeSnapshot } from './recipients/snapshot.ts'
import { isUntouched } from './recipients/nextRecipients.ts'
import { notifyOfLeavers, resolveReassignment, keepFirstNotification } from './notifications/leavers.ts'
import { notifyOfChange } from './notifications/notify.ts'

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
      const [occurrence] = readOccurrences(db, [eventID]) as [OccurrenceRow]
      if (occurrence.state !== 'done') updateRecipients(db, occurrence)
      resolveReassignment(db, occurrence)
      if (performance.now() - start > maxBatchMs) break
    }
    if (!db.get('SELECT 1 FROM regroupedDays')) notifyOfLeavers(db)
  })
  return true
}

/** Whether the occurrence is past, and a later one of its series is due, too. */
const hasDueSuccessor = (db: Database, occurrence: OccurrenceRow) =>
  isPastOccurrence(db, occurrence) &&
  !!db.get(
    'SELECT 1 FROM taskDays WHERE taskID = ? AND deadline > ? AND deadline <= ?',
    occurrence.taskID,
    occurrence.deadline,
    unixNow(),
  )

/** Updates the recipients and dispatchers of an occurrence, and notifies those who have to act now. */
function updateRecipients(db: Database, occurrence: OccurrenceRow) {
  // Nobody will do an occurrence that a later one has overtaken. So users who left don't have to decline it, and nobody
  // is notified.
  const isOvertaken = hasDueSuccessor(db, occurrence)
  const recipients = recipientsOf(db, [occurrence.eventID])
  if (!isOvertaken && declineForLeavers(db, occurrence, recipients)) return

  const before = takeSnapshot(db, occurrence)
  if (occurrence.state === 'inDispatch') setDispatchers(db, occurrence, nextDispatchers(db, occurrence))
  const withNewDispatchers = readOccurrences(db, [occurrence.eventID])[0]!
  updateParticipants(db, withNewDispatchers, withNewDispatchers, isOvertaken)
  notifyOfChange(
    db,
    { before, after: takeNewSnapshot(db, occurrence) },
    {
      type: 'groupChange',
      previousRecipients: recipients.map(recipient => recipient.userID),
      isToday: daysAgo(db, occurrence) === 0,
      isOvertaken,
    },
    { userID: occurrence.createrID, text: occurrence.text },
  )
  // If the last dispatcher has left, users were notified of each occurrence.
  if (occurrence.state === 'inDispatch') keepFirstNotification(db, occurrence, occurrence.createrID)
}

/**
 * Returns the current dispatchers. If neither dispatchers nor recipients are left, the previous dispatchers keep the
 * task, or else administrators get it.
 */
function nextDispatchers(db: Database, occurrence: OccurrenceRow): number[] {
  const dispatchers = dispatchersFor(db, occurrence)
  if (dispatchers.length) return dispatchers
  // Without dispatchers, the task goes to its recipients directly.
  const recipients = usersForTask(db, occurrence, optionsOf(occurrence).recipients)
  if (recipients.length) return []
  const previousDispatchers = usersForTask(db, occurrence, { user: dispatchersOf(db, occurrence) })
  return previousDispatchers.length ? previousDispatchers : adminsOf(db, occurrence.quorlID)
}

/**
 * Declines the task for recipients who had started it and have left, if a colleague can do it instead. Returns true if
 * there were any.
 */
function declineForLeavers(db: Database, occurrence: OccurrenceRow, recipients: RecipientRow[]): boolean {
  const active = recipients.filter(recipient => recipient.state !== 'inactive')
  const started = active.filter(recipient => !isUntouched(recipient))
  if (!started.length) return false
  const activeIDs = active.map(recipient => recipient.userID)
  const presentIDs = new Set(usersForTask(db, occurrence, { user: activeIDs }))
  // No colleague is left.
  if (!presentIDs.size) return false

  const progress = taskProgress(occurrence, recipients)
  const canDecline = (userID: number) =>
    findOffer(progress, { userID, manage: false, dispatch: false }, 'cancel') !== undefined
  const leavers = started.filter(({ userID }) => !presentIDs.has(userID) && canDecline(userID))
  const { taskID, dayID, eventID } = occurrence
  for (const { userID } of leavers) {
    // The previous action may have changed the occurrence.
    const current = readOccurrences(db, [eventID])[0]!
    applyStatusAction(db, current, userID, { taskID, dayID, action: 'cancel', userID })
    keepFirstNotification(db, occurrence, userID)
  }
  return leavers.length > 0
}
