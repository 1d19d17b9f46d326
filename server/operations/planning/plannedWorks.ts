import type { Day } from '../../../api/time/days.ts'
import type { LabelOptions } from '../../../api/operations/works/labels.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { localTime } from '../../core/time/localTime.ts'
import { pmsInterpreter } from '../works/pmsInterpreter.ts'
import { knowsGuests } from './beginDay.ts'
import { dayIn } from '../works/days.ts'
import { isDueOn } from './maintenanceRounds.ts'
import type { DayToDistribute } from './distributeWorks.ts'
import {
  wantedWork,
  type PlannedLabel,
  type PlannedRoom,
  type PlannedStay,
  type Rule,
  type WantedWork,
} from './wantedWorks.ts'

export interface DayToPlan extends DayToDistribute {
  isToday: boolean
}

export interface Routine {
  ID: number
  type: string
  followUpID: number | null
}

/** The planned work of one workflow, such as cleaning, in one room. */
export interface PlannedRoomWork extends WantedWork {
  unitID: number
  routine: Routine
  roomTypeID: number
}

interface RoomRow extends Pick<PlannedRoom, 'ID' | 'roomType'> {
  roomTypeID: number
  /** The schedule of the maintenance as JSON. */
  timing: string | null
  isDirty: 0 | 1
  lastUse: number | null
}

/** Returns the works that a day should have, according to the guests, the rules and the labels. */
export function plannedWorks(db: Database, dayToPlan: DayToPlan, requestedUnits: Set<number>): PlannedRoomWork[] {
  const { quorlID, flavour, day, now } = dayToPlan
  const routines = db.all<Routine>(
    'SELECT ID, type, followUpID FROM routines WHERE quorlID = ? AND flavour = ? AND isEnabled = 1 ORDER BY ID',
    quorlID,
    flavour,
  )
  const rules = readRules(db, quorlID, flavour)
  const rooms = readRooms(db, dayToPlan)
  const labels = readLabels(db, quorlID, flavour)
  const stays = flavour === 'housekeeping' ? readStays(db, quorlID, day) : new Map<number, PlannedStay[]>()
  const areGuestsKnown = flavour === 'ppm' || knowsGuests(db, quorlID, dayIn(db, quorlID, now))

  const dayWorks: PlannedRoomWork[] = []
  for (const room of rooms) {
    const { ID: unitID, roomTypeID, timing } = room
    if (!isDueOn(timing, day)) continue
    const plannedRoom: PlannedRoom = {
      ID: unitID,
      // Maintenance doesn't depend on guests, like the cleaning of common areas.
      roomType: flavour === 'ppm' ? 'commonArea' : room.roomType,
      isDirty: dayToPlan.isToday && Boolean(room.isDirty),
      isRequested: requestedUnits.has(unitID),
      lastUse: room.lastUse ?? undefined,
      // Even an outdated list still contains the guests who stay.
      stays: stays.get(unitID) ?? (areGuestsKnown ? [] : assumedStays(room, dayToPlan)),
    }

    const roomWorks: PlannedRoomWork[] = []
    for (const routine of routines) {
      const routineRules = rules.get(ruleKey(roomTypeID, routine.ID)) ?? []
      const work = wantedWork(plannedRoom, day, { routineID: routine.ID, roomTypeID }, routineRules, labels)
      if (work) roomWorks.push({ ...work, unitID, routine, roomTypeID })
    }

    // If a room isn't cleaned on this day, it isn't inspected either.
    const possibleWorks = roomWorks.filter(({ routine }) => {
      const previousRoutine = routines.find(({ followUpID }) => followUpID === routine.ID)
      if (!previousRoutine || !rules.has(ruleKey(roomTypeID, previousRoutine.ID))) return true
      return roomWorks.some(work => work.routine === previousRoutine)
    })
    dayWorks.push(...possibleWorks)
  }
  return dayWorks
}

/** If it isn't known who is in a room, assumes a guest who leaves on this day, unless the room is clean. */
function assumedStays({ roomType, isDirty }: RoomRow, { day, isToday }: DayToPlan): PlannedStay[] {
  const isUsed = roomType === 'room' && (isDirty || !isToday)
  return isUsed ? [{ arrival: day - 1, departure: day, eta: null, etd: null, pmsLabelIDs: [] }] : []
}

