import { isDeepStrictEqual } from 'node:util'
import { daysIn, hasDay, nextDay } from '../../../api/repeats.ts'
import type { EditMode } from '../../../api/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime, momentOf, type Day } from '../../core/time/localTime.ts'
import { day as secondsOfDay, unixNow } from '../../core/time/time.ts'
import { forgetEntry, hasTraces, takeOverIgnorers } from '../../entries/readers.ts'
import { refuseForm } from '../../core/requests/refusal.ts'
import { dayIDOf, freeDayID } from './dayIDs.ts'
import type { Entry, Former, FullDay, LaterDay, Renewed, SeriesDay, SeriesKind, Wish } from './kind.ts'
import { laterDates } from './laterDates.ts'
import { columnsOf, goingOn, ruleOf } from './rule.ts'

/** So many series get their next day within a few milliseconds. */
const atOnce = 5

const today = (): Day => Math.floor(unixNow() / secondsOfDay)

export const repeats = ({ repeatType, isTemplate }: Pick<FullDay, 'repeatType' | 'isTemplate'>) =>
  repeatType !== 'noRepeat' && !isTemplate

/**
 * How tasks and appointments repeat. An entry has a rule, and a day for each date that the rule gives: some are stored
 * ahead, and the clock brings the next. What a day says stands in a version, which it may share with others.
 *
 * - Somebody changes this day: it gets a version of its own. In the series it still stands for its date, wherever it is moved.
 * - Somebody changes all that follow: the rule begins anew with this day, and later ones take over what she has changed.
 *   They keep their ids, and so what people have written and answered, and what else was changed in them alone. What was
 *   taken out stays out. Earlier days stay as they are.
 *
 * Whatever changes something is to be called in a transaction.
 */
