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
const isOvertaken = (db: Database, occurrence: OccurrenceRow) =>
  isPastOccurrence(db, occurrence) &&
  !!db.get(
    'SELECT 1 FROM taskDays WHERE taskID = ? AND deadline > ? AND deadline <= ?',
    occurrence.taskID,
    occurrence.deadline,
    unixNow(),
  )

function updateRecipients(db: Database, occurrence: OccurrenceRow) {
  // Nobody will do an occurrence that a later one has overtaken. So users who left don't have to decline it, and nobody
  // is notified.
  const isPast = isOvertaken(db, occurrence)
  const recipients = recipientsOf(db, [occurrence.eventID])
  if (!isPast && declineForLeavers(db, occurrence, recipients)) return
  const before = takeSnapshot(db, occurrence)
  if (occurrence.state === 'inDispatch') setDispatchers(db, occurrence, nextDispatchers(db, occurrence))
  const now = readOccurrences(db, [occurrence.eventID])[0]!
  updateParticipants(db, now, now, isPast)
  notifyOfChange(
    db,
    { before, after: takeNewSnapshot(db, occurrence) },
    {
      type: 'groupChange',
      previousRecipients: recipients.map(recipient => recipient.userID),
      isToday: daysAgo(db, occurrence) === 0,
      isOvertaken: isPast,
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
  const presentUsersIn = (people: RecipientsJson) =>
    usersIn(db, occurrence.quorlID, people, lockOfList(occurrence.list))
  const dispatchers = dispatchersFor(db, occurrence)
  if (dispatchers.length || presentUsersIn(optionsOf(occurrence).recipients).length) return dispatchers
  const last = presentUsersIn({ user: dispatchersOf(db, occurrence) })
  return last.length ? last : adminsOf(db, occurrence.quorlID)
}

/**
 * Declines the task for recipients who had started it and have left, if a colleague can do it instead. Returns true if
 * there were any.
 */
function declineForLeavers(db: Database, occurrence: OccurrenceRow, recipients: RecipientRow[]): boolean {
  const active = recipients.filter(recipient => recipient.state !== 'inactive')
  const started = active.filter(recipient => !isUntouched(recipient))
  if (!started.length) return false
  const presentIDs = new Set(
    usersIn(db, occurrence.quorlID, { user: active.map(recipient => recipient.userID) }, lockOfList(occurrence.list)),
  )
  const progress = taskProgress(occurrence, recipients)
  const canDecline = (userID: number) =>
    findOffer(progress, { userID, manage: false, dispatch: false }, 'cancel') !== undefined
  const leavers = presentIDs.size
    ? started.filter(recipient => !presentIDs.has(recipient.userID) && canDecline(recipient.userID))
    : []
  for (const { userID } of leavers) {
    const [now] = readOccurrences(db, [occurrence.eventID]) as [OccurrenceRow]
    applyStatusAction(db, now, userID, { taskID: occurrence.taskID, dayID: occurrence.dayID, action: 'cancel', userID })
    keepFirstNotification(db, occurrence, userID)
  }
  return leavers.length > 0
}
