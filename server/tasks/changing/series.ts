import { nextDay, type Series } from '../../../api/repeats.ts'
import { moveResponses } from '../../checklists/responses.ts'
import type { Database } from '../../core/database.ts'
import { localTime, momentOf, type Day } from '../../core/localTime.ts'
import { day as secondsOfDay, unixNow } from '../../core/time.ts'
import { copyFiles } from '../../entries/files/attachments.ts'
import { forgetEntry } from '../../entries/readers.ts'
import { addDay, refreshDays, setPeople } from './days.ts'
import { dayIDOf, furtherID, plannedDay } from '../reading/plannedDay.ts'
import { placeOfDay, readDays, type DayRow } from '../reading/rows.ts'
import type { Rule } from './saving.ts'
import type { Reach } from './store.ts'

/** So many days ahead those of a series are stored; each new day brings the next. */
const ahead = 35
/** Days that are longer over than this are not made up for, whenever the series is said to have begun. */
const behind = 35

interface Stored {
  versionID: number
  timezone: string
  /** When on its days, in seconds since midnight. */
  seconds: number
  /** Nothing for what doesn't repeat. */
  series: Series | null
  /** The first one that is not stored yet. */
  nextDay: Day | null
}

const seriesOf = ({ repeatType: type, rate, dayOfWeek, firstDay, lastDay, dayInMonth }: Rule): Series | null =>
  type === 'noRepeat' || firstDay === null ? null : { type, rate, dayOfWeek, firstDay, lastDay, dayInMonth }

function readSeries(db: Database, taskID: number): Stored | undefined {
  const row = db.get<Omit<Stored, 'series'> & Omit<Rule, 'dayOfWeek'> & { dayOfWeek: string }>(
    `SELECT versionID, timezone, repeatType, rate, dayOfWeek, firstDay, lastDay, dayInMonth, seconds, nextDay
     FROM tasks JOIN quorls ON quorls.ID = quorlID WHERE tasks.ID = ?`,
    taskID,
  )
  return row && { ...row, series: seriesOf({ ...row, dayOfWeek: JSON.parse(row.dayOfWeek) }) }
}

/** A template keeps its rule for what is made of it, and has no days itself. */
export function writeRule(db: Database, taskID: number, versionID: number, rule: Rule) {
  const series = seriesOf(rule)
  db.run(
    `UPDATE tasks SET versionID = ?, repeatType = ?, rate = ?, dayOfWeek = ?, firstDay = ?, lastDay = ?, dayInMonth = ?,
       seconds = ?, nextDay = iif(isTemplate, NULL, ?) WHERE ID = ?`,
    versionID,
    rule.repeatType,
    rule.rate,
    JSON.stringify(rule.dayOfWeek),
    rule.firstDay,
    rule.lastDay,
    rule.dayInMonth,
    rule.seconds,
    series && nextDay(series, series.firstDay + 1),
    taskID,
  )
}

/** Where the files are kept that each new day gets. */
const seriesPlace = (taskID: number) => ({ kind: 'task', ID: taskID, dayID: 0 })

/** From now on new days have the files of this one. */
export function startSeries(db: Database, day: DayRow, former?: Stored) {
  db.run("DELETE FROM attachmentPools WHERE kind = 'task' AND entryID = ? AND part = 'series'", day.taskID)
  copyFiles(db, placeOfDay(day), '', seriesPlace(day.taskID), 'series')
  growSeries(db, day.taskID, former)
}

/** The last day that a series should have by now. */
const horizon = () => today() + ahead
const today = (): Day => Math.floor(unixNow() / secondsOfDay)

/** Those of an entry's days that are due on a date, wherever they were planned. */
const dueOn = (db: Database, taskID: number, date: Day, timezone: string) =>
  db.all<Place & { title: string; deadline: number }>(
    `SELECT eventID, taskID, dayID, deadline, title FROM taskDays JOIN taskVersions ON taskVersions.ID = versionID
     WHERE taskID = ? AND deadline >= ? AND deadline < ?`,
    taskID,
    momentOf({ day: date, seconds: 0 }, timezone),
    momentOf({ day: date + 1, seconds: 0 }, timezone),
  )

/** Stores the days that a series should have by now. What its `former` rule had given and is gone was deleted. */
function growSeries(db: Database, taskID: number, former?: Stored) {
  const stored = readSeries(db, taskID)
  if (!stored?.series || stored.nextDay === null) return
  const { series, versionID, timezone, seconds } = stored
  const until = horizon()
  const dueDay = (deadline: number) => localTime(deadline, timezone).day
  const dayWith = (dayID: number) =>
    db.get<{ deadline: number }>('SELECT deadline FROM taskDays WHERE taskID = ? AND dayID = ?', taskID, dayID)
  const wasGiven = (date: Day) =>
    !!former?.series && (former.nextDay ?? Infinity) > date && nextDay(former.series, date) === date

  /** The id for a new day, or nothing where the date has its day. */
  function freeID(date: Day): number | undefined {
    if (dueOn(db, taskID, date, timezone).length) return undefined
    const dayID = dayIDOf(date)
    const planned = dayWith(dayID)
    if (!planned) return wasGiven(date) ? undefined : dayID
    // A day that was moved stands for this date still, unless the series now begins with it.
    if (dueDay(planned.deadline) !== series.firstDay) return undefined
    let count = 1
    while (dayWith(furtherID(dayID, count))) count++
    return furtherID(dayID, count)
  }

  let next = nextDay(series, Math.max(stored.nextDay, today() - behind))
  while (next !== null && next <= until) {
    const dayID = freeID(next)
    if (dayID) {
      addDay(db, { taskID, dayID, versionID, deadline: momentOf({ day: next, seconds }, timezone) })
      copyFiles(db, seriesPlace(taskID), 'series', { kind: 'task', ID: taskID, dayID }, '')
    }
    next = nextDay(series, next + 1)
  }
  db.run('UPDATE tasks SET nextDay = ? WHERE ID = ?', next, taskID)
}

