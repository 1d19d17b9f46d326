import type { Day } from '../../api/time/days.ts'
import type { Flavour } from '../../api/operations/works/rooms.ts'
import type { Database } from '../core/data/database.ts'
import { unixNow } from '../core/time/time.ts'
import { dayIn, plansChanged } from './works/days.ts'
import { isAway, noonOf, takeShare } from './planning/sharing.ts'

/**
 * Somebody won't be there in this time, or is there after all. What she hasn't done goes to the others, also what somebody had
 * chosen her for; when she is back, she takes her share off them.
 */
export function shareOutWorks(db: Database, userID: number, from: number, until: number, onlyIn?: number) {
  const now = unixNow()
  const places = db.all<{ quorlID: number }>(
    'SELECT quorlID FROM memberships WHERE userID = ? AND quorlID = coalesce(?, quorlID)',
    userID,
    onlyIn ?? null,
  )
  for (const { quorlID } of places) {
    const days = db.all<{ flavour: Flavour; day: Day }>(
      'SELECT flavour, day FROM workDays WHERE quorlID = ? AND day BETWEEN ? AND ?',
      quorlID,
      dayIn(db, quorlID, Math.max(from, now)),
      dayIn(db, quorlID, until),
    )
    for (const { flavour, day } of days) {
      if (!db.get(`SELECT 1 WHERE ${isAway('?1', '?2', '?3')}`, userID, day, noonOf(db, quorlID, day))) {
        takeShare(db, { quorlID, flavour, day, now }, userID)
        continue
      }
      db.run(
        'UPDATE works SET isHandedOver = 0 WHERE userID = ? AND quorlID = ? AND flavour = ? AND day = ?',
        userID,
        quorlID,
        flavour,
        day,
      )
    }
    plansChanged(db, quorlID)
  }
}
