import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { localTime } from '../../core/time/localTime.ts'

/** A hotel's day begins. Those through which the server slept are written, too. */
export function beginQuorlDay(db: Database, quorlID: number, today: Day) {
  const last = db.get<{ day: Day | null }>('SELECT max(day) AS day FROM quorlDays WHERE quorlID = ?', quorlID)!.day
  for (let day = last === null ? today : last + 1; day <= today; day++) db.insert('quorlDays', { quorlID, day })
}

const planned = [
  'checkoutsToClean',
  'stayoversToClean',
  'previousToClean',
  'checkoutsToInspect',
  'stayoversToInspect',
  'previousToInspect',
] as const

const worksOf = (type: string) =>
  ['checkout', 'stay', 'previous'].map(reason => `count(*) FILTER (WHERE type = '${type}' AND reason = '${reason}')`)

const plan = `
  SELECT ${[...worksOf('housekeeping'), ...worksOf('inspection')].map((count, at) => `${count} AS ${planned[at]}`).join()}
  FROM (
    SELECT type, CASE
        WHEN conditions LIKE '%checkout%' THEN iif(flags LIKE '%hasDeparture%', 'checkout', 'previous')
        WHEN conditions LIKE '%stay%' THEN 'stay' END AS reason
    FROM works JOIN routines ON routines.ID = routineID
    WHERE works.quorlID = ?1 AND works.flavour = 'housekeeping' AND day = ?2
      AND flags NOT LIKE '%miniWork%' AND flags NOT LIKE '%isRefresh%')
  HAVING count(*) > 0`

/** What is to be done on a day as it stands. Nothing where there is nothing. */
export const planOf = (db: Database, quorlID: number, day: Day) =>
  db.get<Record<(typeof planned)[number], number>>(plan, quorlID, day)

/** Keeps what is to be done on a day, once: guests who come and go change it afterwards. */
export const keepPlan = (db: Database, quorlID: number, day: Day) =>
  db.run(
    `UPDATE quorlDays SET (${planned.join()}) = (${plan})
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