/** Lets all series have their days. Costs next to nothing when none is due. */
export function growAllSeries(db: Database) {
  const due = db.all<{ ID: number }>('SELECT ID FROM tasks WHERE nextDay <= ?', horizon())
  for (const { ID } of due) db.transaction(() => growSeries(db, ID))
}

type Place = Pick<DayRow, 'eventID' | 'taskID' | 'dayID'>

/** Those that are still open. A day that has lost its deadline stands where it was planned. */
export const laterDays = (db: Database, { taskID, eventID, dayID, deadline }: Pick<DayRow, 'deadline'> & Place) =>
  db.all<Place & { deadline: number }>(
    `SELECT eventID, taskID, dayID, deadline FROM taskDays
     WHERE taskID = ?1 AND eventID != ?2 AND isDone = 0 AND iif(?3, deadline > ?3, deadline AND dayID > ?4)`,
    taskID,
    eventID,
    deadline,
    dayID,
  )

export function removeDay(db: Database, { eventID, taskID, dayID }: Place) {
  db.run('DELETE FROM taskDays WHERE eventID = ?', eventID)
  forgetEntry(db, { kind: 'task', ID: taskID }, dayID)
}

/** Somebody has worked on it, answered, written or marked it for herself. */
const wasTouched = (db: Database, { eventID, taskID, dayID }: Place): boolean =>
  !!db.get(
    `SELECT 1 FROM taskHistory WHERE eventID = ?1
     UNION ALL SELECT 1 FROM questResponses WHERE kind = 'task' AND entryID = ?2 AND dayID = ?3
     UNION ALL SELECT 1 FROM commentThreads WHERE kind = 'task' AND entryID = ?2 AND dayID = ?3
     UNION ALL SELECT 1 FROM memorized WHERE kind = 'task' AND entryID = ?2 AND dayID = ?3`,
    eventID,
    taskID,
    dayID,
  )

/** What stands where a day is to be moved. When all that follow change with it, those that nobody has begun give way. */
export function dayInTheWay(
  db: Database,
  day: DayRow,
  date: Day,
  reach: Reach,
): { title: string; deadline: number } | undefined {
  const { series, seconds, timezone, nextDay: next } = readSeries(db, day.taskID)!
  if (localTime(day.deadline, timezone).day === date) return undefined
  const later = reach === 'future' ? laterDays(db, day).filter(one => !wasTouched(db, one)) : []
  const leaving = new Set([day, ...later].map(one => one.eventID))
  const other = dueOn(db, day.taskID, date, timezone).find(one => !leaving.has(one.eventID))
  if (other || reach === 'future') return other
  const isToCome = series && next !== null && date >= next && nextDay(series, date) === date
  return isToCome ? { title: day.title, deadline: momentOf({ day: date, seconds }, timezone) } : undefined
}

/** With this day the series ends; those before it stay together. */
export function endSeries(db: Database, taskID: number, lastDay: Day) {
  db.run('UPDATE tasks SET nextDay = NULL, lastDay = ? WHERE ID = ?', lastDay, taskID)
}

/**
 * From this day on the series says what this day says, and follows a new rule. `before` is the day as it was. Nothing
 * that was begun is lost.
 */
export function changeSeries(db: Database, day: DayRow, before: DayRow, rule: Rule) {
  const series = seriesOf(rule)
  const former = readSeries(db, day.taskID)!
  const { timezone } = former
  const dateOfDay = (one: Pick<DayRow, 'dayID' | 'deadline'>) =>
    plannedDay(one) ?? localTime(one.deadline, timezone).day
  for (const later of laterDays(db, before)) {
    const date = dateOfDay(later)
    const fits = !!series && date > series.firstDay && nextDay(series, date) === date
    if (!fits && !wasTouched(db, later)) {
      removeDay(db, later)
      continue
    }
    if (fits) {
      const deadline = momentOf({ day: date, seconds: rule.seconds }, timezone)
      db.run('UPDATE taskDays SET deadline = ? WHERE eventID = ?', deadline, later.eventID)
    }
    follow(db, later, day)
  }
  const hasOthers = db.get('SELECT 1 FROM taskDays WHERE taskID = ? AND eventID != ?', day.taskID, day.eventID)
  if (!series && hasOthers) return endSeries(db, day.taskID, dateOfDay(before))
  writeRule(db, day.taskID, day.versionID, rule)
  startSeries(db, day, former)
}

/** A later day takes over what this one says. */
function follow(db: Database, later: Place, day: DayRow) {
  db.run('UPDATE taskDays SET versionID = ? WHERE eventID = ?', day.versionID, later.eventID)
  refreshDays(db, day.versionID)
  // What came from the series goes; what was added to this day stays.
  db.run(
    `DELETE FROM attachments
     WHERE poolID = (SELECT ID FROM attachmentPools WHERE kind = 'task' AND entryID = ?1 AND dayID = ?2 AND part = '')
       AND EXISTS (
         SELECT 1 FROM attachmentPools JOIN attachments AS old ON old.poolID = attachmentPools.ID
         WHERE kind = 'task' AND entryID = ?1 AND part = 'series' AND old.title = attachments.title
           AND old.file IS attachments.file AND old.link IS attachments.link AND old.item IS attachments.item)`,
    later.taskID,
    later.dayID,
  )
  copyFiles(db, placeOfDay(day), '', placeOfDay(later), '')
  moveResponses(db, placeOfDay(later), day.checklistID)
  setPeople(db, readDays(db, [later.eventID])[0]!)
}
