import { isDeepStrictEqual } from 'node:util'
import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime, momentOf, type Day } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { forgetEntry, hasTraces } from '../../entries/readers.ts'
import { refuseForm } from '../../core/refusal.ts'
import { datesAfter, goingOn } from './goingOn.ts'
import { growing } from './growing.ts'
import type { Entry, Former, FullDay, LaterDay, SeriesDay, SeriesKind, VersionRow, Wish } from './kind.ts'
import { columnsOf, daysOf, lastOf, requireEnd, rulesOf, upTo, type Rules } from './rule.ts'

export const repeats = ({ repeatType, isTemplate }: Pick<FullDay, 'repeatType' | 'isTemplate'>) =>
  repeatType !== 'noRepeat' && !isTemplate

/** Whether others follow this day: then what is said of all that do is true. */
export const goesOn = (day: FullDay) => repeats(day) && daysOf(rulesOf(day), day.planned + 1, Infinity, 1).length > 0

/** Hears which days go, while they are there. */
type Tell = (dayIDs: number[]) => void

/**
 * How tasks and appointments repeat. A series has a list of rules, one after the other, and they name its dates. Each date
 * gets a day, which is stored some time ahead. What a day says stands in a version, which it may share with others.
 *
 * - A day stands for its date, wherever somebody moves it and whatever she changes in it alone. A date whose day was deleted
 *   stays without one.
 * - Where somebody changes a day and all later ones, these take over what she has changed, and nothing else. Only where that
 *   is the rhythm, the date or the end, the rules are others from there on. Then each later date becomes one of theirs, and
 *   its day goes with it. A day without a date is over, unless somebody is at it. What no date has become gets a new day.
 * - A missing day is worse than one too many. So what was deleted or done in one week or month, or stays there since
 *   somebody is at it, leaves out none in the next.
 * - A day keeps its id, and so what people have written and answered. Earlier days stay as they are.
 *
 * Whatever changes something is to be called in a transaction.
 */
