import { isDeepStrictEqual } from 'node:util'
import type { EditMode } from '../../../api/taskEditing.ts'
import { nextStep } from '../../core/aside/inSteps.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime, momentOf, type Day } from '../../core/time/localTime.ts'
import { day as secondsOfDay, unixNow } from '../../core/time/time.ts'
import { forgetEntry, hasTraces, takeOverIgnorers } from '../../entries/readers.ts'
import { refuseForm } from '../../core/requests/refusal.ts'
import { dayIDOf, freeDayID } from './dayIDs.ts'
import { goingOn } from './goingOn.ts'
import type { Entry, Former, FullDay, LaterDay, Renewed, SeriesDay, SeriesKind, VersionRow, Wish } from './kind.ts'
import { columnsOf, daysOf, lastOf, requireEnd, rulesOf, upTo, type Rules } from './rule.ts'

const today = (): Day => Math.floor(unixNow() / secondsOfDay)

export const repeats = ({ repeatType, isTemplate }: Pick<FullDay, 'repeatType' | 'isTemplate'>) =>
  repeatType !== 'noRepeat' && !isTemplate

/** Whether others follow this day: then what is said of all that do is true. */
export const goesOn = (day: FullDay) => repeats(day) && daysOf(rulesOf(day), day.planned + 1, Infinity, 1).length > 0

/**
 * How tasks and appointments repeat. An entry has a rule, and a day for each date that the rule gives: some are stored
 * ahead, and the clock brings the next. What a day says stands in a version, which it may share with others.
 *
 * - Somebody changes this day: it gets a version of its own. In the series it still stands for its date, wherever it is moved.
 * - Somebody changes all that follow: later ones take over what she has changed, and nothing else. They keep their ids, and
 *   so what people have written and answered, and what else was changed in them alone. Only where she has changed the rhythm
 *   or the date, the rule begins anew with this day. What was taken out stays out. Earlier days stay as they are.
 *
 * Whatever changes something is to be called in a transaction.
 */
