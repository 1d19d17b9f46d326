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

interface DueWork extends WorkRow {
  planned: Day
  /** Whether the work is unassigned, or the assignee is absent. */
  isGone: 0 | 1
}

/**
 * Moves maintenance that wasn't done to the next day. If the next round is due then, one visit is enough: work in
 * progress continues as the latest round, and the earlier rounds stay on their days as not done.
 */
export function carryOverMaintenance(db: Database, dayToDistribute: DayToDistribute) {
  const { quorlID, day } = dayToDistribute
  // The round to continue comes first: one that is done or in progress, otherwise the latest.
  const dueWorks = db.all<DueWork>(
    `SELECT works.*, coalesce(planned, day) AS planned, userID IS NULL OR ${isAbsentSql('works.userID', '?2', '?3')} AS isGone
     FROM works WHERE flavour = 'ppm' AND quorlID = ?1 AND day <= ?2
       AND (status NOT IN ('done', 'inactive') OR status = 'done' AND day = ?2)
     ORDER BY status = 'done' DESC, EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID) DESC, day DESC`,
    quorlID,
    day,
    noonOf(db, quorlID, day),
  )
  const roundsByTask = Map.groupBy(dueWorks, work => `${work.routineID} ${work.unitID} ${work.roomTypeID}`)
  for (const rounds of roundsByTask.values()) {
    const isOnlyToday = rounds.length === 1 && rounds[0]!.day === day
    if (!isOnlyToday) combineRounds(db, dayToDistribute, rounds)
  }
}

/** Continues the first of these works as the latest round. The others stay on the earlier days as not done. */
function combineRounds(db: Database, { quorlID, day, now }: DayToDistribute, rounds: DueWork[]) {
  const [nextRound, ...missedRounds] = rounds as [DueWork, ...DueWork[]]
  const [latestDay, ...earlierDays] = rounds.map(({ planned }) => planned).sort((a, b) => b - a) as [Day, ...Day[]]

  // Two rounds may swap their days, which must stay unique. So give all of them a temporary day first.
  for (const { ID } of rounds) db.update('works', ID, { day: -ID })
  db.update('works', nextRound.ID, { day, planned: latestDay })
  if (nextRound.planned !== latestDay) {
    detachReadings(db, nextRound.ID, toUnixTime({ day, seconds: 0 }, timezoneOfQuorl(db, quorlID)))
  }
  for (const [index, work] of missedRounds.entries()) {
    const planned = earlierDays[index]!
    db.update('works', work.ID, { day: planned, planned })
    writeStatus(db, work, 'inactive', { time: now })
    resolveWorkNotifications(db, work.ID)
  }

  // The maintenance was already done before its day, so it needs no assignee.
  if (nextRound.status === 'done') return
  if (nextRound.isGone) {
    if (nextRound.status === 'in_progress') writeStatus(db, nextRound, 'paused', { time: now })
    db.update('works', nextRound.ID, { isHandedOver: 0 })
  }
  // An assignee whom a user has selected keeps the work, unless they are absent.
  const handedOverRound = rounds.find(({ isHandedOver, isGone }) => isHandedOver && !isGone)
  if (handedOverRound && handedOverRound !== nextRound && !nextRound.isHandedOver) {
    assignWork(db, nextRound.ID, handedOverRound.userID, { time: now })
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
