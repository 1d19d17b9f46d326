import type { Day } from '../../../api/days.ts'
import type { Flavour } from '../../../api/works/rooms.ts'
import type { WorkStatus } from '../../../api/works/steps.ts'
import { nextTurn } from '../../core/aside/nextTurn.ts'
import type { Database } from '../../core/data/database.ts'
import { isFollowed } from '../rows.ts'

/** A work of the past as reports tell it. */
export interface ReportedWork {
  ID: number
  day: Day
  unit: string
  /** What is done with a machine. */
  task: string | null
  routineID: number
  /** Its words for the same state differ. */
  routineType: string
  conditions: string
  flags: string
  workStatus: WorkStatus
  userID: number | null
  credits: number
  isFollowed: 0 | 1
  /** Of the last time that whoever has it was at it. */
  startTime: number | null
  endTime: number | null
}

/** The works of some days in a row, one day at a time; in between others have their answers. */
export async function* worksBetween(db: Database, quorlID: number, flavour: Flavour, from: Day, to: Day) {
  const days = db.all<{ day: Day }>(
    'SELECT DISTINCT day FROM works WHERE quorlID = ? AND flavour = ? AND day BETWEEN ? AND ? ORDER BY day',
    quorlID,
    flavour,
    from,
    to,
  )
  for (const { day } of days) {
    const works = db.all<ReportedWork>(
      `SELECT begun.*, (SELECT min(createTime) FROM workChanges
           WHERE workID = begun.ID AND createTime >= startTime AND newStatus IN ('done', 'inspection_pending')) AS endTime
       FROM (SELECT works.ID, day, unitID, workUnits.name AS unit, routineID, routines.type AS routineType, conditions,
           flags, status AS workStatus, userID, credits, ${isFollowed} AS isFollowed,
           (SELECT name FROM roomTypes WHERE ID = works.roomTypeID) AS task,
           (SELECT max(createTime) FROM workChanges WHERE workID = works.ID AND newStatus = 'in_progress'
              AND createTime >= (SELECT createTime FROM workAssignments WHERE workID = works.ID ORDER BY ID DESC LIMIT 1)) AS startTime
         FROM works JOIN workUnits ON workUnits.ID = unitID JOIN routines ON routines.ID = routineID
         WHERE works.quorlID = ? AND works.flavour = ? AND day = ?) AS begun
       ORDER BY unitID, routineID`,
      quorlID,
      flavour,
      day,
    )
    yield { day, works }
    await nextTurn()
  }
}

/** In minutes; nothing while it isn't finished. */
export const minutesOf = ({ startTime, endTime }: ReportedWork): number | null =>
  startTime && endTime ? Math.round((endTime - startTime) / 60) : null
