import type { Day } from '../../../api/days.ts'
import type { LabelOptions } from '../../../api/works/labels.ts'
import { closedState, type Flavour } from '../../../api/works/rooms.ts'
import { isAdditional } from '../../../api/works/statusTexts.ts'
import { isBegun, isFinished, type WorkStatus } from '../../../api/works/steps.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime, momentOf } from '../../core/time/localTime.ts'
import { hour, isClockSure, unixNow } from '../../core/time/time.ts'
import { changeRoom } from '../changeRoom.ts'
import { askNoLonger, giveWork } from '../giveWork.ts'
import { hasSystem, pmsMeaning } from '../pms/meaning.ts'
import { beginQuorlDay } from '../quorlDays.ts'
import { findWork, type UnitRow } from '../rows.ts'
import { writeStatus } from '../writeStatus.ts'
import { comesRound, moveRoundsOn } from './rounds.ts'
import { share, type DayToShare } from './sharing.ts'
import { weigh } from './weigh.ts'
import {
  wantedWork,
  type PlannedLabel,
  type PlannedRoom,
  type PlannedStay,
  type Rule,
  type WantedWork,
} from './wantedWorks.ts'
import { nameStale } from '../../core/house/directory.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'

/** So far ahead one can look. */
const daysAhead = 14
/** Whoever began longer before has forgotten to end it. */
export const longestWork = 6 * hour

interface Routine {
  ID: number
  type: string
  followUpID: number | null
}

/** One routine's work in one room. */
interface Planned extends WantedWork {
  unitID: number
  routine: Routine
  roomTypeID: number
}

interface ExistingWork {
  ID: number
  unitID: number
  routineID: number
  roomTypeID: number
  userID: number | null
  status: WorkStatus
  conditions: string
  isTouched: 0 | 1
}

const keyOf = (work: { unitID: number; routineID: number; roomTypeID: number }) =>
  `${work.unitID} ${work.routineID} ${work.roomTypeID}`

/** The day in a quorl at some moment. */
export function dayIn(db: Database, quorlID: number, time: number): Day {
  return localTime(time, timezoneOfQuorl(db, quorlID)).day
}

export const todayIn = (db: Database, quorlID: number): Day => dayIn(db, quorlID, unixNow())

/** Whatever changes rooms, stays or rules calls this: the days to come follow when somebody looks at them. */
export const plansChanged = (db: Database, quorlID: number) =>
  db.run('UPDATE workDays SET isStale = 1 WHERE quorlID = ?', quorlID)

/** To be called with every change of rooms, room types, labels and other rules. */
export function rulesChanged(db: Database, quorlID: number) {
  plansChanged(db, quorlID)
  nameStale(db, ['settingGroups'], [quorlID])
}

/**
 * Makes the works of a day, once, and again when something has changed since. What somebody has begun stays as it is.
 * What is past stays as it was. Tells whether there was anything to do.
 */
export function planDay(
  db: Database,
  quorlID: number,
  flavour: Flavour,
  day: Day,
  /** `askedFor` are rooms that somebody wants to be cleaned although it isn't their day. */
  { now = unixNow(), askedFor = new Set<number>() } = {},
): boolean {
  const today = dayIn(db, quorlID, now)
  if (day < today || day > today + daysAhead) return false
  const made = db.get<{ isStale: 0 | 1; hasBegun: 0 | 1 }>(
    'SELECT isStale, hasBegun FROM workDays WHERE quorlID = ? AND flavour = ? AND day = ?',
    quorlID,
    flavour,
    day,
  )
  const place = { quorlID, flavour, day, isToday: day === today, now }
  const begins = place.isToday && !made?.hasBegun
  if (made && !made.isStale && !begins) return false
  if (begins && !isClockSure() && hasBegunLater(db, quorlID, flavour, day)) return false
  // Where nothing can be written, one sees what is known.
  return db.whenPossible(() =>
    db.transaction(() => {
      if (begins && flavour === 'housekeeping') beginDay(db, quorlID, day)
      writeDay(db, place, plannedWorks(db, place, askedFor))
      if (begins && flavour === 'ppm') moveRoundsOn(db, place)
      share(db, place)
      db.run(
        `INSERT INTO workDays (quorlID, flavour, day, hasBegun) VALUES (?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET isStale = 0, hasBegun = excluded.hasBegun`,
        quorlID,
        flavour,
        day,
        place.isToday ? 1 : 0,
      )
    }),
  )
}

