import type { Day } from '../../../api/time/days.ts'
import { known, type Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { momentOf } from '../../core/time/localTime.ts'
import { breaksBetween } from '../../operations/times/breaks.ts'
import { planOf } from '../../operations/works/quorlDays.ts'
import { reopened, type PastWork } from './jobs.ts'
import { sumWorks, type PastDay } from './sumWorks.ts'

/** The columns of quorlDays that are figures. */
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

/** What a day came to, as far as it has come. */
export function countDay(db: Database, quorlID: number, day: Day) {
  const timezone = timezoneOfQuorl(db, quorlID)
  const [start, end] = [day, day + 1].map(one => momentOf({ day: one, seconds: 0 }, timezone)) as [number, number]
  const kept = known(
    db.get<Record<RoomCount, number>>(
      `SELECT ${roomCounts.join()} FROM quorlDays WHERE quorlID = ? AND day = ?`,
      quorlID,
      day,
    )!,
  )
  const past = readDay(db, quorlID, day, start, end)
  const happened = whatHappened(db, quorlID, start, end, past.works)
  const rooms: Partial<Record<RoomCount, number>> = {
    ...planOf(db, quorlID, day),
    ...kept,
    ...happened,
    // Nobody knows any more how many rooms there were on a day that has been counted before.
    rooms: kept.rooms ?? happened.rooms,
  }
  return { rooms, ...sumWorks(past) }
}

/**
 * Whether somebody stayed is known by who came or left last, else by who did so next, and else by the room as it is.
 * What was reopened had only been called clean, or inspected.
 */
const whatHappened = (db: Database, quorlID: number, start: number, end: number, works: PastWork[]) =>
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
         -- One that was closed later was still in use.
         AND (isActive = 1 OR EXISTS (SELECT 1 FROM roomEvents WHERE unitID = workUnits.ID AND createTime >= ?2))
       GROUP BY workUnits.ID)`,
    quorlID,
    start,
    end,
    JSON.stringify(reopened(works, 'clean')),
    JSON.stringify(reopened(works, 'inspect')),
  )!

function readDay(db: Database, quorlID: number, day: Day, start: number, end: number): PastDay {
  const works = db.all<Omit<PastWork, 'changes' | 'holders'>>(
    `SELECT works.ID, unitID, type AS routineType, status, conditions, flags, credits
     FROM works JOIN routines ON routines.ID = routineID
     WHERE works.quorlID = ? AND works.flavour = 'housekeeping' AND day = ?`,
    quorlID,
    day,
  )
  const IDs = JSON.stringify(works.map(({ ID }) => ID))
  /** Rows that belong to works, in their order. */
  function ofWorks<Row>(sql: string) {
    const rows = db.all<Row & { workID: number }>(`${sql} ORDER BY workID, ID`, IDs)
    return Map.groupBy(rows, ({ workID }) => workID)
  }
  const among = 'workID IN (SELECT value FROM json_each(?))'
  const changes = ofWorks<PastWork['changes'][number]>(
    `SELECT workID, newStatus, userID, conditions, createTime FROM workChanges WHERE ${among}`,
  )
  const holders = ofWorks<PastWork['holders'][number]>(
    `SELECT workID, userID, createTime FROM workAssignments WHERE ${among}`,
  )
  const departures = db.all<{ unitID: number; createTime: number }>(
    `SELECT unitID, createTime FROM workUnits JOIN roomEvents ON unitID = workUnits.ID
     WHERE quorlID = ? AND event = 'left' AND createTime >= ? AND createTime < ? ORDER BY createTime`,
    quorlID,
    start,
    end,
  )
  return {
    works: works.map(work => ({
      ...work,
      changes: changes.get(work.ID) ?? [],
      // Who had it only before the day began didn't have it on this day.
      holders: (holders.get(work.ID) ?? []).filter((_, at, all) => (all[at + 1]?.createTime ?? end) > start),
    })),
    departures: Map.groupBy(departures, ({ unitID }) => unitID),
    breaks: breaksBetween(db, quorlID, start, end),
    results: ofWorks(`SELECT * FROM inspectionResults WHERE ${among}`),
    labels: ofWorks(
      `SELECT workID, labelID, labelsOfEntries.credits, workEntries.ID
       FROM workEntries JOIN labelsOfEntries ON entryID = workEntries.ID WHERE ${among} AND choice != 'off'`,
    ),
  }
}
