import type { Day } from '../../../api/days.ts'
import type { Flavour } from '../../../api/works/rooms.ts'
import type { Database } from '../../core/data/database.ts'
import { giveWork } from '../giveWork.ts'

interface Place {
  quorlID: number
  flavour: Flavour
  day: Day
  now: number
}

/** What was given to somebody who no longer does such work goes back to the others. */
export function takeBack(db: Database, { quorlID, flavour, day, now }: Place) {
  const left = db.all<{ ID: number }>(
    `SELECT ID FROM works
     WHERE quorlID = ? AND flavour = ? AND day = ? AND userID IS NOT NULL AND isHandedOver = 0
       AND NOT EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID)
       AND NOT EXISTS (SELECT 1 FROM routineHelpers AS helpers
         WHERE helpers.userID = works.userID AND helpers.routineID = works.routineID)`,
    quorlID,
    flavour,
    day,
  )
  for (const { ID } of left) giveWork(db, ID, null, { isHandedOver: false, time: now })
}
