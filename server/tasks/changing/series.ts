import { moveResponses } from '../../checklists/responses.ts'
import type { Database } from '../../core/database.ts'
import { dateOf, dayOf, momentOf, type Day } from '../../core/localTime.ts'
import { day as secondsOfDay, unixNow } from '../../core/time.ts'
import { copyFiles } from '../../entries/files/attachments.ts'
import { forgetEntry } from '../../entries/readers.ts'
import { addDay, refreshDays, setPeople } from './days.ts'
import { nextDay, type Series } from './repeats.ts'
import { placeOfDay, readDays, type DayRow } from '../reading/rows.ts'
import type { Rule } from './saving.ts'

/** So many days ahead those of a series are stored; each new day brings the next. */
const ahead = 35
/** Days that are longer over than this are not made up for, whenever the series is said to have begun. */
const behind = 35

interface SeriesRow extends Omit<Series, 'type' | 'dayOfWeek'> {
  versionID: number
  timezone: string
  repeatType: Series['type']
  dayOfWeek: string
  seconds: number
  nextDay: Day | null
}

/** The id of a planned day is its date: 20261224. */
export function dayIDOf(one: Day): number {
  const { year, month, dayOfMonth } = dateOf(one)
  return year * 10_000 + month * 100 + dayOfMonth
}

export const dayOfID = (dayID: number): Day =>
  dayOf({ year: Math.floor(dayID / 10_000), month: Math.floor(dayID / 100) % 100, dayOfMonth: dayID % 100 })

const seriesOf = ({ repeatType: type, rate, dayOfWeek, firstDay, lastDay }: Rule): Series | null =>
  type === 'noRepeat' || firstDay === null ? null : { type, rate, dayOfWeek, firstDay, lastDay }

/** A template keeps its rule for what is made of it, and has no days itself. */
export function writeRule(db: Database, taskID: number, versionID: number, rule: Rule) {
  const series = seriesOf(rule)
  db.run(
    `UPDATE tasks SET versionID = ?, repeatType = ?, rate = ?, dayOfWeek = ?, firstDay = ?, lastDay = ?, seconds = ?,
       nextDay = iif(isTemplate, NULL, ?) WHERE ID = ?`,
    versionID,
    rule.repeatType,
    rule.rate,
    JSON.stringify(rule.dayOfWeek),
    rule.firstDay,
    rule.lastDay,
    rule.seconds,
    series && nextDay(series, series.firstDay + 1),
    taskID,
  )
}

/** Where the files are kept that each new day gets. */
const seriesPlace = (taskID: number) => ({ kind: 'task', ID: taskID, dayID: 0 })

/** From now on new days have the files of this one. */
export function startSeries(db: Database, day: DayRow) {
  db.run("DELETE FROM attachmentPools WHERE kind = 'task' AND entryID = ? AND part = 'series'", day.taskID)
  copyFiles(db, placeOfDay(day), '', seriesPlace(day.taskID), 'series')
  growSeries(db, day.taskID)
}

/** The last day that a series should have by now. */
const horizon = () => today() + ahead
const today = (): Day => Math.floor(unixNow() / secondsOfDay)

/** Stores the days that a series should have by now. */
function growSeries(db: Database, taskID: number) {
  const row = db.get<SeriesRow>(
    `SELECT versionID, timezone, repeatType, rate, dayOfWeek, firstDay, lastDay, seconds, nextDay
     FROM tasks JOIN quorls ON quorls.ID = quorlID WHERE tasks.ID = ?`,
    taskID,
  )
  if (!row || row.nextDay === null) return
  const { versionID, timezone, seconds, repeatType: type, dayOfWeek } = row
  const series: Series = { ...row, type, dayOfWeek: JSON.parse(dayOfWeek) }
  const until = horizon()
  let next = nextDay(series, Math.max(row.nextDay, today() - behind))
  while (next !== null && next <= until) {
    const dayID = dayIDOf(next)
    // One that somebody has begun may stand there already.
    if (!db.get('SELECT 1 FROM taskDays WHERE taskID = ? AND dayID = ?', taskID, dayID)) {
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

export const laterDays = (db: Database, { taskID, eventID, deadline }: Pick<DayRow, 'deadline'> & Place) =>
  db.all<Place>(
    'SELECT eventID, taskID, dayID FROM taskDays WHERE taskID = ? AND deadline > ? AND eventID != ? AND isDone = 0',
    taskID,
    deadline,
    eventID,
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

/** From this day on the series says what this day says, and follows a new rule. Nothing that was begun is lost. */
export function changeSeries(db: Database, day: DayRow, rule: Rule) {
  const series = seriesOf(rule)
  const { timezone } = db.get<{ timezone: string }>('SELECT timezone FROM quorls WHERE ID = ?', day.quorlID)!
  for (const later of laterDays(db, day)) {
    const date = dayOfID(later.dayID)
    const fits = !!series && nextDay(series, date) === date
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
  writeRule(db, day.taskID, day.versionID, rule)
  startSeries(db, day)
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