const hasBegunLater = (db: Database, quorlID: number, flavour: Flavour, day: Day) =>
  Boolean(
    db.get(
      'SELECT 1 FROM workDays WHERE quorlID = ? AND flavour = ? AND day > ? AND hasBegun = 1',
      quorlID,
      flavour,
      day,
    ),
  )

/**
 * Without a reservation system nobody tells who sleeps in the hotel: then each guest room was used each night. A list of
 * stays tells it for its own day and the next.
 */
export function knowsGuests(db: Database, quorlID: number, today: Day): boolean {
  const list = db.get<{ day: Day | null }>('SELECT day FROM stayLists WHERE quorlID = ?', quorlID)
  if (list && !hasSystem(db, quorlID)) return list.day !== null && list.day >= today - 1
  return Boolean(
    db.get('SELECT 1 FROM workUnits JOIN stays ON unitID = workUnits.ID WHERE quorlID = ? LIMIT 1', quorlID),
  )
}

/** Over night, occupied rooms were slept in, and a new day asks anew who wants to be left alone. */
function beginDay(db: Database, quorlID: number, day: Day) {
  beginQuorlDay(db, quorlID, day)
  const isTold = knowsGuests(db, quorlID, day)
  // The list by which the next days were planned may be too old by now.
  if (!isTold) plansChanged(db, quorlID)
  const rooms = db.all<UnitRow & { wasUsed: 0 | 1 }>(
    `SELECT *, frontOfficeStatus = 'occupied' OR ?2 AND type = 'location' AND roomType = 'room' AND isActive AS wasUsed
     FROM workUnits WHERE quorlID = ?1 AND (wasUsed OR isDnd)`,
    quorlID,
    isTold ? 0 : 1,
  )
  for (const room of rooms) {
    const isUsed = room.wasUsed && !closedState(room)
    const beforeNight = room.frontOfficeStatus === 'occupied' ? null : room.housekeepingStatus
    changeRoom(db, room, {
      isDnd: 0,
      ...(isUsed && { housekeepingStatus: 'dirty', lastUse: day - 1, beforeNight }),
    })
  }
  takeOver(db, quorlID, day)
  takeInspectionsAlong(db, quorlID, day)
  askNoLonger(
    db,
    `EXISTS (SELECT 1 FROM works WHERE ID = entryID AND quorlID = ? AND flavour = 'housekeeping' AND day < ?)`,
    quorlID,
    day,
  )
}

/** Who is at an empty room at midnight goes on with it in the new day: it is cleaned once. What was forgotten is done anew. */
function takeOver(db: Database, quorlID: number, day: Day) {
  const begun = db.all<{ ID: number; unitID: number }>(
    `SELECT works.ID, unitID FROM works JOIN workUnits ON workUnits.ID = unitID
     WHERE works.quorlID = ? AND flavour = 'housekeeping' AND day = ? AND status IN ('in_progress', 'paused')
       AND frontOfficeStatus = 'vacant' AND since >= ?`,
    quorlID,
    day - 1,
    momentOf({ day, seconds: 0 }, timezoneOfQuorl(db, quorlID)) - longestWork,
  )
  if (!begun.length) return
  db.run(
    `DELETE FROM works WHERE quorlID = ? AND flavour = 'housekeeping' AND day = ? AND isHandedOver = 0
       AND unitID IN (SELECT value FROM json_each(?))
       AND NOT EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID)`,
    quorlID,
    day,
    JSON.stringify(begun.map(({ unitID }) => unitID)),
  )
  db.run(
    'UPDATE OR IGNORE works SET day = ?1 WHERE day = ?1 - 1 AND (ID IN (SELECT value FROM json_each(?2)) OR previousID IN (SELECT value FROM json_each(?2)))',
    day,
    JSON.stringify(begun.map(({ ID }) => ID)),
  )
}

