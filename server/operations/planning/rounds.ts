import { hasDay, type Series } from '../../../api/repeats.ts'
import type { Day } from '../../../api/days.ts'
import type { Database } from '../../core/data/database.ts'
import type { WorkRow } from '../rows.ts'
import { writeStatus } from '../writeStatus.ts'
import { isAway, noonOf, type DayToShare } from './sharing.ts'

/** Whether something that comes round after a calendar is due on this day. Without one it is due every day. */
export function comesRound(timing: string | null, day: Day): boolean {
  return !timing || hasDay(JSON.parse(timing) as Series, day)
}

/**
 * Maintenance that wasn't done is still to be done on the next day. Where the next round is due by then, one visit is enough:
 * what somebody had to do with goes on as the latest round, and those before it stay where they were, as not done.
 */
export function moveRoundsOn(db: Database, { quorlID, day, now }: DayToShare) {
  const due = db.all<WorkRow & { planned: Day; isGone: 0 | 1 }>(
    `SELECT works.*, coalesce(planned, day) AS planned, userID IS NULL OR ${isAway('works.userID', '?3')} AS isGone
     FROM works WHERE flavour = 'ppm' AND quorlID = ?1 AND day <= ?2 AND status NOT IN ('done', 'inactive')
     ORDER BY isHandedOver OR EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID) DESC, day`,
    quorlID,
    day,
    noonOf(db, quorlID, day),
  )
  const rounds = Map.groupBy(due, work => `${work.routineID} ${work.unitID} ${work.roomTypeID}`)
  for (const works of rounds.values()) {
    if (works.length === 1 && works[0]!.day === day) continue
    const days = works.map(({ planned }) => planned).sort((one, other) => other - one)
    // They change places.
    for (const { ID } of works) db.update('works', ID, { day: -ID })
    for (const [at, work] of works.entries()) {
      const planned = days[at]!
      db.update('works', work.ID, { day: at ? planned : day, planned })
      if (at) writeStatus(db, work, 'inactive', { time: now })
      // Somebody else goes on with what would wait for her.
      else if (work.isGone) {
        if (work.status === 'in_progress') writeStatus(db, work, 'paused', { time: now })
        db.update('works', work.ID, { isHandedOver: 0 })
      }
    }
  }
}
