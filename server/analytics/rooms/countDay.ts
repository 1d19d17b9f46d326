import type { Day } from '../../../api/time/days.ts'
import { omitNulls, type Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { toUnixTime } from '../../core/time/localTime.ts'
import { breaksBetween } from '../../operations/times/breaks.ts'
import { plannedCountsOf } from '../../operations/works/quorlDays.ts'
import { reopenedRooms, type PastWork } from './jobs.ts'
import { sumWorks, type PastDay } from './sumWorks.ts'

/** The metrics among the columns of the table `quorlDays`. */
export const roomCounts = [
  'rooms',
  'checkins',
  'stayovers',
  'checkouts',
  'cleanRooms',
  'inspectedRooms',
  'checkoutsToClean',
  'stayoversToClean',
  'previousToClean',
  'checkoutsToInspect',
  'stayoversToInspect',
  'previousToInspect',
] as const
export type RoomCount = (typeof roomCounts)[number]

/** Calculates the room metrics of a day from its events. If the day isn't over, they are preliminary. */
export function countDay(db: Database, quorlID: number, day: Day) {
  const timezone = timezoneOfQuorl(db, quorlID)
  const start = toUnixTime({ day, seconds: 0 }, timezone)
  const end = toUnixTime({ day: day + 1, seconds: 0 }, timezone)

  const storedCounts = loadStoredCounts(db, quorlID, day)
  const pastDay = loadPastDay(db, quorlID, day, start, end)
  const eventCounts = countRoomEvents(db, quorlID, start, end, pastDay.works)
  const rooms: Partial<Record<RoomCount, number>> = {
    // Until the plan of the day is stored, the current one counts.
    ...plannedCountsOf(db, quorlID, day),
    ...storedCounts,
    // Events may become known late, so their new counts replace the stored ones.
    ...eventCounts,
    // The number of rooms can't be reconstructed later, so keep the first count.
    rooms: storedCounts.rooms ?? eventCounts.rooms,
  }

  const { people, labels } = sumWorks(pastDay)
  return { rooms, people, labels }
}

/** Returns the room metrics of a day that are stored already. */
function loadStoredCounts(db: Database, quorlID: number, day: Day): Partial<Record<RoomCount, number>> {
  const row = db.get<Record<RoomCount, number>>(
    `SELECT ${roomCounts.join()} FROM quorlDays WHERE quorlID = ? AND day = ?`,
    quorlID,
    day,
  )!
  return omitNulls(row)
}

/**
 * Counts the rooms by what happened there on a day. Whether a guest stayed is known from the last arrival or departure
 * before the end of the day, otherwise from the next one after it, otherwise from the current state of the room. Rooms
 * that were reopened count neither as cleaned nor as inspected.
 */
const countRoomEvents = (db: Database, quorlID: number, start: number, end: number, works: PastWork[]) =>
  db.get<Record<'rooms' | 'checkins' | 'stayovers' | 'checkouts' | 'cleanRooms' | 'inspectedRooms', number>>(
    `SELECT count(*) FILTER (WHERE isActive) AS rooms, count(*) FILTER (WHERE hasCome) AS checkins,
       count(*) FILTER (WHERE hasStayed) AS stayovers, count(*) FILTER (WHERE hasLeft) AS checkouts,
       count(*) FILTER (WHERE isClean) AS cleanRooms, count(*) FILTER (WHERE isInspected) AS inspectedRooms
     FROM (
       SELECT isActive, max(event = 'came') AS hasCome, max(event = 'left') AS hasLeft,
         max(event = 'clean') AND workUnits.ID NOT IN (SELECT value FROM json_each(?4)) AS isClean,
         max(event = 'inspected') AND workUnits.ID NOT IN (SELECT value FROM json_each(?5)) AS isInspected,
         coalesce(
           (SELECT event = 'came' AND createTime < ?2 FROM roomEvents
            WHERE unitID = workUnits.ID AND event IN ('came', 'left') AND createTime < ?3
            ORDER BY createTime DESC, ID DESC LIMIT 1),
           (SELECT event = 'left' FROM roomEvents
            WHERE unitID = workUnits.ID AND event IN ('came', 'left') AND createTime >= ?3
            ORDER BY createTime, ID LIMIT 1),
           frontOfficeStatus = 'occupied') AS hasStayed
       FROM workUnits LEFT JOIN roomEvents ON unitID = workUnits.ID AND createTime >= ?2 AND createTime < ?3
       WHERE quorlID = ?1 AND type = 'location' AND roomType = 'room'
         -- Rooms that were deactivated later were still in use on that day.
         AND (isActive = 1 OR EXISTS (SELECT 1 FROM roomEvents WHERE unitID = workUnits.ID AND createTime >= ?2))
       GROUP BY workUnits.ID)`,
    quorlID,
    start,
    end,
    JSON.stringify(reopenedRooms(works, 'clean')),
    JSON.stringify(reopenedRooms(works, 'inspect')),
  )!

/** Loads everything from which the metrics of a day are calculated. `start` and `end` are in Unix seconds. */
function loadPastDay(db: Database, quorlID: number, day: Day, start: number, end: number): PastDay {
  const works = db.all<Omit<PastWork, 'changes' | 'assignments'>>(
    `SELECT works.ID, unitID, type AS routineType, status, conditions, flags, credits
     FROM works JOIN routines ON routines.ID = routineID
     WHERE works.quorlID = ? AND works.flavour = 'housekeeping' AND day = ?`,
    quorlID,
    day,
  )
  const IDs = JSON.stringify(works.map(({ ID }) => ID))
  /** Returns the rows of each work item in chronological order. */
  function loadByWork<Row>(sql: string) {
    const rows = db.all<Row & { workID: number }>(`${sql} ORDER BY workID, ID`, IDs)
    return Map.groupBy(rows, ({ workID }) => workID)
  }
  const isSelectedSql = 'workID IN (SELECT value FROM json_each(?))'
  const changes = loadByWork<PastWork['changes'][number]>(
    `SELECT workID, newStatus, userID, conditions, createTime FROM workChanges WHERE ${isSelectedSql}`,
  )
  const assignments = loadByWork<PastWork['assignments'][number]>(
    `SELECT workID, userID, createTime FROM workAssignments WHERE ${isSelectedSql}`,
  )
  const departures = db.all<{ unitID: number; createTime: number }>(
    `SELECT unitID, createTime FROM workUnits JOIN roomEvents ON unitID = workUnits.ID
     WHERE quorlID = ? AND event = 'left' AND createTime >= ? AND createTime < ? ORDER BY createTime`,
    quorlID,
    start,
    end,
  )
  function assignmentsSinceStart(workID: number) {
    const workAssignments = assignments.get(workID) ?? []
    // Leave out assignees who had lost the work item before the day began.
    return workAssignments.filter((_, index) => {
      const nextAssignment = workAssignments[index + 1]
      return (nextAssignment?.createTime ?? end) > start
    })
  }

  return {
    works: works.map(work => ({
      ...work,
      changes: changes.get(work.ID) ?? [],
      assignments: assignmentsSinceStart(work.ID),
    })),
    departures: Map.groupBy(departures, ({ unitID }) => unitID),
    breaks: breaksBetween(db, quorlID, start, end),
    results: loadByWork(`SELECT * FROM inspectionResults WHERE ${isSelectedSql}`),
    labels: loadByWork(
      `SELECT workID, labelID, labelsOfEntries.credits, workEntries.ID
       FROM workEntries JOIN labelsOfEntries ON entryID = workEntries.ID WHERE ${isSelectedSql} AND choice != 'off'`,
    ),
  }
}
