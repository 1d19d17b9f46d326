import type { Day } from '../../../api/time/days.ts'
import type { FrontOfficeStatus, HousekeepingStatus } from '../../../api/roomStates.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { WorkStatus } from '../../../api/operations/works/steps.ts'
import type { Database } from '../../core/data/database.ts'

export interface UnitRow {
  ID: number
  quorlID: number
  type: 'location' | 'asset'
  objID: number
  name: string
  roomType: 'room' | 'commonArea'
  sectionID: number | null
  isActive: 0 | 1
  housekeepingStatus: HousekeepingStatus
  frontOfficeStatus: FrontOfficeStatus
  isDnd: 0 | 1
  isShared: 0 | 1
  lastUse: Day | null
  /** The room's status before the last night, if it isn't known whether the room was used in that night. */
  beforeNight: HousekeepingStatus | null
  /**
   * When the room last became dirty during the day, because a user said so or a guest left unexpectedly. A "done" that
   * was tapped before that time may still arrive: the room stays dirty.
   */
  dirtyAgain: number | null
}

export interface WorkRow {
  ID: number
  quorlID: number
  flavour: Flavour
  day: Day
  /** The day on which maintenance was originally due, if it has moved to a later day since. */
  planned: Day | null
  unitID: number
  routineID: number
  roomTypeID: number
  previousID: number | null
  userID: number | null
  /** Whether a user chose the assignee, instead of the automatic assignment. */
  isHandedOver: 0 | 1
  status: WorkStatus
  /** Unix seconds of the last status change. This time never goes back: see `latestSince()`. */
  since: number | null
  conditions: string
  flags: string
  priority: number | null
  credits: number
  eta: number | null
  etd: number | null
  routineType: string
  /** Whether another work depends on this one, as an inspection does on a cleaning. */
  isFollowed: 0 | 1
}

export const isFollowedSql = 'EXISTS (SELECT 1 FROM works AS next WHERE next.previousID = works.ID)'
const selectWorksSql = `SELECT works.*, routines.type AS routineType, ${isFollowedSql} AS isFollowed
  FROM works JOIN routines ON routines.ID = routineID`

export const findWork = (db: Database, ID: number) => db.get<WorkRow>(`${selectWorksSql} WHERE works.ID = ?`, ID)

export const followUpOf = (db: Database, ID: number) => db.get<WorkRow>(`${selectWorksSql} WHERE previousID = ?`, ID)

export const worksOfDay = (db: Database, quorlID: number, flavour: Flavour, day: Day) =>
  db.all<WorkRow>(
    `${selectWorksSql} WHERE works.quorlID = ? AND works.flavour = ? AND day = ? ORDER BY unitID`,
    quorlID,
    flavour,
    day,
  )

/**
 * Returns the user's works of a day, the unassigned ones, and those of the day before that the user still has in
 * progress, if they changed after `inProgressSince`.
 */
export const worksFor = (
  db: Database,
  userID: number,
  quorlIDs: number[],
  flavour: Flavour,
  day: Day,
  inProgressSince: number | null = null,
) =>
  db.all<WorkRow>(
    `${selectWorksSql} WHERE works.quorlID IN (SELECT value FROM json_each(?1)) AND works.flavour = ?2
       AND (day = ?3 AND (userID = ?4 OR userID IS NULL)
         OR day = ?3 - 1 AND userID = ?4 AND status IN ('in_progress', 'paused') AND since >= ?5)
     ORDER BY unitID`,
    JSON.stringify(quorlIDs),
    flavour,
    day,
    userID,
    inProgressSince,
  )

/** Returns the works in a room on this day, in the order in which they are done. */
export const worksInRoom = (db: Database, unitID: number, day: Day) =>
  db.all<WorkRow>(
    `${selectWorksSql} WHERE unitID = ? AND day = ? ORDER BY previousID IS NOT NULL, works.ID`,
    unitID,
    day,
  )

export const findUnit = (db: Database, ID: number) => db.get<UnitRow>('SELECT * FROM workUnits WHERE ID = ?', ID)

export const readUnits = (db: Database, IDs: Iterable<number>) =>
  db.all<UnitRow>(
    'SELECT * FROM workUnits WHERE ID IN (SELECT value FROM json_each(?))',
    JSON.stringify([...new Set(IDs)]),
  )

export const workRef = ({ ID }: Pick<WorkRow, 'ID'>) => ({ kind: 'workGroup', ID, dayID: 0 })