export function seriesOf<Times, Moments, Row extends FullDay>(kind: SeriesKind<Times, Moments, Row>) {
  const { name, entries, versions, days, moment, horizon, momentsOn, wasBegun } = kind

  /** Somebody has changed a day: what that means for the others. `before` is the day as it was. */
  function change(db: Database, day: Row, before: Former<Row>, wish: Wish<Times>, mode: EditMode) {
    if (repeats(before) && mode === 'onlyMe') return
    const { day: date } = localTime(before[moment] ?? 0, readEntry(db, day.taskID).timezone)
    const series = repeats(before) ? goingOn(before, date, wish.series) : wish.series
    if (series.firstDay) db.update(days, day.eventID, { planned: series.firstDay }, 'eventID')
    if (repeats(before)) changeFrom(db, day, before, { ...wish, series })
    else start(db, day, wish)
  }

  function changeFrom(db: Database, day: Row, before: Former<Row>, wish: Wish<Times>) {
    const { taskID } = day
    const { series } = wish
    const former = readEntry(db, taskID)
    const keepsTime = isAt(before, wish, former.timezone)
    const renewed = renewing(db, day, before)
    const later = following(db, before)
    const shift = series.firstDay - before.planned
    const isBegun = wasBegun && ((one: SeriesDay) => wasBegun(db, one))
    const dates = laterDates(later, series, shift, { isOwn: one => one.versionID !== former.versionID, isBegun })
    for (const [one, date] of dates) {
      const { versionID, times = wish } = renewed(one.versionID)
      const { day: place } = localTime(one.moment, former.timezone)
      // Where somebody has moved it alone, it stays, unless the series has another date for it now.
      const stays = date === one.planned && place !== series.firstDay
      const moments = !(stays && keepsTime) && momentsOn(stays ? place : date, times, former.timezone)
      db.update(days, one.eventID, { versionID, planned: date, ...moments }, 'eventID')
    }
    kind.follow?.(db, day, before, [...dates.keys()])
    removeDays(db, taskID, IDsOf(later.filter(one => !dates.has(one))))

    const hasOthers = db.get(`SELECT 1 FROM ${days} WHERE taskID = ? AND eventID != ?`, taskID, day.eventID)
    if (series.type === 'noRepeat' && hasOthers) {
      // On its date this is the last day; elsewhere it stands apart.
      return end(db, taskID, series.firstDay === before.planned ? before.planned : before.planned - 1)
    }
    const rule = ruleOf(former)
    const had = new Set([before, ...later].map(({ planned }) => planned))
    const toCome = { ...day, versionID: renewed(former.versionID).versionID }
    start(db, toCome, keepsTime ? { ...former, series } : wish, before, date => {
      const formerly = wasBegun ? date : date - shift
      return hasDay(rule, formerly) && formerly < (former.nextDay ?? Infinity) && !had.has(formerly)
    })
  }

  /** Whether a day is at this time already, on whichever date. */
  function isAt(day: Row, times: Times, timezone: string) {
    const { day: date } = localTime(day[moment] ?? 0, timezone)
    const moments = momentsOn(date, times, timezone)
    return isDeepStrictEqual({ ...day, ...moments }, { ...day })
  }

  /** Gives the version that takes the place of another one. Days that shared one still do. */
  function renewing(db: Database, day: Row, before: Former<Row>) {
    const known = new Map<number, Renewed<Times>>([[before.versionID, { versionID: day.versionID }]])
    return (versionID: number): Renewed<Times> => {
      const renewed = known.get(versionID) ?? kind.renew(db, versionID, day, before)
      known.set(versionID, renewed)
      return renewed
    }
  }

  /** Gives an entry its rule, and the days after its first one. A template keeps the rule for what is made of it. */
  function start(
    db: Database,
    day: Row,
    wish: Wish<Times>,
    before?: Former<Row>,
    wasTakenOut?: (date: Day) => boolean,
  ) {
    const { taskID, versionID, isTemplate } = day
    const { series } = wish
    db.update(entries, taskID, { versionID, ...columnsOf(series), nextDay: null })
    if (series.type === 'noRepeat' || isTemplate) return
    kind.prepare?.(db, day, wish, before)
    grow(db, taskID, series.firstDay + 1, wasTakenOut)
  }

  /**
   * Lets some series have their days: those of all hotels are due at the same moment. Costs next to nothing when there is
   * none. Tells whether there was any.
   */
  function growSome(db: Database): boolean {
    const due = db.all<{ ID: number; nextDay: Day }>(
      `SELECT ID, nextDay FROM ${entries} WHERE nextDay <= ? LIMIT ${atOnce}`,
      horizon(today(), 0),
    )
    if (due.length) db.transaction(() => due.forEach(({ ID, nextDay }) => grow(db, ID, nextDay)))
    return due.length > 0
  }

  /** Adds the days that a series should have by now, from this date on. */
  function grow(db: Database, taskID: number, from: Day, wasTakenOut = (_date: Day) => false) {
    const entry = readEntry(db, taskID)
    const { timezone } = entry
    const rule = ruleOf(entry)
    const until = horizon(today(), rule.firstDay)
    const present = db.all<{ dayID: number; planned: Day; moment: number }>(
      `SELECT dayID, planned, ${moment} AS moment FROM ${days}
       WHERE taskID = ? AND (dayID >= ? OR planned >= ? OR ${moment} >= ?)`,
      taskID,
      dayIDOf(from),
      from,
      momentOf({ day: from, seconds: 0 }, timezone),
    )
    const planned = new Set(present.map(day => day.planned))
    const open = daysIn(rule, Math.max(from, today() - kind.behind), until).filter(
      date => !planned.has(date) && !wasTakenOut(date),
    )
    if (open.length) {
      // Somebody may have moved another day there.
      const taken = new Set(present.map(day => localTime(day.moment, timezone).day))
      const used = new Set(present.map(({ dayID }) => dayID))
      const free = open.filter(date => !taken.has(date))
      const added = free.map(date => ({
        dayID: freeDayID(date, used),
        planned: date,
        ...momentsOn(date, entry, timezone),
      }))
      kind.addDays(db, entry, added)
      for (const { dayID } of added) takeOverIgnorers(db, { kind: name, ID: taskID, dayID })
    }
    db.update(entries, taskID, { nextDay: nextDay(rule, Math.max(from, until + 1)) })
  }

  /** What goes with a day that is deleted with all that follow. What somebody has begun stays. */
  const goingWith = (db: Database, day: Row): number[] => IDsOf(following(db, day).filter(one => !wasBegun?.(db, one)))

  /** Deletes a day, or it and all that follow. */
  function remove(db: Database, day: Row, mode: EditMode) {
    const later = mode === 'future' ? goingWith(db, day) : []
    // So that it doesn't go on when an earlier day is changed with all that follow.
    if (mode === 'future') end(db, day.taskID, day.planned - 1)
    removeDays(db, day.taskID, [day.dayID, ...later])
  }

  /** With the last of its days goes the entry. */
  function removeDays(db: Database, taskID: number, dayIDs: number[]) {
    if (!dayIDs.length) return
    const entry = { kind: name, ID: taskID }
    // Most days have been left alone, and have nothing to take along.
    const marked = hasTraces(db, entry)
    for (const dayID of dayIDs) db.run(`DELETE FROM ${days} WHERE taskID = ? AND dayID = ?`, taskID, dayID)
    const left = dayIDs.filter(dayID => marked.has(dayID))
    if (left.length) forgetEntry(db, entry, left)
    if (db.get(`SELECT 1 FROM ${days} WHERE taskID = ?`, taskID)) return
    if (db.get(`SELECT 1 FROM ${entries} WHERE ID = ? AND nextDay IS NOT NULL`, taskID)) return
    db.run(`DELETE FROM ${entries} WHERE ID = ?`, taskID)
    forgetEntry(db, entry)
  }

  /** A day of a series can't be moved onto another one. Those that change with it make way, unless somebody is at work. */
  function requireFreeDay(db: Database, day: Row, wish: Wish<Times>, mode: EditMode) {
    const date = wish.series.firstDay
    if (!date || !repeats(day)) return
    const entry = readEntry(db, day.taskID)
    const { timezone, nextDay: next } = entry
    if (localTime(day[moment] ?? 0, timezone).day === date) return
    const others = db.all<SeriesDay & Times & Moments & { title: string }>(
      `SELECT * FROM ${days} JOIN ${versions} ON ${versions}.ID = versionID
       WHERE ${days}.taskID = ? AND eventID != ? AND ${moment} >= ? AND ${moment} < ?`,
      day.taskID,
      day.eventID,
      momentOf({ day: date, seconds: 0 }, timezone),
      momentOf({ day: date + 1, seconds: 0 }, timezone),
    )
    const later = mode === 'future' && others.length ? following(db, day).map(({ eventID }) => eventID) : []
    const other = others.find(one => !later.includes(one.eventID) || wasBegun?.(db, one))
    const isToCome = mode === 'onlyMe' && next !== null && date >= next && hasDay(ruleOf(entry), date)
    if (!other && !isToCome) return
    const shown = (one: Times & Moments & { title: string }) => ({ name: one.title, ...kind.span(one) })
    throw refuseForm('DAYID_COLLISION', {
      errorInfo: {
        appointment1: shown({ ...wish, ...momentsOn(date, wish, timezone) }),
        appointment2: shown(other ?? { ...entry, ...momentsOn(date, entry, timezone) }),
      },
    })
  }

  const readEntry = (db: Database, taskID: number) =>
    db.get<Entry<Times>>(
      `SELECT ${versions}.*, ${entries}.*, timezone
       FROM ${entries} JOIN ${versions} ON ${versions}.ID = versionID JOIN quorls ON quorls.ID = quorlID
       WHERE ${entries}.ID = ?`,
      taskID,
    )!

  /** The days that change with an earlier one. Where that has lost its deadline, it stands where it was planned. */
  const following = (db: Database, day: Row) =>
    db.all<LaterDay>(
      `SELECT eventID, versionID, ${days}.taskID, dayID, planned, ${moment} AS moment, options
       FROM ${days} JOIN ${versions} ON ${versions}.ID = versionID
       WHERE ${days}.taskID = ?1 AND eventID != ?2 AND ${kind.isOpen} AND iif(?3, ${moment} > ?3, ${moment} AND planned > ?4)
       ORDER BY ${moment}`,
      day.taskID,
      day.eventID,
      day[moment] ?? 0,
      day.planned,
    )

  /** Earlier days stay together. */
  const end = (db: Database, taskID: number, lastDay: Day) => db.update(entries, taskID, { nextDay: null, lastDay })

  return { start, change, goingWith, remove, removeDays, requireFreeDay, growSome }
}

const IDsOf = (days: SeriesDay[]) => days.map(({ dayID }) => dayID)