/** A room that was cleaned yesterday, and that nobody has used since, is still to be inspected, by whoever is there now. */
function takeInspectionsAlong(db: Database, quorlID: number, day: Day) {
  const left = db.all<{ ID: number }>(
    `UPDATE OR IGNORE works SET day = ?2, flags = trim(replace(',' || flags || ',', ',hasDeparture,', ','), ',')
     WHERE quorlID = ?1 AND flavour = 'housekeeping' AND day = ?2 - 1 AND status = 'open' AND previousID IS NOT NULL
       AND unitID IN (SELECT ID FROM workUnits WHERE housekeepingStatus = 'clean' AND frontOfficeStatus = 'vacant')
     RETURNING ID`,
    quorlID,
    day,
  )
  for (const { ID } of left) giveWork(db, ID, null, { isHandedOver: false })
}

interface RoomRow extends Omit<PlannedRoom, 'isDirty' | 'isAskedFor' | 'stays' | 'lastUse'> {
  roomTypeID: number
  timing: string | null
  isDirty: 0 | 1
  lastUse: number | null
}

function plannedWorks(db: Database, place: DayPlace, askedFor: Set<number>): Planned[] {
  const { quorlID, flavour, day, isToday, now } = place
  const routines = db.all<Routine>(
    'SELECT ID, type, followUpID FROM routines WHERE quorlID = ? AND flavour = ? AND isEnabled = 1 ORDER BY ID',
    quorlID,
    flavour,
  )
  const rules = db.all<Rule & { roomTypeID: number; routineID: number }>(
    `SELECT roomTypeID, routineID, workSettings.ID AS settingID, settingCondition AS condition, priority, credits,
       checklistID
     FROM roomTypes JOIN settingGroups ON roomTypeID = roomTypes.ID JOIN workSettings ON settingGroupID = settingGroups.ID
     WHERE quorlID = ? AND flavour = ? AND isActive = 1
     -- Who leaves or stays comes before who arrives.
     ORDER BY settingCondition = 'checkin'`,
    quorlID,
    flavour,
  )
  const rulesFor = Map.groupBy(rules, ({ roomTypeID, routineID }) => `${roomTypeID} ${routineID}`)
  const rooms = db.all<RoomRow>(
    `SELECT workUnits.ID, roomType, lastUse, roomTypes.ID AS roomTypeID, timing,
       frontOfficeStatus != 'occupied' AND housekeepingStatus IN ('dirty', 'pickup') AS isDirty
     FROM roomTypes JOIN roomTypeUnits ON roomTypeID = roomTypes.ID JOIN workUnits ON workUnits.ID = unitID
     WHERE roomTypes.quorlID = ? AND flavour = ? AND workUnits.isActive = 1
       AND housekeepingStatus NOT IN ('out_of_order', 'out_of_service')
       AND frontOfficeStatus NOT IN ('out_of_order', 'out_of_service')
     ORDER BY sectionID, workUnits.ID`,
    quorlID,
    flavour,
  )
  const labels = readLabels(db, quorlID, flavour)
  const stays = flavour === 'housekeeping' ? readStays(db, quorlID, day) : new Map<number, PlannedStay[]>()
  const isGuessed = flavour === 'housekeeping' && !knowsGuests(db, quorlID, dayIn(db, quorlID, now))
  const anybody: PlannedStay = { arrival: day - 1, departure: day, eta: null, etd: null, pmsLabelIDs: [] }

  return rooms.flatMap(({ roomTypeID, timing, isDirty, lastUse, ...room }) => {
    if (!comesRound(timing, day)) return []
    const wasUsed = isGuessed && room.roomType === 'room' && (isDirty || !isToday)
    const planned = {
      ...room,
      ...(flavour === 'ppm' && { roomType: 'commonArea' as const }),
      isDirty: Boolean(isDirty) && isToday,
      isAskedFor: askedFor.has(room.ID),
      lastUse: lastUse ?? undefined,
      // An old list still knows who stays.
      stays: stays.get(room.ID) ?? (wasUsed ? [anybody] : []),
    }
    const works = routines.flatMap((routine): Planned[] => {
      const place = { routineID: routine.ID, roomTypeID }
      const work = wantedWork(planned, day, place, rulesFor.get(`${roomTypeID} ${routine.ID}`) ?? [], labels)
      return work ? [{ ...work, unitID: room.ID, routine, roomTypeID }] : []
    })
    // Where cleaning is left out for a day, nothing is inspected.
    return works.filter(({ routine }) => {
      const before = routines.find(({ followUpID }) => followUpID === routine.ID)
      return !before || !rulesFor.has(`${roomTypeID} ${before.ID}`) || works.some(one => one.routine === before)
    })
  })
}

