import { nextDay, type Series } from '../../../api/repeats.ts'
import type { Database } from '../../core/database.ts'
import { momentOf, type Day } from '../../core/localTime.ts'
import { day as secondsOfDay, unixNow } from '../../core/time.ts'
import { forgetEntry, hasTraces } from '../../entries/readers.ts'
import { dayIDOf, furtherID } from '../reading/plannedDay.ts'
import { takeNumbers } from './numbers.ts'
import type { AppointmentDay } from './rows.ts'
import type { Times } from './saving.ts'

/** People plan the next season and the one after: so far a series is stored, and each new day brings the next. */
const ahead = 2 * 366
/** Nobody makes up for what was longer ago, whenever the series is said to have begun. */
const behind = 366

const today = (): Day => Math.floor(unixNow() / secondsOfDay)

/** When an appointment is, if it begins on this day. All-day ones are dates, the same wherever somebody looks. */
export function momentsOn(date: Day, times: Times, timezone: string) {
  const { isAllDay, startSeconds, endSeconds, laterDays } = times
  const begins = momentOf({ day: date, seconds: startSeconds }, timezone)
  if (isAllDay) {
    return { date, begins, startTime: date * secondsOfDay, endTime: (date + laterDays) * secondsOfDay + endSeconds }
  }
  const endTime = momentOf({ day: date + laterDays, seconds: endSeconds }, timezone)
  // The hour that is skipped in spring may have been all there was.
  return { date, begins, startTime: begins, endTime: Math.max(endTime, begins) }
}

interface Stored extends Times {
  ID: number
  versionID: number
  quorlID: number
  isTemplate: 0 | 1
  timezone: string
  series: Series
  nextDay: Day | null
}

export function readStored(db: Database, taskID: number): Stored {
  const row = db.get<Omit<Stored, 'series'> & Omit<Series, 'dayOfWeek'> & { dayOfWeek: string }>(
    `SELECT appointments.*, appointments.repeatType AS type, timezone, isAllDay, startSeconds, endSeconds, laterDays
     FROM appointments JOIN appointmentVersions ON appointmentVersions.ID = versionID
       JOIN quorls ON quorls.ID = quorlID WHERE appointments.ID = ?`,
    taskID,
  )!
  const { type, rate, firstDay, lastDay, dayInMonth } = row
  return { ...row, series: { type, rate, firstDay, lastDay, dayInMonth, dayOfWeek: JSON.parse(row.dayOfWeek) } }
}

export const columnsOf = ({ type, rate, dayOfWeek, firstDay, lastDay, dayInMonth = null }: Series) => ({
  repeatType: type,
  rate,
  dayOfWeek: JSON.stringify(dayOfWeek),
  firstDay,
  lastDay,
  dayInMonth,
})

/** Adds days to an appointment, each on its date. */
export function addDays(db: Database, stored: Stored, dates: Day[]) {
  const { ID: taskID, versionID, quorlID, isTemplate, timezone } = stored
  const used = new Set(
    db.all<{ dayID: number }>('SELECT dayID FROM appointmentDays WHERE taskID = ?', taskID).map(({ dayID }) => dayID),
  )
  const freeID = (date: Day) => {
    if (isTemplate) return 0
    let dayID = dayIDOf(date)
    for (let count = 1; used.has(dayID); count++) dayID = furtherID(dayIDOf(date), count)
    return dayID
  }
  const first = takeNumbers(db, 'taskDays', dates.length)
  dates.forEach((date, at) =>
    db.insert('appointmentDays', {
      eventID: first + at,
      taskID,
      dayID: freeID(date),
      versionID,
      quorlID,
      isTemplate,
      planned: date,
      ...momentsOn(date, stored, timezone),
    }),
  )
}

/** The dates that a series has from this one on, as far as they are stored today. */
function datesFrom(series: Series, from: Day): { dates: Day[]; next: Day | null } {
  const until = Math.max(today(), series.firstDay) + ahead
  const dates: Day[] = []
  let next = nextDay(series, from)
  for (; next !== null && next <= until; next = nextDay(series, next + 1)) dates.push(next)
  return { dates, next }
}

const datesOf = (db: Database, taskID: number): Set<Day> =>
  new Set(
    db
      .all<{ planned: Day; date: Day }>('SELECT planned, date FROM appointmentDays WHERE taskID = ?', taskID)
      .flatMap(({ planned, date }) => [planned, date]),
  )

/** Stores the days that a series should have by now, but for those that somebody took out. */
export function growSeries(db: Database, taskID: number, from: Day, wasTakenOut: (date: Day) => boolean = () => false) {
  const stored = readStored(db, taskID)
  if (stored.series.type === 'noRepeat' || stored.isTemplate) return
  const { dates, next } = datesFrom(stored.series, Math.max(from, today() - behind))
  const known = datesOf(db, taskID)
  const missing = dates.filter(date => !known.has(date) && !wasTakenOut(date))
  if (missing.length) addDays(db, stored, missing)
  db.run('UPDATE appointments SET nextDay = ? WHERE ID = ?', next, taskID)
}

