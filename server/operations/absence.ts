import type { Database } from '../core/data/database.ts'
import { dayIn, plansChanged } from './planning/planDay.ts'

/** Somebody won't be there: what she isn't at goes to the others, also what somebody had chosen her for. */
export function shareOutWorks(db: Database, userID: number, from: number, until: number) {
  const places = db.all<{ quorlID: number }>('SELECT quorlID FROM memberships WHERE userID = ?', userID)
  for (const { quorlID } of places) {
    db.run(
      'UPDATE works SET isHandedOver = 0 WHERE userID = ? AND quorlID = ? AND day BETWEEN ? AND ?',
      userID,
      quorlID,
      dayIn(db, quorlID, from),
      dayIn(db, quorlID, until),
    )
    plansChanged(db, quorlID)
  }
}
