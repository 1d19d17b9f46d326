import type { RecipientsJson } from '../../../api/common.ts'
import { entryState, type Work } from '../../../api/tasks/taskStates.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { localTime } from '../../core/time/localTime.ts'
import { minute, unixNow } from '../../core/time/time.ts'
import { settle } from '../../entries/telling/happenings.ts'
import { closeToFollowers, setReader } from '../../entries/readers.ts'
import { lockOfList } from '../kinds.ts'
import { hasPeople, peopleIn } from '../people.ts'
import { mayRead } from '../rights.ts'
import { optionsOf, placeOfDay, readDayHeads, recipientsOf, workOf, type DayRow } from '../rows.ts'
import { repeats } from '../series/series.ts'
import { holdersNow, writeHolders } from './holders.ts'

type NewDay = Pick<DayRow, 'taskID' | 'dayID' | 'planned' | 'versionID' | 'deadline'>

const copied = 'type, createrID, createTime, priority, categoryID, locationID, isPublic'

/** Makes a day of a task, with everybody whom it concerns. Gives it without its text. */
export function addDay(db: Database, { taskID, dayID, planned, versionID, deadline }: NewDay, since: number): DayRow {
  const { lastInsertRowid } = db.run(
    `INSERT INTO taskDays (taskID, dayID, planned, versionID, deadline, state, stateTime, quorlID, list, ${copied})
     SELECT tasks.ID, ?, ?, taskVersions.ID, ?, 'inProgress', ?, quorlID, list, ${copied}
     FROM tasks JOIN taskVersions ON taskVersions.ID = ? WHERE tasks.ID = ?`,
    dayID,
    planned,
    deadline,
    unixNow(),
    versionID,
    taskID,
  )
  const day = () => readDayHeads(db, [Number(lastInsertRowid)])[0]!
  const dispatchers = dispatchersFor(db, day())
  // Whoever hands out entries needs nobody to hand out her own.
  if (!dispatchers.includes(day().createrID)) setDispatchers(db, day(), dispatchers)
  setPeople(db, day())
  setAlarms(db, day(), since)
  return day()
}

export const dispatchersFor = (db: Database, day: DayRow) =>
  peopleIn(db, day.quorlID, optionsOf(day).dispatcher ?? {}, lockOfList(day.list))

/** Without any of them it goes to its recipients at once. */
export function setDispatchers(db: Database, { eventID }: DayRow, people: number[]) {
  db.run('DELETE FROM taskDispatchers WHERE eventID = ?', eventID)
  for (const userID of people) db.insert('taskDispatchers', { eventID, userID })
  db.run('UPDATE taskDays SET state = ? WHERE eventID = ?', people.length ? 'inDispatch' : 'inProgress', eventID)
}

/**
 * Brings recipients and observers in line with what the day says now, and with who belongs to its groups. `former` is what it
 * said before, if its author has changed it.
 */
export function setPeople(
  db: Database,
  day: DayRow,
  former: Pick<DayRow, 'options' | 'isPublic'> = day,
  isOvertaken = false,
) {
  const [options, before] = [optionsOf(day), optionsOf(former)]
  const hereOf = (people: RecipientsJson) => peopleIn(db, day.quorlID, people, lockOfList(day.list))
  const had = recipientsOf(db, [day.eventID])
  const here = new Set(hereOf({ user: had.map(one => one.userID) }))
  const chosen = hereOf(options.recipients)
  const isForNobody = !chosen.length && !had.length && hasPeople(options.recipients)
  const holders = holdersNow(day, had, {
    // Nobody is left in the groups of a series: its next day is for those who have the last one.
    chosen: isForNobody ? holdersBefore(db, day) : chosen,
    named: hereOf(addedTo(before.recipients, options.recipients)),
    isLess: hasPeople(addedTo(options.recipients, before.recipients)),
    isHere: userID => here.has(userID),
    isOver: isOver(db, day),
    isOvertaken,
  })
  writeHolders(db, day, had, holders)
  const observers = isOvertaken ? [] : hereOf(options.observers)
  const others = hereOf(addedTo(options.observers, before.observers))
  leave(db, day, [...had.map(one => one.userID), ...others], [...holders.map(one => one.userID), ...observers])
  for (const userID of observers) setReader(db, placeOfDay(day), userID, 'isObserver', true)
  if (former.isPublic && !day.isPublic) {
    closeToFollowers(db, placeOfDay(day), userID => mayRead(db, day, userID), observers)
  }
  writeState(db, day, workOf(day, holders))
}

