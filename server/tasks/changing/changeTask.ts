import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { filesIn } from '../../entries/files/attachments.ts'
import { fieldValues } from '../customFieldValues.ts'
import { dispatchersOf, usersForTask } from '../people.ts'
import { taskRef, readOccurrences, type OccurrenceRow } from '../rows.ts'
import { hasLaterOccurrences, repeats } from '../series/series.ts'
import type { TaskInput } from './form/formInput.ts'
import { takeSnapshot, type TaskChange } from './recipients/snapshot.ts'
import { moveToNextOccurrence, nextOccurrence } from './seriesNotifications.ts'
import { storeChange, type Author } from './store.ts'
import type { VersionExtra } from './versions.ts'

/**
 * Moves unread notifications about the whole series to its next occurrence, for users who lose this one, or for whom the
 * next one comes first now. Call this before `storeChange()`, which marks the notifications of removed users as read.
 */
const leaveSeries = (db: Database, occurrence: OccurrenceRow, { options, deadline }: TaskInput) =>
  moveToNextOccurrence(db, occurrence, next => {
    const comesAfterNext = next.deadline < deadline
    if (comesAfterNext) return []
    if (occurrence.state === 'inDispatch') return dispatchersOf(db, occurrence)
    return usersForTask(db, occurrence, options.recipients)
  })

/** Serializes everything that a form can change, to detect whether a task has changed. */
const serializeContent = (db: Database, occurrence: OccurrenceRow) =>
  JSON.stringify([
    { ...occurrence, versionID: 0, stateTime: 0, customFieldPoolID: 0 },
    fieldValues(db, occurrence.customFieldPoolID ?? 0),
    filesIn(db, taskRef(occurrence)),
  ])

/**
 * Changes one occurrence of a task, or with the mode "future" all later ones, too. Returns the edited occurrence, and the
 * changes of which users are notified. Call this inside a transaction.
 */
export function changeTask(
  db: Database,
  occurrence: OccurrenceRow,
  input: TaskInput,
  author: Author,
  mode: EditMode,
  extra: VersionExtra,
): { occurrence: OccurrenceRow; changes: TaskChange[] } {
  const includesLater = mode === 'future'
  if (!includesLater) leaveSeries(db, occurrence, input)
  // The occurrence that notifications refer to. If the edited one is done, that is the next one that changes with it.
  let subject = occurrence
  if (includesLater && occurrence.state === 'done') subject = nextOccurrence(db, occurrence) ?? occurrence
  const before = takeSnapshot(db, subject, includesLater)
  const previousContent = serializeContent(db, occurrence)
  const previousSubjectContent = serializeContent(db, subject)

  const changed = storeChange(db, occurrence, input, author, mode, extra)
  if (serializeContent(db, changed) !== previousContent) recordTaskEdit(db, occurrence, changed, author, mode)

  const changes: TaskChange[] = []
  // The next occurrence is deleted if the series has ended.
  const [subjectNow = changed] = readOccurrences(db, [subject.eventID])
  if (serializeContent(db, subjectNow) !== previousSubjectContent) {
    changes.push({ before, after: takeSnapshot(db, subjectNow, before.includesLater) })
  }
  // If the series had ended, users were notified that it was cancelled, so notify them that it continues.
  const continuesAgain =
    includesLater && repeats(occurrence) && !hasLaterOccurrences(occurrence) && hasLaterOccurrences(changed)
  const next = continuesAgain ? nextOccurrence(db, changed) : undefined
  if (next) changes.push({ after: takeSnapshot(db, next, true) })
  return { occurrence: changed, changes }
}

/** Records who has edited a task, and the dates of the series that were changed. Without a last date, all later ones. */
function recordTaskEdit(
  db: Database,
  previous: OccurrenceRow,
  changed: OccurrenceRow,
  { userID }: Author,
  mode: EditMode,
) {
  const firstDay = repeats(previous) ? changed.planned : null
  const lastDay = mode === 'onlyMe' ? firstDay : null
  db.insert('taskEdits', { taskID: previous.taskID, userID, createTime: unixNow(), firstDay, lastDay })
}