export function seriesOf<Times, Moments, Row extends FullDay>(kind: SeriesKind<Times, Moments, Row>) {
  const { name, entries, versions, days, moment, horizon, momentsOn, wasBegun } = kind
  /** Where nothing is worked on, a day has taken place once its time has come. */
  const isFixed = wasBegun ?? ((_db: Database, day: LaterDay) => day.moment <= unixNow())

  /**
   * Somebody has changed a day: what that means for the others. `before` is the day as it was. `tell` gets those that go, while
   * they are there.
   */
  function change(
    db: Database,
    day: Row,
    before: Former<Row>,
    wish: Wish<Times>,
    mode: EditMode,
    tell?: (dayIDs: number[]) => void,
  ) {
    if (!repeats(before)) {
      const planned = wish.series.firstDay
      if (planned) db.update(days, day.eventID, { planned }, 'eventID')
      start(db, day, wish)
    } else if (mode === 'future') changeFrom(db, day, before, wish, tell)
  }

  function changeFrom(
    db: Database,
    day: Row,
    before: Former<Row>,
    wish: Wish<Times>,
    tell?: (dayIDs: number[]) => void,
  ) {
    const { taskID, eventID } = day
    const former = readEntry(db, taskID)
    const { timezone } = former
    const rules = rulesOf(former)
    const date = before[moment] ? localTime(before[moment], timezone).day : 0
    const present = db.all<SeriesDay>(`SELECT planned FROM ${days} WHERE taskID = ?`, taskID)
    const had = new Set(present.map(({ planned }) => planned))
    const course = goingOn(rules, { planned: before.planned, date }, wish.series, had)
    db.update(days, eventID, { planned: course.planned }, 'eventID')

    const keepsTime = isAt(before, wish, timezone)
    const later = following(db, before)
    const renewed = renewing(db, day, before, [former, ...later])
    const dates = new Map<LaterDay, Day>()
    /** The dates whose day is there already, though it stands for another one, was done ahead of it, or was taken out. */
    const filled = new Set<Day | undefined>()
    for (const one of later) {
      // What was planned before this day, and moved behind it, has nothing to do with its rhythm.
      const planned = one.planned > before.planned ? course.dateFor(one.planned) : one.planned
      const stays = planned !== one.planned && isFixed(db, one)
      if (stays) filled.add(planned)
      if (stays || planned !== undefined) dates.set(one, stays ? one.planned : planned!)
    }
    for (const [one, planned] of dates) {
      const { versionID, times = wish } = renewed(one.versionID)
      const { day: place } = localTime(one.moment, timezone)
      // Where somebody has moved it alone, it stays, unless the series has another date for it now.
      const stays = planned === one.planned && place !== wish.series.firstDay
      const moments = !(stays && keepsTime) && momentsOn(stays ? place : planned, times, timezone)
      db.update(days, one.eventID, { versionID, planned, ...moments }, 'eventID')
    }
    kind.follow?.(db, day, before, [...dates.keys()])
    const lost = IDsOf(later.filter(one => !dates.has(one)))
    tell?.(lost)
    removeDays(db, taskID, lost)

    if (wish.series.type === 'noRepeat' && course.rules !== rules) {
      const hasOthers = db.get(`SELECT 1 FROM ${days} WHERE taskID = ? AND eventID != ?`, taskID, eventID)
      return hasOthers ? end(db, taskID, course.rules) : start(db, day, wish)
    }
    const toCome = { ...day, versionID: renewed(former.versionID).versionID }
    db.update(entries, taskID, { versionID: toCome.versionID, ...columnsOf(course.rules) })
    kind.prepare?.(db, toCome, keepsTime ? former : wish, before)
    if (course.rules === rules) return
    const known = former.nextDay === null ? lastOf(rules).lastDay! : former.nextDay - 1
    const changed = new Set(later.map(({ planned }) => planned))
    for (const planned of daysOf(rules, before.planned + 1, known)) {
      if (!changed.has(planned)) filled.add(course.dateFor(planned))
    }
    grow(db, taskID, course.planned + 1, filled)
  }

  /** Whether a day is at this time already, on whichever date. */
  function isAt(day: Row, times: Times, timezone: string) {
    const { day: date } = localTime(day[moment] ?? 0, timezone)
    const moments = momentsOn(date, times, timezone)
    return isDeepStrictEqual({ ...day, ...moments }, { ...day })
  }

  /** Gives the version that takes the place of another one. Days that shared one still do. */
  function renewing(db: Database, day: Row, before: Former<Row>, others: Pick<SeriesDay, 'versionID'>[]) {
    const known = new Map<number, Renewed<Times>>([[before.versionID, { versionID: day.versionID }]])
    const all = db.all<VersionRow<Row>>(
      `SELECT * FROM ${versions} WHERE ID IN (SELECT value FROM json_each(?))`,
      JSON.stringify(others.map(one => one.versionID)),
    )
    return (versionID: number): Renewed<Times> => {
      const own = all.find(({ ID }) => ID === versionID)!
      const renewed = known.get(versionID) ?? kind.renew(db, own, day, before, all)
      known.set(versionID, renewed)
      return renewed
    }
  }

  /** Gives an entry its rule, and the days after its first one. A template keeps the rule for what is made of it. */
  function start(db: Database, day: Row, wish: Wish<Times>) {
    const { taskID, versionID, isTemplate } = day
    const { series } = wish
    requireEnd(series)
    db.update(entries, taskID, { versionID, ...columnsOf([series]), nextDay: null })
    if (series.type === 'noRepeat' || isTemplate) return
    kind.prepare?.(db, day, wish)
    grow(db, taskID, series.firstDay + 1)
  }

  /**
   * Lets the next series have its days, whatever fails with another one: those of all hotels are due at the same moment.
   * Costs next to nothing when there is none. Tells whether there was any.
   */
  function growNext(db: Database): boolean {
    const due = db.all<{ ID: number; nextDay: Day }>(
      `SELECT ID, nextDay FROM ${entries} WHERE nextDay <= ?`,
      horizon(today(), 0),
    )
    return nextStep(due, ({ ID, nextDay }) => {
      db.transaction(() => grow(db, ID, nextDay))
      return true
    })
  }

  /** Adds the days that a series should have by now, from this date on, but for those that are `filled`. */
  function grow(db: Database, taskID: number, from: Day, filled = new Set<Day | undefined>()) {
    const entry = readEntry(db, taskID)
    const { timezone } = entry
    const rules = rulesOf(entry)
    const until = horizon(today(), lastOf(rules).firstDay)
    const present = db.all<{ dayID: number; planned: Day; moment: number }>(
      `SELECT dayID, planned, ${moment} AS moment FROM ${days}
       WHERE taskID = ? AND (dayID >= ? OR planned >= ? OR ${moment} >= ?)`,
      taskID,
      dayIDOf(from),
      from,
      momentOf({ day: from, seconds: 0 }, timezone),
    )
    const planned = new Set(present.map(day => day.planned))
    const open = daysOf(rules, Math.max(from, today() - kind.behind), until).filter(
      date => !planned.has(date) && !filled.has(date),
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
    const [nextDay = null] = daysOf(rules, Math.max(from, until + 1), Infinity, 1)
    db.update(entries, taskID, { nextDay })
  }

  /** Deletes a day, or it and all that follow but for what somebody has begun. `tell` gets those that go, while they are there. */
  function remove(db: Database, day: Row, mode: EditMode, tell?: (dayIDs: number[]) => void) {
    const later = mode === 'future' ? following(db, day).filter(one => !wasBegun?.(db, one)) : []
    const dayIDs = [day.dayID, ...IDsOf(later)]
    tell?.(dayIDs)
    // So that it doesn't go on when an earlier day is changed with all that follow.
    if (mode === 'future') endBefore(db, day)
    removeDays(db, day.taskID, dayIDs)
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

  /** A day of a series can't be moved onto another one. Those that change with it make way, unless people have written there. */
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
    const later =
      mode === 'future' && others.length ? following(db, day).flatMap(one => (isFixed(db, one) ? [] : one.eventID)) : []
    const makesWay = (one: SeriesDay) =>
      later.includes(one.eventID) && one.planned > day.planned && !kind.isHeld(db, one)
    const other = others.find(one => !makesWay(one))
    const isToCome = mode === 'onlyMe' && next !== null && date >= next && daysOf(rulesOf(entry), date, date).length > 0
    if (!other && !isToCome) return
    const shown = (one: Times & Moments & { title: string }) => ({ name: one.title, ...kind.span(one) })
    throw refuseForm('DAYID_COLLISION', {
      errorInfo: {
        appointment1: shown({ ...wish, ...momentsOn(date, wish, timezone) }),
        appointment2: shown(other ?? { ...entry, ...momentsOn(date, entry, timezone) }),
      },
    })
  }

  const endBefore = (db: Database, day: Row) => end(db, day.taskID, upTo(rulesOf(day), day.planned - 1))

  const readEntry = (db: Database, taskID: number) =>
    db.get<Entry<Times>>(
      `SELECT ${versions}.*, ${entries}.*, timezone
       FROM ${entries} JOIN ${versions} ON ${versions}.ID = versionID JOIN quorls ON quorls.ID = quorlID
       WHERE ${entries}.ID = ?`,
      taskID,
    )!

  /** The days that change with an earlier one. Where that has lost its deadline, it stands where it was planned. */
  const following = (db: Database, day: Row, after = 0) =>
    db.all<LaterDay>(
      `SELECT eventID, versionID, ${days}.taskID, dayID, planned, ${moment} AS moment, options
       FROM ${days} JOIN ${versions} ON ${versions}.ID = versionID
       WHERE ${days}.taskID = ?1 AND eventID != ?2 AND ${kind.isOpen} AND iif(?3, ${moment} > ?3, ${moment} AND planned > ?4)
         AND ${moment} > ?5
       ORDER BY ${moment}`,
      day.taskID,
      day.eventID,
      day[moment] ?? 0,
      day.planned,
      after,
    )

  /** Of which day people are told when this one has changed and is over: of the first to come that changes with it. */
  const nextOf = (db: Database, day: Row): number[] =>
    following(db, day, unixNow())
      .slice(0, 1)
      .map(({ eventID }) => eventID)

  /** Earlier days stay together. */
  const end = (db: Database, taskID: number, rules: Rules) =>
    db.update(entries, taskID, { nextDay: null, ...columnsOf(rules) })

  return { start, change, nextOf, endBefore, remove, removeDays, requireFreeDay, growNext }
}

const IDsOf = (days: SeriesDay[]) => days.map(({ dayID }) => dayID)
