import { hasDay, type Series } from '../../../api/time/repeats.ts'
import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { toUnixTime } from '../../core/time/localTime.ts'
import { assignWork, resolveWorkNotifications } from '../works/assignWork.ts'
import type { WorkRow } from '../works/rows.ts'
import { writeStatus } from '../works/writeStatus.ts'
import { isAbsentSql, noonOf, type DayToDistribute } from './distributeWorks.ts'

/** Whether maintenance is due on a day, according to its schedule. Without a schedule it is due every day. */
export function isDueOn(timing: string | null, day: Day): boolean {
  return !timing || hasDay(JSON.parse(timing) as Series, day)
}

/**
 * Moves maintenance that wasn't done to the next day. If the next round is due then, one visit is enough: work in
 * progress continues as the latest round, and the earlier rounds stay on their days as not done.
 */
export function carryOverMaintenance(db: Database, { quorlID, day, now }: DayToDistribute) {
  const dueWorks = db.all<WorkRow & { planned: Day; isGone: 0 | 1 }>(
    `SELECT works.*, coalesce(planned, day) AS planned, userID IS NULL OR ${isAbsentSql('works.userID', '?2', '?3')} AS isGone
     FROM works WHERE flavour = 'ppm' AND quorlID = ?1 AND day <= ?2
       AND (status NOT IN ('done', 'inactive') OR status = 'done' AND day = ?2)
     ORDER BY status = 'done' DESC, EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID) DESC, day DESC`,
    quorlID,
    day,
    noonOf(db, quorlID, day),
  )
  const rounds = Map.groupBy(dueWorks, work => `${work.routineID} ${work.unitID} ${work.roomTypeID}`)
  for (const works of rounds.values()) {
    const [next, ...missed] = works as [(typeof dueWorks)[number], ...typeof dueWorks]
    if (!missed.length && next.day === day) continue
    const days = works.map(({ planned }) => planned).sort((a, b) => b - a)
    // Two rounds may swap their days, which must stay unique. So give all of them a temporary day first.
    for (const { ID } of works) db.update('works', ID, { day: -ID })
    db.update('works', next.ID, { day, planned: days[0]! })
    if (next.planned !== days[0])
      detachReadings(db, next.ID, toUnixTime({ day, seconds: 0 }, timezoneOfQuorl(db, quorlID)))
    for (const [at, work] of missed.entries()) {
      const planned = days[at + 1]!
      db.update('works', work.ID, { day: planned, planned })
      writeStatus(db, work, 'inactive', { time: now })
      resolveWorkNotifications(db, work.ID)
    }
    // The maintenance was already done before its day.
    if (next.status === 'done') continue
    // An assignee whom a user has selected keeps the work, unless they are absent.
    const userWork = works.find(({ isHandedOver, isGone }) => isHandedOver && !isGone)
    if (next.isGone && next.status === 'in_progress') writeStatus(db, next, 'paused', { time: now })
    if (next.isGone) db.update('works', next.ID, { isHandedOver: 0 })
    if (userWork && userWork !== next && !next.isHandedOver) assignWork(db, next.ID, userWork.userID, { time: now })
  }
}

/** Detaches the readings of the previous round, so that the meters are read again for this one. */
const detachReadings = (db: Database, workID: number, midnight: number) =>
  db.run(
    `UPDATE assetMeasurements SET responseID = NULL
     WHERE responseID IN (SELECT ID FROM questResponses WHERE kind = 'workGroup' AND entryID = ?) AND measurementTime < ?`,
    workID,
    midnight,
  )
