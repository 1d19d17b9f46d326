import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import { hungChecklist } from '../../checklists/checklists.ts'
import { moveResponses } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { filesIn } from '../../entries/files/attachments.ts'
import { takeUploads } from '../../entries/files/takeUploads.ts'
import type { TaskList } from '../kinds.ts'
import { placeOfDay, readDayHeads, readDays, type DayRow } from '../rows.ts'
import { dayIDOf } from '../series/dayIDs.ts'
import { repeats } from '../series/series.ts'
import { deadlineIsOver } from './alarms.ts'
import { addDay, refreshDays, setAlarms, setPeople } from './days.ts'
import type { Wish } from './saving.ts'
import { taskSeries } from './series.ts'
import { writeVersion, type VersionExtra } from './versions.ts'

interface Author {
  userID: number
  ticket?: string | null
}

/** To-dos, repairs and the like stand alone; what has a date in the calendar is named by it. */
const firstDayID = ({ type, series, isTemplate }: Wish) =>
  !isTemplate && series.firstDay && (series.type !== 'noRepeat' || ['TASK', 'WALK', 'INSPECTION'].includes(type))
    ? dayIDOf(series.firstDay)
    : 0

const nextTicket = (db: Database, quorlID: number, list: string) =>
  db.get<{ next: number }>(
    'SELECT coalesce(max(ticket), 0) + 1 AS next FROM tasks WHERE quorlID = ? AND list = ?',
    quorlID,
    list,
  )!.next

/** Keeps a new entry, and gives its first day. To be called in a transaction. */
export function createTask(
  db: Database,
  quorlID: number,
  { list, hasTickets }: TaskList,
  wish: Wish,
  author: Author,
  extra: Omit<VersionExtra, 'createrID' | 'createTime'>,
): DayRow {
  const versionID = writeVersion(db, wish, { ...extra, createrID: author.userID, createTime: unixNow() })
  const taskID = db.insert('tasks', {
    quorlID,
    // Templates stand in no list.
    list: wish.isTemplate ? 'template' : list,
    versionID,
    ticket: hasTickets && !wish.isTemplate ? nextTicket(db, quorlID, list) : null,
    isTemplate: wish.isTemplate ? 1 : 0,
    isDraft: wish.isDraft ? 1 : 0,
    includeInAnalytics: wish.includeInAnalytics ? 1 : 0,
  })
  const { deadline, series } = wish
  const first = { taskID, versionID, dayID: firstDayID(wish), planned: series.firstDay, deadline }
  const day = addDay(db, first, unixNow())
  takeFiles(db, day, author)
  taskSeries.start(db, day, wish)
  return readDays(db, [day.eventID])[0]!
}

/** The form's files become the day's, and with them its checklist. */
function takeFiles(db: Database, day: DayRow, { userID, ticket }: Author) {
  if (!ticket) return
  takeUploads(db, { ticket, userID, isHidden: !!day.isTemplate }, placeOfDay(day))
  const checklistID = hungChecklist(db, placeOfDay(day))
  if (checklistID === day.checklistID) return
  db.run('UPDATE taskVersions SET checklistID = ? WHERE ID = ?', checklistID, day.versionID)
  moveResponses(db, placeOfDay(day), checklistID)
}

/** Changes an entry as a form says. To be called in a transaction. */
export function changeTask(
  db: Database,
  day: DayRow,
  wish: Wish,
  author: Author,
  mode: EditMode,
  extra: VersionExtra,
): DayRow {
  const { eventID, taskID, checklistID } = day
  const before = { ...day, files: filesIn(db, placeOfDay(day)) }
  // The other days of a series keep what they say.
  const versionID = writeVersion(db, wish, { ...extra, checklistID }, repeats(day) ? undefined : day.versionID)
  db.update('taskDays', eventID, { versionID, deadline: wish.deadline }, 'eventID')
  refreshDays(db, [eventID])
  if (wish.deadline !== day.deadline) deadlineIsOver(db, day)
  const changed = () => readDayHeads(db, [eventID])[0]!
  takeFiles(db, changed(), author)
  setPeople(db, changed(), day)
  setAlarms(db, changed(), wish.keepsEscalation ? undefined : unixNow())
  taskSeries.change(db, readDays(db, [eventID])[0]!, before, wish, mode)
  db.run(
    'UPDATE tasks SET isDraft = ?, includeInAnalytics = coalesce(?, includeInAnalytics) WHERE ID = ?',
    wish.isDraft ? 1 : 0,
    wish.includeInAnalytics === undefined ? null : Number(wish.includeInAnalytics),
    taskID,
  )
  return readDays(db, [eventID])[0]!
}