const ruleKey = (roomTypeID: number, routineID: number) => `${roomTypeID} ${routineID}`

/** Returns the rules by `ruleKey()`. */
function readRules(db: Database, quorlID: number, flavour: Flavour): Map<string, Rule[]> {
  const rules = db.all<Rule & { roomTypeID: number; routineID: number }>(
    `SELECT roomTypeID, routineID, workSettings.ID AS settingID, settingCondition AS condition, priority, credits,
       checklistID
     FROM roomTypes JOIN settingGroups ON roomTypeID = roomTypes.ID JOIN workSettings ON settingGroupID = settingGroups.ID
     WHERE quorlID = ? AND flavour = ? AND isActive = 1
     -- Departures and stays come before arrivals.
     ORDER BY settingCondition = 'checkin'`,
    quorlID,
    flavour,
  )
  return Map.groupBy(rules, ({ roomTypeID, routineID }) => ruleKey(roomTypeID, routineID))
}

/** Returns the rooms or machines that are in use. Each is listed once for each of its types. */
const readRooms = (db: Database, { quorlID, flavour, day }: DayToPlan) =>
  db.all<RoomRow>(
    `SELECT workUnits.ID, roomType, roomTypes.ID AS roomTypeID, timing,
       -- The current stay counts, too.
       max(lastUse, coalesce((SELECT max(departure) FROM stays WHERE unitID = workUnits.ID AND arrival < ?3), 0)) AS lastUse,
       frontOfficeStatus != 'occupied' AND housekeepingStatus IN ('dirty', 'pickup') AS isDirty
     FROM roomTypes JOIN roomTypeUnits ON roomTypeID = roomTypes.ID JOIN workUnits ON workUnits.ID = unitID
     WHERE roomTypes.quorlID = ?1 AND flavour = ?2 AND workUnits.isActive = 1
       AND housekeepingStatus NOT IN ('out_of_order', 'out_of_service')
       AND frontOfficeStatus NOT IN ('out_of_order', 'out_of_service')
     ORDER BY sectionID, workUnits.ID`,
    quorlID,
    flavour,
    day,
  )

/** The row of a label. Its lists and options are stored as JSON. */
interface LabelRow extends Omit<PlannedLabel, 'options' | 'activeRoutines' | 'roomTypes' | 'firstDay'> {
  options: string
  activeRoutines: string
  roomTypes: string | null
}

function readLabels(db: Database, quorlID: number, flavour: Flavour): PlannedLabel[] {
  const timezone = timezoneOfQuorl(db, quorlID)
  const rows = db.all<LabelRow>(
    `SELECT ID, role, createrType, defaultCredits, checklistID, activeRoutines, roomTypes, options
     FROM workLabels WHERE quorlID = ? AND flavour = ? AND activationStatus = 'activated' ORDER BY priority IS NULL, priority, ID`,
    quorlID,
    flavour,
  )
  return rows.map(row => {
    const options = JSON.parse(row.options) as LabelOptions
    const { repeatNextDate } = options
    return {
      ...row,
      options,
      firstDay: repeatNextDate ? localTime(repeatNextDate, timezone).day : undefined,
      activeRoutines: JSON.parse(row.activeRoutines),
      roomTypes: row.roomTypes && JSON.parse(row.roomTypes),
    }
  })
}

interface StayRow extends Omit<PlannedStay, 'pmsLabelIDs'> {
  unitID: number
  fields: string
}

/** Returns the stays of a day by room. */
function readStays(db: Database, quorlID: number, day: Day): Map<number, PlannedStay[]> {
  const { labelsOf } = pmsInterpreter(db, quorlID)
  const rows = db.all<StayRow>(
    `SELECT unitID, arrival, departure, eta, etd, traces, fields FROM workUnits JOIN stays ON unitID = workUnits.ID
     WHERE quorlID = ?1 AND arrival <= ?2 AND departure >= ?2 ORDER BY arrival`,
    quorlID,
    day,
  )
  const stays = rows.map(({ fields, ...stay }) => ({ ...stay, pmsLabelIDs: labelsOf(JSON.parse(fields)) }))
  return Map.groupBy(stays, ({ unitID }) => unitID)
}