export function seriesOf<Times, Moments, Row extends FullDay>(kind: SeriesKind<Times, Moments, Row>) {
  const { name, entries, versions, days, moment, momentsOn, wasBegun } = kind
  const { readEntry, grow, growNext } = growing(kind)
  /** Where nothing is worked on, a day has taken place once its time has come. */
  const isFixed = wasBegun ?? ((_db: Database, day: LaterDay) => day.moment <= unixNow())

  /** Somebody has changed a day: what that means for the others. `before` is the day as it was. */
  function change(db: Database, day: Row, before: Former<Row>, wish: Wish<Times>, mode: EditMode) {
    if (!repeats(before)) start(db, day, wish)
    else if (mode === 'future') changeFrom(db, day, before, wish)
  }

  function changeFrom(db: Database, day: Row, before: Former<Row>, wish: Wish<Times>) {
    const { taskID, eventID } = day
    const former = readEntry(db, taskID)
    const { timezone } = former
    const isInUse = hasDayAsSaid(db, former, before)
    const later = following(db, before)
    const date = before[moment] ? localTime(before[moment], timezone).day : 0
    const course = goingOn(rulesOf(former), { planned: before.planned, date }, wish.series)
    const fixed = new Set(later.filter(one => isFixed(db, one)))
    const moving = new Set(later.flatMap(one => (fixed.has(one) ? [] : one.planned)))
    const dates = course && datesAfter(datesMade(former, before, later), moving, course)
    if (course) db.update(days, eventID, { planned: course.planned }, 'eventID')

    const dateOf = ({ planned }: LaterDay) => (dates ? dates.get(planned) : planned)
    const lost = new Set(later.filter(one => dateOf(one) === undefined && !fixed.has(one)))
    const staying = later.filter(one => !lost.has(one))
    const keepsTime = isAt(before, wish, timezone)
    const timesOf = (one: LaterDay) => (keepsTime ? kind.timesOf(db, one, timezone) : wish)
    const renewed = renewing(db, day, before, [former, ...later])
    for (const one of staying) {
      const planned = dateOf(one) ?? one.planned
      const { day: place } = localTime(one.moment, timezone)
      // Where somebody has moved it alone, it stays, unless this day stands there now.
      const stays = planned === one.planned ? place !== wish.series.firstDay : fixed.has(one)
      const moments = !(stays && keepsTime) && momentsOn(stays ? place : planned, timesOf(one), timezone)
      db.update(days, one.eventID, { versionID: renewed(one.versionID), planned, ...moments }, 'eventID')
    }
    kind.follow?.(db, day, before, staying)
    removeDays(
      db,
      taskID,
      [...lost].map(({ dayID }) => dayID),
    )

    if (course && wish.series.type === 'noRepeat') {
      const hasOthers = db.get(`SELECT 1 FROM ${days} WHERE taskID = ? AND eventID != ?`, taskID, eventID)
      return hasOthers ? end(db, taskID, course.rules) : start(db, day, wish)
    }
    // Where a series had ended, all days that were as it said may be gone. Should it go on, new ones are like this one.
    const toCome = isInUse ? { ...day, versionID: renewed(former.versionID) } : day
    db.update(entries, taskID, { versionID: toCome.versionID, ...(course && columnsOf(course.rules)) })
    if (isInUse) kind.prepare?.(db, toCome, keepsTime ? former : wish, before)
    else kind.prepare?.(db, day, wish)
    if (course) grow(db, taskID, course.planned + 1, new Set(dates!.values()))
  }

  /** Whether any day is, or will be, as the series says. */
  const hasDayAsSaid = (db: Database, { ID, versionID, nextDay }: Entry<Times>, before: Row) =>
    nextDay !== null ||
    versionID === before.versionID ||
    Boolean(db.get(`SELECT 1 FROM ${days} WHERE taskID = ? AND versionID = ?`, ID, versionID))

  /** The later dates that have had a day, also where that was deleted, done ahead of it or moved. */
  function datesMade(entry: Entry<Times>, { planned }: Row, later: LaterDay[]): Set<Day> {
    const rules = rulesOf(entry)
    const known = entry.nextDay === null ? lastOf(rules).lastDay! : entry.nextDay - 1
    return new Set([...later.map(one => one.planned), ...daysOf(rules, planned + 1, known)])
  }

  /** Whether a day is at this time already, on whichever date. */
  function isAt(day: Row, times: Times, timezone: string) {
    const { day: date } = localTime(day[moment] ?? 0, timezone)
    const moments = momentsOn(date, times, timezone)
    return isDeepStrictEqual({ ...day, ...moments }, { ...day })
  }

  /** Gives the version that takes the place of another one. Days that shared one still do. */
  function renewing(db: Database, day: Row, before: Former<Row>, others: Pick<SeriesDay, 'versionID'>[]) {
    const known = new Map([[before.versionID, day.versionID]])
    const all = db.all<VersionRow<Row>>(
      `SELECT * FROM ${versions} WHERE ID IN (SELECT value FROM json_each(?))`,
      JSON.stringify(others.map(one => one.versionID)),
    )
    return (versionID: number): number => {
      const own = all.find(({ ID }) => ID === versionID)!
      const renewed = known.get(versionID) ?? kind.renew(db, own, day, before, all)
      known.set(versionID, renewed)
      return renewed
    }
  }

  /** Gives an entry its rule, and the days after its first one. A template keeps the rule for what is made of it. */
  function start(db: Database, day: Row, wish: Wish<Times>) {
    const { taskID, eventID, versionID, isTemplate } = day
    const { series } = wish
    requireEnd(series)
    if (series.firstDay) db.update(days, eventID, { planned: series.firstDay }, 'eventID')
    db.update(entries, taskID, { versionID, ...columnsOf([series]), nextDay: null })
    if (series.type === 'noRepeat' || isTemplate) return
    kind.prepare?.(db, day, wish)
    grow(db, taskID, series.firstDay + 1)
  }

  /** Deletes a day, or it and all that follow but for what somebody has begun or what has taken place. */
  function remove(db: Database, day: Row, mode: EditMode, tell?: Tell) {
    const later = mode === 'future' ? following(db, day).filter(one => !isFixed(db, one)) : []
    const dayIDs = [day, ...later].map(one => one.dayID)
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
    const others = db.all<LaterDay & Times & Moments & { title: string; isLater: 0 | 1 }>(
      `SELECT *, ${moment} AS moment, ${kind.isOpen} AND ${moment} > ? AND planned > ? AS isLater
       FROM ${days} JOIN ${versions} ON ${versions}.ID = versionID
       WHERE ${days}.taskID = ? AND eventID != ? AND ${moment} >= ? AND ${moment} < ?`,
      day[moment] ?? 0,
      day.planned,
      day.taskID,
      day.eventID,
      momentOf({ day: date, seconds: 0 }, timezone),
      momentOf({ day: date + 1, seconds: 0 }, timezone),
    )
    const makesWay = (one: LaterDay & { isLater: 0 | 1 }) =>
      mode === 'future' && one.isLater && !isFixed(db, one) && !kind.isHeld(db, one)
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
