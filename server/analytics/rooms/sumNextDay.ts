import type { Day } from '../../../api/time/days.ts'
import { runNextStep } from '../../core/concurrency/backgroundLoop.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { storePlannedCounts } from '../../operations/works/quorlDays.ts'
import { countDay } from './countDay.ts'

/** Sums up one past day that is new, or has changed since it was last summed up. Returns true if there was one. */
export function sumNextDay(db: Database): boolean {
  const now = unixNow()
  const firstUnsummedDays = db.all<{ quorlID: number; timezone: string; day: Day }>(
    `SELECT quorlID, timezone, min(day) AS day FROM quorlDays JOIN quorls ON quorls.ID = quorlID
     WHERE checkins IS NULL GROUP BY quorlID`,
  )
  const pastDays = firstUnsummedDays.filter(({ timezone, day }) => day < localTime(now, timezone).day)
  return runNextStep(pastDays, ({ quorlID, day }) =>
    db.tryToWrite(() => db.transaction(() => sumDay(db, quorlID, day))),
  )
}

function sumDay(db: Database, quorlID: number, day: Day) {
  // Usually, the plan of a day is stored when its first cleaning begins. If there was no cleaning, store it now.
  storePlannedCounts(db, quorlID, day)
  const { rooms, people, labels } = countDay(db, quorlID, day)
  db.run(
    `UPDATE quorlDays SET rooms = ?, checkins = ?, stayovers = ?, checkouts = ?, cleanRooms = ?, inspectedRooms = ?
     WHERE quorlID = ? AND day = ?`,
    rooms.rooms!,
    rooms.checkins!,
    rooms.stayovers!,
    rooms.checkouts!,
    rooms.cleanRooms!,
    rooms.inspectedRooms!,
    quorlID,
    day,
  )
  for (const table of ['workSums', 'labelSums']) {
    db.run(`DELETE FROM ${table} WHERE quorlID = ? AND day = ?`, quorlID, day)
  }
  for (const [userID, sums] of people) db.insert('workSums', { quorlID, userID, day, ...sums })
  for (const [userID, creditsByLabel] of labels) {
    for (const [labelID, credits] of creditsByLabel) db.insert('labelSums', { quorlID, userID, day, labelID, credits })
  }
}