function readLabels(db: Database, quorlID: number, flavour: Flavour): PlannedLabel[] {
  const timezone = timezoneOfQuorl(db, quorlID)
  return db
    .all<Record<'activeRoutines' | 'options', string> & { roomTypes: string | null } & PlannedLabel>(
      `SELECT ID, role, createrType, defaultCredits, checklistID, activeRoutines, roomTypes, options
       FROM workLabels WHERE quorlID = ? AND flavour = ? AND activationStatus = 'activated' ORDER BY priority IS NULL, priority, ID`,
      quorlID,
      flavour,
    )
    .map(row => {
      const options = JSON.parse(row.options) as LabelOptions
      const { repeatNextDate } = options
      return {
        ...row,
        options,
        ...(repeatNextDate && { begins: localTime(repeatNextDate, timezone).day }),
        activeRoutines: JSON.parse(row.activeRoutines),
        roomTypes: row.roomTypes && JSON.parse(row.roomTypes),
      }
    })
}

interface StayRow extends Pick<PlannedStay, 'arrival' | 'departure' | 'eta' | 'etd'> {
  unitID: number
  fields: string
}

function readStays(db: Database, quorlID: number, day: Day) {
  const { labelsOf } = pmsMeaning(db, quorlID)
  const rows = db.all<StayRow>(
    `SELECT unitID, arrival, departure, eta, etd, fields FROM workUnits JOIN stays ON unitID = workUnits.ID
     WHERE quorlID = ?1 AND arrival <= ?2 AND departure >= ?2 ORDER BY arrival`,
    quorlID,
    day,
  )
  return Map.groupBy(
    rows.map(({ fields, ...stay }) => ({ ...stay, pmsLabelIDs: labelsOf(JSON.parse(fields)) })),
    ({ unitID }) => unitID,
  )
}

interface DayPlace extends DayToShare {
  isToday: boolean
}

function writeDay(db: Database, place: DayPlace, planned: Planned[]) {
  const { quorlID, flavour, day, isToday, now } = place
  const existing = new Map(
    db
      .all<ExistingWork>(
        `SELECT ID, unitID, routineID, roomTypeID, userID, status, conditions,
           isHandedOver OR EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID) AS isTouched
         FROM works WHERE quorlID = ? AND flavour = ? AND day = ?`,
        quorlID,
        flavour,
        day,
      )
      .map(work => [keyOf(work), work]),
  )
  const places = planned.map(one => ({ ...one, routineID: one.routine.ID }))
  const wanted = new Set(places.map(keyOf))
  for (const [key, work] of existing) {
    // Maintenance that is left over from before is wanted still.
    if (!wanted.has(key) && !work.isTouched && flavour !== 'ppm') db.run('DELETE FROM works WHERE ID = ?', work.ID)
  }

  const states = db.all<RoomNow>(
    `SELECT ID, isDnd, frontOfficeStatus = 'occupied' AS isOccupied, housekeepingStatus = 'dirty' AS isDirty
     FROM workUnits WHERE quorlID = ?`,
    quorlID,
  )
  const stateOf = new Map(states.map(state => [state.ID, state]))
  const isAgain = (work: (typeof places)[number]) =>
    isToday && isToDoAgain(work, existing.get(keyOf(work)), stateOf.get(work.unitID)!)
  const again = new Set(places.filter(isAgain).map(({ unitID }) => unitID))
  const followUps = new Map(places.map(one => [`${one.unitID} ${one.routine.followUpID}`, one]))
  const written = new Map<string, number>()
  const workIDs: number[] = []
  for (const work of places) {
    const { flags, eta, etd, entries } = work
    const conditions = entries.map(({ condition }) => condition)
    const known = existing.get(keyOf(work))
    const columns = { conditions: conditions.join(), flags: flags.join(), eta, etd }
    const { isDnd, isOccupied } = stateOf.get(work.unitID)!
    const isFollowUp = followUps.has(`${work.unitID} ${work.routineID}`)
    const waits =
      isFollowUp || (conditions.includes('checkout') && !conditions.includes('stay') && (!isToday || isOccupied))
    const status: WorkStatus = waits ? 'waiting' : isDnd && isToday ? 'delay' : 'open'
    const redone = again.has(work.unitID) && isRoomWork(work.routine)
    let ID = known?.ID
    if (ID === undefined) {
      const { unitID, routineID, roomTypeID } = work
      ID = db.insert('works', { quorlID, flavour, day, unitID, routineID, roomTypeID, status, ...columns })
    } else {
      const { isTouched, status: before } = known!
      const isWaiting = before === 'open' || before === 'waiting' || before === 'delay'
      const follows = redone || (flavour === 'housekeeping' && isWaiting && !isFollowUp)
      db.update('works', ID, isTouched ? columns : { ...columns, status })
      if (isTouched && follows && status !== before) writeStatus(db, findWork(db, ID)!, status, { time: now })
    }
    written.set(`${work.unitID} ${work.routineID}`, ID)
    workIDs.push(ID)
    writeEntries(db, ID, work, known && !redone && isBegun(known.status))
  }
  weigh(db, workIDs)
  for (const { unitID, routineID } of places) {
    const previous = followUps.get(`${unitID} ${routineID}`)
    if (!previous) continue
    db.run(
      'UPDATE works SET previousID = ? WHERE ID = ?',
      written.get(`${unitID} ${previous.routineID}`)!,
      written.get(`${unitID} ${routineID}`)!,
    )
  }
}

