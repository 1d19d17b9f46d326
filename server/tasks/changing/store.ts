import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import { attachedChecklist } from '../../checklists/checklists.ts'
import { moveResponses } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { filesIn } from '../../entries/files/attachments.ts'
import { applyUploads } from '../../entries/files/applyUploads.ts'
import type { TaskList } from '../taskLists.ts'
import { taskRef, readOccurrenceHeads, readOccurrences, type OccurrenceRow } from '../rows.ts'
import { dayIDOf } from '../series/dayIDs.ts'
import { changeSeries, startSeries } from '../series/changeSeries.ts'
import { repeats } from '../series/series.ts'
import { deleteDeadlineReminders } from './notifications/alarms.ts'
import { addOccurrence, copyVersionColumns, scheduleAlarms } from './occurrences.ts'
import { updateParticipants } from './recipients/participants.ts'
import type { TaskInput } from './form/formInput.ts'
import { taskSeriesKind } from './series.ts'
import { writeVersion, type VersionExtra } from './versions.ts'

export interface Author {
  userID: number
  ticket?: string | null
}

/** Returns the `dayID` of the first occurrence: its date if it repeats or is shown in the calendar, otherwise 0. */
function firstDayID({ type, series, isTemplate }: TaskInput): number {
  if (isTemplate || !series.firstDay) return 0
  const isInCalendar = ['TASK', 'WALK', 'INSPECTION'].includes(type)
  return isInCalendar || series.type !== 'noRepeat' ? dayIDOf(series.firstDay) : 0
}

const nextTicket = (db: Database, quorlID: number, list: string) =>
  db.get<{ next: number }>(
    'SELECT coalesce(max(ticket), 0) + 1 AS next FROM tasks WHERE quorlID = ? AND list = ?',
    quorlID,
    list,
  )!.next

/** Stores a new task and returns its first occurrence. Call this inside a transaction. */
export function createTask(
  db: Database,
  quorlID: number,
  { list, hasTickets }: TaskList,
  input: TaskInput,
  author: Author,
  extra: Omit<VersionExtra, 'createrID' | 'createTime'>,
): OccurrenceRow {
  const versionID = writeVersion(db, input, { ...extra, createrID: author.userID, createTime: unixNow() })
  const taskID = db.insert('tasks', {
    quorlID,
    // Templates have a list of their own, so that they don't appear among the tasks.
    list: input.isTemplate ? 'template' : list,
    versionID,
    ticket: hasTickets && !input.isTemplate ? nextTicket(db, quorlID, list) : null,
    isTemplate: input.isTemplate ? 1 : 0,
    isDraft: input.isDraft ? 1 : 0,
    includeInAnalytics: input.includeInAnalytics ? 1 : 0,
  })
  const { deadline, series } = input
  const first = { taskID, versionID, dayID: firstDayID(input), planned: series.firstDay, deadline }
  const occurrence = addOccurrence(db, first, unixNow())
  attachUploads(db, occurrence, author)
  startSeries(db, taskSeriesKind, occurrence, input)
  return readOccurrences(db, [occurrence.eventID])[0]!
}

/** Attaches the files that were uploaded for the form, and the checklist among them. */
function attachUploads(db: Database, occurrence: OccurrenceRow, { userID, ticket }: Author) {
  if (!ticket) return
  applyUploads(db, { ticket, userID, isHidden: !!occurrence.isTemplate }, taskRef(occurrence))
  const checklistID = attachedChecklist(db, taskRef(occurrence))
  if (checklistID === occurrence.checklistID) return
  db.run('UPDATE taskVersions SET checklistID = ? WHERE ID = ?', checklistID, occurrence.versionID)
  moveResponses(db, taskRef(occurrence), checklistID)
}

/** Stores the input of a form in an existing task. Call this inside a transaction. */
export function storeChange(
  db: Database,
  occurrence: OccurrenceRow,
  input: TaskInput,
  author: Author,
  mode: EditMode,
  extra: VersionExtra,
): OccurrenceRow {
  const { eventID, taskID, checklistID } = occurrence
  const before = { ...occurrence, files: filesIn(db, taskRef(occurrence)) }
  // The other occurrences of a series keep their version, so this one gets a new one.
  const reusableVersionID = repeats(occurrence) ? undefined : occurrence.versionID
  const versionID = writeVersion(db, input, { ...extra, checklistID }, reusableVersionID)
  db.update('taskDays', eventID, { versionID, deadline: input.deadline }, 'eventID')
  copyVersionColumns(db, [eventID])
  if (input.deadline !== occurrence.deadline) deleteDeadlineReminders(db, occurrence)

  // Each step changes the occurrence, so load it again for the next one.
  const reload = () => readOccurrenceHeads(db, [eventID])[0]!
  attachUploads(db, reload(), author)
  updateParticipants(db, reload(), occurrence)
  scheduleAlarms(db, reload(), input.keepsEscalation ? undefined : unixNow())
  const after = readOccurrences(db, [eventID])[0]!
  changeSeries(db, taskSeriesKind, { before, after, input }, mode)

  const { isDraft, includeInAnalytics } = input
  db.run(
    'UPDATE tasks SET isDraft = ?, includeInAnalytics = coalesce(?, includeInAnalytics) WHERE ID = ?',
    isDraft ? 1 : 0,
    includeInAnalytics === undefined ? null : Number(includeInAnalytics),
    taskID,
  )
  return readOccurrences(db, [eventID])[0]!
}
