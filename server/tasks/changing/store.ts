import { hungChecklist } from '../../checklists/checklists.ts'
import { moveResponses } from '../../checklists/responses.ts'
import type { Database } from '../../core/database.ts'
import { unixNow } from '../../core/time.ts'
import { takeUploads } from '../../entries/files/attachments.ts'
import { forgetEntry } from '../../entries/readers.ts'
import { addDay, setPeople } from './days.ts'
import type { TaskList } from '../kinds.ts'
import { dayIDOf, plannedDay } from '../reading/plannedDay.ts'
import { findDay, placeOfDay, readDays, type DayRow } from '../reading/rows.ts'
import type { Wish } from './saving.ts'
import { changeSeries, endSeries, laterDays, removeDay, startSeries, writeRule } from './series.ts'
import { addVersion, changeVersion, type VersionExtra } from './versions.ts'

interface Author {
  userID: number
  ticket?: string | null
}

/** This day alone, or it and all that follow. */
export type Reach = 'onlyMe' | 'future'

/** To-dos, repairs and the like stand alone; what has a date in the calendar is named by it. */
const firstDayID = ({ type, rule, isTemplate }: Wish) =>
  !isTemplate &&
  rule.firstDay !== null &&
  (rule.repeatType !== 'noRepeat' || ['TASK', 'WALK', 'INSPECTION'].includes(type))
    ? dayIDOf(rule.firstDay)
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
  const versionID = addVersion(db, wish, { ...extra, createrID: author.userID, createTime: unixNow() })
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
  const day = addDay(db, { taskID, versionID, dayID: firstDayID(wish), deadline: wish.deadline })
  takeFiles(db, day, author)
  writeRule(db, taskID, versionID, wish.rule)
  if (wish.rule.repeatType !== 'noRepeat' && !wish.isTemplate) startSeries(db, day)
  return readDays(db, [day.eventID])[0]!
}

/** The form's files become the day's, and with them its checklist. */
function takeFiles(db: Database, day: DayRow, { userID, ticket }: Author) {
  if (!ticket) return
  takeUploads(db, { ticket, userID }, placeOfDay(day))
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
  reach: Reach,
  extra: VersionExtra,
): DayRow {
  const isSeries = day.repeatType !== 'noRepeat' && !day.isTemplate
  // The other days of a series keep what they say.
  const versionID = isSeries ? addVersion(db, wish, extra) : day.versionID
  if (isSeries) {
    db.run('UPDATE taskVersions SET checklistID = ? WHERE ID = ?', day.checklistID, versionID)
  }
  db.run('UPDATE taskDays SET versionID = ?, deadline = ? WHERE eventID = ?', versionID, wish.deadline, day.eventID)
  changeVersion(db, versionID, wish, extra)

  const changed = () => readDays(db, [day.eventID])[0]!
  takeFiles(db, changed(), author)
  setPeople(db, changed())
  if (!isSeries) writeRule(db, day.taskID, versionID, wish.rule)
  if (!isSeries && wish.rule.repeatType !== 'noRepeat' && !day.isTemplate) startSeries(db, changed())
  if (isSeries && reach === 'future') changeSeries(db, changed(), day, wish.rule)

  db.run(
    'UPDATE tasks SET isDraft = ?, includeInAnalytics = max(includeInAnalytics, ?) WHERE ID = ?',
    wish.isDraft ? 1 : 0,
    wish.includeInAnalytics ? 1 : 0,
    day.taskID,
  )
  db.run('INSERT INTO taskEdits (taskID, userID, createTime) VALUES (?, ?, ?)', day.taskID, author.userID, unixNow())
  return changed()
}

/** Deletes one day, or it and all that follow; with the last day goes the entry. To be called in a transaction. */
export function deleteTask(db: Database, day: DayRow, reach: Reach) {
  if (reach === 'future') {
    for (const later of laterDays(db, day)) removeDay(db, later)
    // So that it doesn't go on when an earlier day is changed with all that follow.
    endSeries(db, day.taskID, (plannedDay(day) ?? day.firstDay ?? 0) - 1)
  }
  removeDay(db, day)
  dropEmpty(db, day.taskID)
}

/** Deletes chosen days of a series. To be called in a transaction. */
export function deleteDays(db: Database, taskID: number, dayIDs: number[]) {
  for (const dayID of dayIDs) {
    const day = findDay(db, taskID, dayID)
    if (day?.dayID === dayID) removeDay(db, day)
  }
  dropEmpty(db, taskID)
}

function dropEmpty(db: Database, taskID: number) {
  if (db.get('SELECT 1 FROM taskDays WHERE taskID = ?', taskID)) return
  if (db.get('SELECT 1 FROM tasks WHERE ID = ? AND nextDay IS NOT NULL', taskID)) return
  db.run('DELETE FROM tasks WHERE ID = ?', taskID)
  forgetEntry(db, { kind: 'task', ID: taskID })
}
