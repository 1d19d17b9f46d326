import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { localTime } from '../../core/time/localTime.ts'

/** Adds the days up to today to the daily totals for analytics, including days on which the server was off. */
export function addQuorlDays(db: Database, quorlID: number, today: Day) {
  const last = db.get<{ day: Day | null }>('SELECT max(day) AS day FROM quorlDays WHERE quorlID = ?', quorlID)!.day
  for (let day = last === null ? today : last + 1; day <= today; day++) db.insert('quorlDays', { quorlID, day })
}

const countColumns = [
  'checkoutsToClean',
  'stayoversToClean',
  'previousToClean',
  'checkoutsToInspect',
  'stayoversToInspect',
  'previousToInspect',
] as const

/** SQL for the counts of works of one type, in the order of `countColumns`. */
const countsSql = (type: string) =>
  ['checkout', 'stay', 'previous'].map(reason => `count(*) FILTER (WHERE type = '${type}' AND reason = '${reason}')`)

const countColumnsSql = [...countsSql('housekeeping'), ...countsSql('inspection')]
  .map((countSql, index) => `${countSql} AS ${countColumns[index]}`)
  .join()

const plannedCountsSql = `
  SELECT ${countColumnsSql}
  FROM (
    SELECT type, CASE
        WHEN conditions LIKE '%checkout%' THEN iif(flags LIKE '%hasDeparture%', 'checkout', 'previous')
        WHEN conditions LIKE '%stay%' THEN 'stay' END AS reason
    FROM works JOIN routines ON routines.ID = routineID
    WHERE works.quorlID = ?1 AND works.flavour = 'housekeeping' AND day = ?2
      AND flags NOT LIKE '%miniWork%' AND flags NOT LIKE '%isRefresh%')
  HAVING count(*) > 0`

/** The number of works of each kind that are planned on a day. Undefined if there are none. */
export const plannedCountsOf = (db: Database, quorlID: number, day: Day) =>
  db.get<Record<(typeof countColumns)[number], number>>(plannedCountsSql, quorlID, day)

/**
 * Stores how many works of each kind are planned on a day. Only once, since guests who arrive and leave change the plan
 * later.
 */
export const storePlannedCounts = (db: Database, quorlID: number, day: Day) =>
  db.run(
    `UPDATE quorlDays SET (${countColumns.join()}) = (${plannedCountsSql})
     WHERE quorlID = ?1 AND day = ?2 AND checkoutsToClean IS NULL`,
    quorlID,
    day,
  )

/**
 * Marks the hotel's daily totals since this time as outdated, so that they are counted again. Call this when something
 * in a room has changed, since such changes may become known late.
 */
export function invalidateTotals(db: Database, quorlID: number, time: number) {
  const timezone = timezoneOfQuorl(db, quorlID)
  const { day } = localTime(time, timezone)
  db.run('UPDATE quorlDays SET checkins = NULL WHERE quorlID = ? AND day >= ? AND checkins IS NOT NULL', quorlID, day)
}
