import type { Day } from '../../api/time/days.ts'
import type { Flavour } from '../../api/operations/works/rooms.ts'
import type { Database } from '../core/data/database.ts'
import { unixNow } from '../core/time/time.ts'
import { dayIn, invalidatePlans } from './works/days.ts'
import { isAbsentSql, noonOf, assignShare } from './planning/distributeWorks.ts'

/**
 * Replans the work of a user who will be absent, or is back earlier. During the absence, other users get the work, even
 * if somebody assigned it by hand. A user who is back takes over a share of the others' work.
 */
export function replanAbsence(db: Database, userID: number, from: number, until: number, onlyQuorlID?: number) {
  const now = unixNow()
  const memberships = db.all<{ quorlID: number }>(
    'SELECT quorlID FROM memberships WHERE userID = ? AND quorlID = coalesce(?, quorlID)',
    userID,
    onlyQuorlID ?? null,
  )
  for (const { quorlID } of memberships) {
    const days = db.all<{ flavour: Flavour; day: Day }>(
      'SELECT flavour, day FROM workDays WHERE quorlID = ? AND day BETWEEN ? AND ?',
      quorlID,
      dayIn(db, quorlID, Math.max(from, now)),
      dayIn(db, quorlID, until),
    )
    for (const { flavour, day } of days) {
      const absence = db.get(`SELECT 1 WHERE ${isAbsentSql('?1', '?2', '?3')}`, userID, day, noonOf(db, quorlID, day))
      if (!absence) {
        assignShare(db, { quorlID, flavour, day, now }, userID)
        continue
      }
      // The next planning assigns these works to others.
      db.run(
        'UPDATE works SET isHandedOver = 0 WHERE userID = ? AND quorlID = ? AND flavour = ? AND day = ?',
        userID,
        quorlID,
        flavour,
        day,
      )
    }
    invalidatePlans(db, quorlID)
  }
}
