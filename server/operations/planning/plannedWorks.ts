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

interface RoomRow extends Omit<PlannedRoom, 'isDirty' | 'isRequested' | 'stays' | 'lastUse'> {
  roomTypeID: number
  timing: string | null
  isDirty: 0 | 1
  lastUse: number | null
}

export function plannedWorks(db: Database, dayToPlan: DayToPlan, requestedUnits: Set<number>): PlannedRoomWork[] {
  const { quorlID, flavour, day, isToday, now } = dayToPlan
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
     -- Departures and stays come before arrivals.
     ORDER BY settingCondition = 'checkin'`,
    quorlID,
    flavour,
  )
  const rulesFor = Map.groupBy(rules, ({ roomTypeID, routineID }) => `${roomTypeID} ${routineID}`)
  const rooms = db.all<RoomRow>(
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
  const labels = readLabels(db, quorlID, flavour)
  const stays = flavour === 'housekeeping' ? readStays(db, quorlID, day) : new Map<number, PlannedStay[]>()
  const areGuestsUnknown = flavour === 'housekeeping' && !knowsGuests(db, quorlID, dayIn(db, quorlID, now))
  const unknownGuest: PlannedStay = { arrival: day - 1, departure: day, eta: null, etd: null, pmsLabelIDs: [] }

  return rooms.flatMap(({ roomTypeID, timing, isDirty, lastUse, ...room }) => {
    if (!isDueOn(timing, day)) return []
    const wasUsed = areGuestsUnknown && room.roomType === 'room' && (isDirty || !isToday)
    const planned = {
      ...room,
      ...(flavour === 'ppm' && { roomType: 'commonArea' as const }),
      isDirty: Boolean(isDirty) && isToday,
      isRequested: requestedUnits.has(room.ID),
      lastUse: lastUse ?? undefined,
      // Even an outdated list still contains the guests who stay. For other rooms that were used, assume a guest who
      // leaves today.
      stays: stays.get(room.ID) ?? (wasUsed ? [unknownGuest] : []),
    }
    const works = routines.flatMap((routine): PlannedRoomWork[] => {
      const settingGroup = { routineID: routine.ID, roomTypeID }
      const work = wantedWork(planned, day, settingGroup, rulesFor.get(`${roomTypeID} ${routine.ID}`) ?? [], labels)
      return work ? [{ ...work, unitID: room.ID, routine, roomTypeID }] : []
    })
    // If a room isn't cleaned on this day, it isn't inspected either.
    return works.filter(({ routine }) => {
      const previousRoutine = routines.find(({ followUpID }) => followUpID === routine.ID)
      return (
        !previousRoutine ||
        !rulesFor.has(`${roomTypeID} ${previousRoutine.ID}`) ||
        works.some(work => work.routine === previousRoutine)
      )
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
        ...(repeatNextDate && { firstDay: localTime(repeatNextDate, timezone).day }),
        activeRoutines: JSON.parse(row.activeRoutines),
        roomTypes: row.roomTypes && JSON.parse(row.roomTypes),
      }
    })
}

interface StayRow extends Omit<PlannedStay, 'pmsLabelIDs'> {
  unitID: number
  fields: string
}

function readStays(db: Database, quorlID: number, day: Day) {
  const { labelsOf } = pmsInterpreter(db, quorlID)
  const rows = db.all<StayRow>(
    `SELECT unitID, arrival, departure, eta, etd, traces, fields FROM workUnits JOIN stays ON unitID = workUnits.ID
     WHERE quorlID = ?1 AND arrival <= ?2 AND departure >= ?2 ORDER BY arrival`,
    quorlID,
    day,
  )
  return Map.groupBy(
    rows.map(({ fields, ...stay }) => ({ ...stay, pmsLabelIDs: labelsOf(JSON.parse(fields)) })),
    ({ unitID }) => unitID,
  )
}
