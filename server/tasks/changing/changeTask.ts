import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { filesIn } from '../../entries/files/attachments.ts'
import { fieldValues } from '../customFieldValues.ts'
import { dispatchersOf, usersIn } from '../people.ts'
import { taskRef, readOccurrences, type OccurrenceRow } from '../rows.ts'
import { hasLaterOccurrences, repeats } from '../series/series.ts'
import { lockOfList } from '../taskLists.ts'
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
    if (next.deadline < deadline) return []
    return occurrence.state === 'inDispatch'
      ? dispatchersOf(db, occurrence)
      : usersIn(db, occurrence.quorlID, options.recipients, lockOfList(occurrence.list))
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
  if (mode === 'onlyMe') leaveSeries(db, occurrence, input)
  // If the edited occurrence is done, users are notified of the next one that changes with it.
  const isOver = mode === 'future' && occurrence.state === 'done'
  const main = (isOver && nextOccurrence(db, occurrence)) || occurrence
  const before = takeSnapshot(db, main, mode === 'future')
  const [content, mainContent] = [serializeContent(db, occurrence), serializeContent(db, main)]

  const changed = storeChange(db, occurrence, input, author, mode, extra)
  if (serializeContent(db, changed) !== content) {
    const firstDay = repeats(occurrence) ? changed.planned : null
    const lastDay = mode === 'onlyMe' ? firstDay : null
    const { userID } = author
    db.insert('taskEdits', { taskID: occurrence.taskID, userID, createTime: unixNow(), firstDay, lastDay })
  }

  const changes: TaskChange[] = []
  // The next occurrence is deleted if the series has ended.
  const [mainNow = changed] = readOccurrences(db, [main.eventID])
  if (serializeContent(db, mainNow) !== mainContent) {
    changes.push({ before, after: takeSnapshot(db, mainNow, before.includesLater) })
  }
  // If the series had ended, users were notified that it was cancelled, so notify them that it continues.
  const isBack =
    mode === 'future' && repeats(occurrence) && !hasLaterOccurrences(occurrence) && hasLaterOccurrences(changed)
  const next = isBack && nextOccurrence(db, changed)
  if (next) changes.push({ after: takeSnapshot(db, next, true) })
  return { occurrence: changed, changes }
}