interface RoomNow {
  ID: number
  isDnd: 0 | 1
  isOccupied: 0 | 1
  isDirty: 0 | 1
}

const isRoomWork = ({ type }: Routine) => type === 'housekeeping' || type === 'inspection'

/** The room was cleaned for a guest who stays, and now she leaves; or somebody has used it since. */
function isToDoAgain({ routine, flags, entries }: Planned, known: ExistingWork | undefined, room: RoomNow): boolean {
  if (!known || !isFinished(known.status) || routine.type !== 'housekeeping' || isAdditional({ flags })) return false
  const leaves = entries.some(({ condition }) => condition === 'checkout') && !known.conditions.includes('checkout')
  return leaves || Boolean(room.isDirty && !room.isOccupied)
}

/** What somebody has switched on or off by hand stays so, and nobody's list changes while she goes through it. */
function writeEntries(db: Database, workID: number, { entries }: WantedWork, isBegun = false) {
  db.run(
    'DELETE FROM workEntries WHERE workID = ? AND condition NOT IN (SELECT value FROM json_each(?))',
    workID,
    JSON.stringify(entries.map(({ condition }) => condition)),
  )
  const kept = isBegun
    ? db.all<Pick<Rule, 'condition'>>('SELECT condition FROM workEntries WHERE workID = ?', workID)
    : []
  for (const { condition, settingID, checklistID, priority, credits, labels } of entries) {
    if (kept.some(one => one.condition === condition)) continue
    const { ID: entryID } = db.get<{ ID: number }>(
      `INSERT INTO workEntries (workID, condition, settingID, checklistID, priority, credits) VALUES (?, ?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET settingID = excluded.settingID, checklistID = excluded.checklistID,
         priority = excluded.priority, credits = excluded.credits RETURNING ID`,
      workID,
      condition,
      settingID,
      checklistID,
      priority,
      credits,
    )!
    db.run("DELETE FROM labelsOfEntries WHERE entryID = ? AND choice = 'rules'", entryID)
    for (const label of labels) {
      db.run(
        'INSERT OR IGNORE INTO labelsOfEntries (entryID, labelID, checklistID, credits) VALUES (?, ?, ?, ?)',
        entryID,
        label.labelID,
        label.checklistID,
        label.credits,
      )
    }
  }
}

/** The day begins for everybody, whether somebody looks or not: for one quorl at a time, as long as there is one. */
export function planToday(db: Database): boolean {
  const modules = db.all<{ quorlID: number; flavour: Flavour }>('SELECT quorlID, flavour FROM workModules')
  return modules.some(({ quorlID, flavour }) => planDay(db, quorlID, flavour, todayIn(db, quorlID)))
}