/** Lets all series have their days. Costs next to nothing when none is due. */
export function growAllSeries(db: Database) {
  const due = db.all<{ ID: number; nextDay: Day }>(
    'SELECT ID, nextDay FROM appointments WHERE nextDay <= ?',
    today() + ahead,
  )
  for (const { ID, nextDay } of due) db.transaction(() => growSeries(db, ID, nextDay))
}

type Place = Pick<AppointmentDay, 'eventID' | 'taskID' | 'dayID'>
type Later = Place & { planned: Day; date: Day }

/** Those that follow a day, in their order. */
const laterDays = (db: Database, { taskID, eventID, startTime }: AppointmentDay) =>
  db.all<Later>(
    `SELECT eventID, taskID, dayID, planned, date FROM appointmentDays
     WHERE taskID = ? AND eventID != ? AND startTime > ? ORDER BY startTime`,
    taskID,
    eventID,
    startTime,
  )

/** Most days of a series have been left alone, and have nothing to take along. */
export function removeDays(db: Database, taskID: number, days: Place[]) {
  const marked = hasTraces(db, { kind: 'calendar', ID: taskID })
  for (const { eventID, dayID } of days) {
    db.run('DELETE FROM appointmentDays WHERE eventID = ?', eventID)
    if (marked.has(dayID)) forgetEntry(db, { kind: 'calendar', ID: taskID }, dayID)
  }
}

/** With this day and all that follow. */
export function removeFrom(db: Database, day: AppointmentDay) {
  removeDays(db, day.taskID, [day, ...laterDays(db, day)])
  endSeries(db, day.taskID, day.planned - 1)
}

/** So that it doesn't go on when an earlier day is changed with all that follow. */
const endSeries = (db: Database, taskID: number, lastDay: Day) =>
  db.run('UPDATE appointments SET nextDay = NULL, lastDay = max(?, firstDay) WHERE ID = ?', lastDay, taskID)

/**
 * From this day on the series says what this day says, and follows a new rule. `before` is the day as it was. Days that
 * move with it keep what people wrote and answered.
 */
export function changeSeries(db: Database, day: AppointmentDay, before: AppointmentDay, series: Series, times: Times) {
  const { taskID, versionID, timezone } = day
  const former = readStored(db, taskID)
  const moved = series.firstDay - before.planned
  const later = laterDays(db, before)
  const isGiven = (date: Day) =>
    series.type !== 'noRepeat' && date > series.firstDay && nextDay(series, date) === date && !taken.has(date)
  const taken = new Set<Day>()
  const gone: Later[] = []
  for (const one of later) {
    const date = [one.planned + moved, one.planned].find(isGiven)
    if (date === undefined) {
      gone.push(one)
      continue
    }
    taken.add(date)
    const { begins, startTime, endTime } = momentsOn(date, times, timezone)
    db.run(
      `UPDATE appointmentDays SET versionID = ?, planned = ?, date = ?, begins = ?, startTime = ?, endTime = ?
       WHERE eventID = ?`,
      versionID,
      date,
      date,
      begins,
      startTime,
      endTime,
      one.eventID,
    )
  }
  removeDays(db, taskID, gone)
  const hasEarlier = db.get('SELECT 1 FROM appointmentDays WHERE taskID = ? AND eventID != ?', taskID, day.eventID)
  if (series.type === 'noRepeat' && hasEarlier) {
    db.run('UPDATE appointments SET versionID = ? WHERE ID = ?', versionID, taskID)
    return endSeries(db, taskID, before.planned)
  }
  db.update('appointments', taskID, { versionID, ...columnsOf(series), nextDay: null })

  const hadAll = new Set(later.map(one => one.planned))
  const wasTakenOut = (date: Day) => {
    const formerly = date - moved
    const wasStored = formerly > before.planned && (former.nextDay ?? Infinity) > formerly
    return wasStored && !hadAll.has(formerly) && nextDay(former.series, formerly) === formerly
  }
  growSeries(db, taskID, series.firstDay + 1, wasTakenOut)
}

/** What stands where a day is to be moved. All that follow make way when they change with it. */
export const dayInTheWay = (db: Database, day: AppointmentDay, date: Day, isForAll: boolean) =>
  date === day.date
    ? undefined
    : db.get<{ title: string; startTime: number; endTime: number; isAllDay: 0 | 1 }>(
        `SELECT title, startTime, endTime, isAllDay
         FROM appointmentDays JOIN appointmentVersions ON appointmentVersions.ID = versionID
         WHERE appointmentDays.taskID = ?1 AND eventID != ?2 AND date = ?3 AND (NOT ?4 OR startTime < ?5)`,
        day.taskID,
        day.eventID,
        date,
        isForAll ? 1 : 0,
        day.startTime,
      )