const holdersBefore = (db: Database, { taskID, planned }: DayRow): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT userID FROM taskRecipients WHERE state != 'inactive' AND eventID = (
         SELECT eventID FROM taskDays WHERE taskID = ? AND planned < ? ORDER BY planned DESC LIMIT 1)`,
      taskID,
      planned,
    )
    .map(({ userID }) => userID)

/** Whoever has no part in it any more doesn't follow it either, and reads nothing of it, unless she answers for it. */
function leave(db: Database, day: DayRow, former: number[], now: number[]) {
  const stays = new Set(now)
  for (const userID of former.filter(ID => !stays.has(ID))) {
    setReader(db, placeOfDay(day), userID, 'isObserver', false)
    if (userID !== day.createrID) settle(db, placeOfDay(day), userID)
  }
}

/** How long its date is gone by in its hotel. */
export function daysAgo(db: Database, { deadline, quorlID }: DayRow): number {
  const timezone = timezoneOfQuorl(db, quorlID)
  return localTime(unixNow(), timezone).day - localTime(deadline, timezone).day
}

/** Nobody makes up for a day of a series whose date is gone by. One without a deadline is still to be done. */
export const isOver = (db: Database, day: DayRow): boolean => repeats(day) && day.deadline > 0 && daysAgo(db, day) > 0

/** Those who are named now and weren't before. */
const addedTo = (before: RecipientsJson, now: RecipientsJson): RecipientsJson => ({
  user: now.user?.filter(ID => !before.user?.includes(ID)),
  group: now.group?.filter(ID => !before.group?.includes(ID)),
  all: now.all && !before.all,
})

/** Keeps the entry's state in line with its recipients'. The step that led to it may have waited since `time`. */
export function writeState(db: Database, day: Pick<DayRow, 'eventID' | 'state'>, work: Work, time = unixNow()) {
  const state = entryState(work)
  if (state === day.state) return
  db.run('UPDATE taskDays SET state = ?, stateTime = ? WHERE eventID = ?', state, time, day.eventID)
}

/** An escalation that doesn't wait for the deadline counts `since` then; without it that comes when it would have come. */
export function setAlarms(db: Database, day: DayRow, since?: number) {
  const { reminder, escalationType, escalationTime } = optionsOf(day)
  const start = escalationType === 'deadline' ? day.deadline : since
  const stays = start === undefined ? 'escalation' : ''
  db.run('DELETE FROM taskAlarms WHERE eventID = ? AND type != ?', day.eventID, stays)
  // Nobody has to do a template.
  if (day.isTemplate) return
  const { deadline } = day
  const isSet = (minutes: unknown) => minutes !== undefined && minutes !== '' && Number.isFinite(Number(minutes))
  const add = (type: string, time: number) => {
    if (time <= unixNow()) return
    db.run('INSERT INTO taskAlarms (eventID, type, time) VALUES (?, ?, ?)', day.eventID, type, time)
  }
  if (deadline) {
    for (const [role, minutes] of Object.entries(reminder)) {
      if (isSet(minutes)) add(role, deadline - Number(minutes) * minute)
    }
  }
  if (start && isSet(escalationTime)) add('escalation', start + Number(escalationTime) * minute)
}

/** After days have got another version, or theirs has changed: they show it in the lists. */
export const refreshDays = (db: Database, eventIDs: number[]) =>
  db.run(
    `UPDATE taskDays SET (${copied}) = (SELECT ${copied} FROM taskVersions WHERE ID = versionID)
     WHERE eventID IN (SELECT value FROM json_each(?))`,
    JSON.stringify(eventIDs),
  )
