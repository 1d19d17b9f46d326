import type { Day } from '../../api/days.ts'
import type { Database } from '../core/data/database.ts'
import { timezoneOfQuorl } from '../core/house/people.ts'
import { localTime, momentOf } from '../core/time/localTime.ts'
import { unixNow } from '../core/time/time.ts'

/** A hotel's day begins. Those through which the server slept are written, too. */
export function beginQuorlDay(db: Database, quorlID: number, today: Day) {
  const last = db.get<{ day: Day | null }>('SELECT max(day) AS day FROM quorlDays WHERE quorlID = ?', quorlID)!.day
  for (let day = last === null ? today : last + 1; day <= today; day++) db.insert('quorlDays', { quorlID, day })
}

const worksOf = (type: string) =>
  ['checkout', 'stay', 'previous'].map(reason => `count(*) FILTER (WHERE type = '${type}' AND reason = '${reason}')`)

/** Keeps what is to be done on a day, once: guests who come and go change it afterwards. */
export const keepPlan = (db: Database, quorlID: number, day: Day) =>
  db.run(
    `UPDATE quorlDays SET (
       checkoutsToClean, stayoversToClean, previousToClean, checkoutsToInspect, stayoversToInspect, previousToInspect
     ) = (
       SELECT ${[...worksOf('housekeeping'), ...worksOf('inspection')].join()}
       FROM (
         SELECT type, CASE
             WHEN conditions LIKE '%checkout%' THEN iif(flags LIKE '%hasDeparture%', 'checkout', 'previous')
             WHEN conditions LIKE '%stay%' THEN 'stay' END AS reason
         FROM works JOIN routines ON routines.ID = routineID
         WHERE works.quorlID = ?1 AND works.flavour = 'housekeeping' AND day = ?2
           AND flags NOT LIKE '%miniWork%' AND flags NOT LIKE '%isRefresh%')
       HAVING count(*) > 0)
     WHERE quorlID = ?1 AND day = ?2 AND checkoutsToClean IS NULL`,
    quorlID,
    day,
  )

/** Something has happened in a room. Where one hears of it late, the days since then are counted again. */
export function countAnew(db: Database, quorlID: number, time: number) {
  const timezone = timezoneOfQuorl(db, quorlID)
  const { day } = localTime(time, timezone)
  db.run('UPDATE quorlDays SET checkins = NULL WHERE quorlID = ? AND day >= ? AND checkins IS NOT NULL', quorlID, day)
}

/** Counts what one day came to that is over. Tells whether there was any. */
export function countNextDay(db: Database): boolean {
  const now = unixNow()
  const next = db
    .all<{ quorlID: number; timezone: string; day: Day }>(
      `SELECT quorlID, timezone, min(day) AS day FROM quorlDays JOIN quorls ON quorls.ID = quorlID
       WHERE checkins IS NULL GROUP BY quorlID`,
    )
    .find(({ timezone, day }) => day < localTime(now, timezone).day)
  if (!next) return false
  const { quorlID, timezone, day } = next
  return db.whenPossible(() =>
    db.transaction(() => {
      // Where nobody has cleaned anything.
      keepPlan(db, quorlID, day)
      db.run(
        `UPDATE quorlDays SET (rooms, checkins, stayovers, checkouts, cleanRooms, inspectedRooms) = (
           SELECT coalesce(quorlDays.rooms, count(*)),
             count(*) FILTER (WHERE hasCome), count(*) FILTER (WHERE hasStayed), count(*) FILTER (WHERE hasLeft),
             count(*) FILTER (WHERE isClean), count(*) FILTER (WHERE isInspected)
           FROM (
             SELECT max(event = 'came') AS hasCome, max(event = 'left') AS hasLeft,
               max(event IN ('clean', 'inspected')) AS isClean, max(event = 'inspected') AS isInspected,
               -- Guests who came before all this was kept are known by their room alone.
               coalesce(
                 (SELECT event = 'came' AND createTime < ?3 FROM roomEvents
                  WHERE unitID = workUnits.ID AND event IN ('came', 'left') AND createTime < ?4
                  ORDER BY createTime DESC, ID DESC LIMIT 1),
                 frontOfficeStatus = 'occupied') AS hasStayed
             FROM workUnits LEFT JOIN roomEvents ON unitID = workUnits.ID AND createTime >= ?3 AND createTime < ?4
             WHERE quorlID = ?1 AND type = 'location' AND roomType = 'room' AND isActive = 1
             GROUP BY workUnits.ID))
         WHERE quorlID = ?1 AND day = ?2`,
        quorlID,
        day,
        momentOf({ day, seconds: 0 }, timezone),
        momentOf({ day: day + 1, seconds: 0 }, timezone),
      )
    }),
  )
}
