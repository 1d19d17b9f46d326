import { hasDay, type Series } from '../../../api/time/repeats.ts'
import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { momentOf } from '../../core/time/localTime.ts'
import { giveWork, workIsOver } from '../works/giveWork.ts'
import type { WorkRow } from '../works/rows.ts'
import { writeStatus } from '../works/writeStatus.ts'
import { isAway, noonOf, type DayToShare } from './sharing.ts'

/** Whether something that comes round after a calendar is due on this day. Without one it is due every day. */
export function comesRound(timing: string | null, day: Day): boolean {
  return !timing || hasDay(JSON.parse(timing) as Series, day)
}

/**
 * Maintenance that wasn't done is still to be done on the next day. Where the next round is due by then, one visit is enough:
 * what somebody has begun goes on as the latest round, and those before it stay where they were, as not done.
 */
export function moveRoundsOn(db: Database, { quorlID, day, now }: DayToShare) {
  const due = db.all<WorkRow & { planned: Day; isGone: 0 | 1 }>(
    `SELECT works.*, coalesce(planned, day) AS planned, userID IS NULL OR ${isAway('works.userID', '?2', '?3')} AS isGone
     FROM works WHERE flavour = 'ppm' AND quorlID = ?1 AND day <= ?2
       AND (status NOT IN ('done', 'inactive') OR status = 'done' AND day = ?2)
     ORDER BY status = 'done' DESC, EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID) DESC, day DESC`,
    quorlID,
    day,
    noonOf(db, quorlID, day),
  )
  const rounds = Map.groupBy(due, work => `${work.routineID} ${work.unitID} ${work.roomTypeID}`)
  for (const works of rounds.values()) {
    const [next, ...missed] = works as [(typeof due)[number], ...typeof due]
    if (!missed.length && next.day === day) continue
    const days = works.map(({ planned }) => planned).sort((one, other) => other - one)
    // They may change places.
    for (const { ID } of works) db.update('works', ID, { day: -ID })
    db.update('works', next.ID, { day, planned: days[0]! })
    if (next.planned !== days[0]) keepReadings(db, next.ID, momentOf({ day, seconds: 0 }, timezoneOfQuorl(db, quorlID)))
    for (const [at, work] of missed.entries()) {
      const planned = days[at + 1]!
      db.update('works', work.ID, { day: planned, planned })
      writeStatus(db, work, 'inactive', { time: now })
      workIsOver(db, work.ID)
    }
    // Somebody was there ahead of the day.
    if (next.status === 'done') continue
    // Whoever has taken it on goes on with it, unless it would wait for her.
    const holder = works.find(({ isHandedOver, isGone }) => isHandedOver && !isGone)
    if (next.isGone && next.status === 'in_progress') writeStatus(db, next, 'paused', { time: now })
    if (next.isGone) db.update('works', next.ID, { isHandedOver: 0 })
    if (holder && holder !== next && !next.isHandedOver) giveWork(db, next.ID, holder.userID, { time: now })
  }
}

/** What somebody read in the round before stays as it is: for this one, the meters are read anew. */
const keepReadings = (db: Database, workID: number, midnight: number) =>
  db.run(
    `UPDATE assetMeasurements SET responseID = NULL
     WHERE responseID IN (SELECT ID FROM questResponses WHERE kind = 'workGroup' AND entryID = ?) AND measurementTime < ?`,
    workID,
    midnight,
  )
