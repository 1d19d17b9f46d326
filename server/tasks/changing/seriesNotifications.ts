import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { moveNotificationsToOccurrence } from '../../entries/notifications/notify.ts'
import { notifyRemoved } from '../../entries/notifications/tombstones.ts'
import { beginning } from '../../entries/richText.ts'
import { readOccurrences, taskRef, type OccurrenceRow } from '../rows.ts'
import { findNextOccurrence, hasLaterOccurrences } from '../series/series.ts'
import { usersToAct } from './notifications/taskNotifications.ts'
import { isPastOccurrence } from './recipients/participants.ts'
import { takeSnapshot } from './recipients/snapshot.ts'
import { taskSeriesKind } from './series.ts'

/** Returns the next occurrence that changes with this one. */
export function nextOccurrence(db: Database, occurrence: OccurrenceRow): OccurrenceRow | undefined {
  const eventID = findNextOccurrence(db, taskSeriesKind, occurrence)
  return eventID ? readOccurrences(db, [eventID])[0] : undefined
}

/**
 * Call this before an occurrence is separated from its series: moves unread notifications about the series to the next
 * occurrence. `usersStaying` returns the users for whom this occurrence still comes first.
 */
export function moveToNextOccurrence(
  db: Database,
  occurrence: OccurrenceRow,
  usersStaying: (next: OccurrenceRow) => number[] = () => [],
) {
  const next = nextOccurrence(db, occurrence)
  if (!next) return
  const staying = new Set(usersStaying(next))
  const people = usersToAct(takeSnapshot(db, next)).filter(person => !staying.has(person))
  moveNotificationsToOccurrence(db, taskRef(occurrence), { dayID: next.dayID, text: beginning(next.text), people })
}

/**
 * Notifies users of cancelled tasks: those who had to do them, and the creators, if they know of the task. Call this
 * before deleting it. If several occurrences are deleted, each user is notified once, for the first of theirs.
 * `notified` contains those who were notified before.
 */
export function notifyOfDeletion(
  db: Database,
  occurrences: OccurrenceRow[],
  deletedBy: number,
  { notified = new Set<number>(), mode = 'onlyMe' }: { notified?: Set<number>; mode?: EditMode } = {},
) {
  for (const occurrence of occurrences) {
    if (occurrence.state === 'done' || occurrence.isTemplate) continue
    const people = concernedUsers(db, occurrence).filter(person => !notified.has(person))
    const includesLater = mode === 'future' && hasLaterOccurrences(occurrence)
    const action = includesLater ? 'callOffAll' : 'callOff'
    notifyRemoved(db, taskRef(occurrence), action, deletedBy, people)
    for (const person of people) notified.add(person)
    // If the task repeats, its unread notifications now refer to the next occurrence.
    if (mode === 'onlyMe') moveToNextOccurrence(db, occurrence)
  }
}

/** Returns the users who still have to do something for a task, and its creator. */
function concernedUsers(db: Database, occurrence: OccurrenceRow): number[] {
  // Nobody has to do an occurrence that was due before today.
  if (isPastOccurrence(db, occurrence)) return [occurrence.createrID]
  const { duties } = takeSnapshot(db, occurrence)
  return [...duties.keys(), occurrence.createrID]
}
