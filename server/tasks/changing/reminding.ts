import { activeOf, isOpen, type Work } from '../../../api/tasks/taskStates.ts'
import type { Database } from '../../core/data/database.ts'
import { Refusal } from '../../core/refusal.ts'
import { unixNow } from '../../core/time/time.ts'
import { invalidAction } from '../actions.ts'
import { lockOfList } from '../kinds.ts'
import { peopleIn } from '../people.ts'
import { rightsOn } from '../rights.ts'
import { recipientsOf, workOf, type DayRow } from '../rows.ts'
import { tell } from './tell.ts'

const shortestPause = 10

/** Reminds people of an entry. A double tap reminds them once. Of who has left, nobody is to think that she will do it. */
export function remind(db: Database, day: DayRow, userID: number, people: number[]) {
  const isHeard = !people.length || peopleIn(db, day.quorlID, { user: people }, lockOfList(day.list)).length > 0
  if (!isHeard) throw new Refusal(409, 'No longer works here')
  const reminded = db.all<{ userID: number }>(
    `SELECT userID FROM notifications
     WHERE kind = 'task' AND entryID = ? AND dayID = ? AND action = 'remind' AND createrID = ? AND timestamp > ?`,
    day.taskID,
    day.dayID,
    userID,
    unixNow() - shortestPause,
  )
  const recently = new Set(reminded.map(one => one.userID))
  const others = people.filter(one => !recently.has(one))
  if (others.length) tell(db, day, { action: 'remind', userID }, others, others)
}

export const openOnes = (work: Work) => activeOf(work).flatMap(one => (isOpen(one) ? [one.userID] : []))

/** Reminds everybody who still has something to do. To be called in a transaction. */
export function remindAll(db: Database, day: DayRow, userID: number) {
  if (!rightsOn(db, day, userID).manage || day.state === 'done') throw invalidAction()
  remind(db, day, userID, openOnes(workOf(day, recipientsOf(db, [day.eventID]))))
}
