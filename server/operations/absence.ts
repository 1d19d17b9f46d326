import type { Database } from '../core/data/database.ts'
import { giveWork, isLeftBehind } from './giveWork.ts'
import { dayIn, plansChanged, todayIn } from './planning/planDay.ts'

/** Somebody won't be there: what she isn't at goes to the others as it does in the morning. */
export function shareOutWorks(db: Database, userID: number, from: number, until: number) {
  const works = db.all<{ ID: number; quorlID: number; day: number }>(
    `SELECT ID, quorlID, day FROM works
     WHERE userID = ? AND ${isLeftBehind} AND day >= unixepoch() / 86400 - 1`,
    userID,
  )
  for (const [quorlID, own] of Map.groupBy(works, work => work.quorlID)) {
    const first = Math.max(dayIn(db, quorlID, from), todayIn(db, quorlID))
    const last = dayIn(db, quorlID, until)
    for (const { ID, day } of own) if (day >= first && day <= last) giveWork(db, ID, null, { isHandedOver: false })
    plansChanged(db, quorlID)
  }
}
