import type { RecipientsJson } from '../../../api/common.ts'
import { entryState, firstState, type Work } from '../../../api/taskStates.ts'
import type { Database } from '../../core/data/database.ts'
import { minute, unixNow } from '../../core/time/time.ts'
import { settle } from '../../entries/happenings.ts'
import { setReader } from '../../entries/readers.ts'
import { lockOfList } from '../kinds.ts'
import { hasPeople, peopleIn } from '../people.ts'
import {
  optionsOf,
  placeOfDay,
  readDayHeads,
  recipientsOf,
  workOf,
  type DayRow,
  type TaskOptions,
} from '../reading/rows.ts'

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
  setPeople(db, day(), { since })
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

interface Change {
  /** From when an escalation counts that doesn't wait for the deadline; without it that comes when it would have come. */
  since?: number
  /** What the day said before. */
  former?: Pick<DayRow, 'options'>
  /** Whoever comes now has no part in it, unless nobody else is left. */
  isOver?: boolean
}

/**
 * Brings recipients, observers and alarms in line with what the day says now. Whoever stays keeps her state, and who has
 * given it back is asked again only when she is named anew, or when nobody else is left.
 */
export function setPeople(db: Database, day: DayRow, { since, former, isOver }: Change) {
  const options = optionsOf(day)
  const named = (people: RecipientsJson) => peopleIn(db, day.quorlID, people, lockOfList(day.list))
  const wanted = new Set(named(options.recipients))
  const observers = new Set(named(options.observers))
  const present = new Map(recipientsOf(db, [day.eventID]).map(one => [one.userID, one]))
  const hasPart = (userID: number) => present.has(userID) && present.get(userID)!.state !== 'inactive'
  const isLeft = day.state !== 'done' && ![...wanted].some(hasPart)
  const come = former
    ? named(addedTo(optionsOf(former).recipients, options.recipients)).filter(userID => !hasPart(userID))
    : [...wanted].filter(userID => !present.has(userID) && (isLeft || !isOver))
  for (const userID of isLeft && !come.length ? wanted : come) {
    db.run(
      "INSERT OR REPLACE INTO taskRecipients (eventID, userID, state, since) VALUES (?, ?, 'pending', ?)",
      day.eventID,
      userID,
      unixNow(),
    )
  }
  // When all of them have left the house, it still tells whose it was. So it does of whoever has changed groups, unless
  // somebody is taken off now, and always of those who have done their part.
  const isLess = former ? hasPeople(addedTo(options.recipients, optionsOf(former).recipients)) : wanted.size > 0
  const off = [...present.values()].filter(
    ({ userID, state }) => isLess && !wanted.has(userID) && !['inEvaluation', 'done'].includes(state),
  )
  // Who has given it back still reads it; whom somebody took off doesn't, though she may have followed it, unless she
  // answers for it.
  for (const { userID } of off) {
    db.run('DELETE FROM taskRecipients WHERE eventID = ? AND userID = ?', day.eventID, userID)
  }
  const formerly = former ? named(optionsOf(former).observers) : []
  for (const userID of [...off.map(one => one.userID), ...formerly]) {
    if (wanted.has(userID) || observers.has(userID)) continue
    setReader(db, placeOfDay(day), userID, 'isObserver', false)
    if (userID !== day.createrID) settle(db, placeOfDay(day), userID)
  }
  for (const userID of observers) setReader(db, placeOfDay(day), userID, 'isObserver', true)
  setAlarms(db, day, options, since)
  beginAnew(db, day)
  writeState(db, day, workOf(day, recipientsOf(db, [day.eventID])))
}

/** Whoever hasn't taken a step yet stands where a new entry would have her: that depends on all who do it. */
function beginAnew(db: Database, day: DayRow) {
  const work = workOf(day, recipientsOf(db, [day.eventID]))
  const untouched = db.all<{ userID: number }>(
    `SELECT userID FROM taskRecipients AS own
     WHERE eventID = ? AND state IN ('pending', 'inProgress') AND NOT EXISTS (
       SELECT 1 FROM taskHistory
       WHERE taskHistory.eventID = own.eventID AND createTime = since AND coalesce(taskHistory.userID, own.userID) = own.userID
         AND action NOT IN ('dispatch', 'cancel', 'park', 'unpark'))`,
    day.eventID,
  )
  for (const { userID } of untouched) {
    db.run(
      'UPDATE taskRecipients SET state = ? WHERE eventID = ? AND userID = ?',
      firstState(work, userID),
      day.eventID,
      userID,
    )
  }
}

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

function setAlarms(db: Database, day: DayRow, options: TaskOptions, since?: number) {
  const { reminder, escalationType, escalationTime } = options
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
