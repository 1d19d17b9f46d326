import type { RecipientsJson } from '../../../api/common.ts'
import type { Database } from '../../core/data/database.ts'
import { adminsOf } from '../../core/house/rights.ts'
import { unixNow } from '../../core/time/time.ts'
import { lockOfList } from '../kinds.ts'
import { dispatchersOf, peopleIn } from '../people.ts'
import { optionsOf, readDays, recipientsOf, workOf, type DayRow, type RecipientRow } from '../rows.ts'
import { doAction } from './acting.ts'
import { findOffer } from '../actions.ts'
import { dispatchersFor, isOver, setDispatchers, setPeople } from './days.ts'
import { isUntouched } from './holders.ts'
import { tellOfLeavers, tellOfReturn, tellOnce } from './leavers.ts'
import { involvedIn, tellOfRegrouping } from './tell.ts'

/** So many days are looked through within a few milliseconds, unless they are for hundreds of people. */
const atOnce = 10
/** In milliseconds. */
const longestStep = 20

/** People come into groups and leave them, or the house: open days follow, a few at a time. Tells whether there was any. */
export function followGroups(db: Database): boolean {
  const some = db.all<{ eventID: number }>('SELECT eventID FROM regroupedDays LIMIT ?', atOnce)
  if (!some.length) return false
  const start = performance.now()
  db.transaction(() => {
    for (const { eventID } of some) {
      db.run('DELETE FROM regroupedDays WHERE eventID = ?', eventID)
      const [day] = readDays(db, [eventID]) as [DayRow]
      if (day.state !== 'done') follow(db, day)
      tellOfReturn(db, day)
      if (performance.now() - start > longestStep) break
    }
    if (!db.get('SELECT 1 FROM regroupedDays')) tellOfLeavers(db)
  })
  return true
}

/** Its date is gone by, and a later day of its series is due, too. */
const isOvertaken = (db: Database, day: DayRow) =>
  isOver(db, day) &&
  !!db.get(
    'SELECT 1 FROM taskDays WHERE taskID = ? AND deadline > ? AND deadline <= ?',
    day.taskID,
    day.deadline,
    unixNow(),
  )

function follow(db: Database, day: DayRow) {
  // Nobody makes up for it: so nobody has given it back by leaving, nor is it news to anybody.
  const isPast = isOvertaken(db, day)
  const had = recipientsOf(db, [day.eventID])
  if (!isPast && giveBack(db, day, had)) return
  const before = involvedIn(db, day)
  if (day.state === 'inDispatch') setDispatchers(db, day, dispatchersNow(db, day))
  const now = readDays(db, [day.eventID])[0]!
  setPeople(db, now, now, isPast)
  tellOfRegrouping(
    db,
    before,
    had.map(one => one.userID),
    !isPast,
  )
}

/** Where nobody is left who hands it out, nor anybody who does it, it stays with the last ones, and then with administrators. */
function dispatchersNow(db: Database, day: DayRow): number[] {
  const hereOf = (people: RecipientsJson) => peopleIn(db, day.quorlID, people, lockOfList(day.list))
  const named = dispatchersFor(db, day)
  if (named.length || hereOf(optionsOf(day).recipients).length) return named
  const last = hereOf({ user: dispatchersOf(db, day) })
  return last.length ? last : adminsOf(db, day.quorlID)
}

/** Who was at it and has left gives it back, if a colleague can go on in her place. Tells whether anybody did. */
function giveBack(db: Database, day: DayRow, had: RecipientRow[]): boolean {
  const active = had.filter(one => one.state !== 'inactive')
  const begun = active.filter(one => !isUntouched(one))
  if (!begun.length) return false
  const here = new Set(peopleIn(db, day.quorlID, { user: active.map(one => one.userID) }, lockOfList(day.list)))
  const work = workOf(day, had)
  const mayGive = (userID: number) =>
    findOffer(work, { userID, manage: false, dispatch: false }, 'cancel') !== undefined
  const leavers = here.size ? begun.filter(one => !here.has(one.userID) && mayGive(one.userID)) : []
  for (const { userID } of leavers) {
    const [now] = readDays(db, [day.eventID]) as [DayRow]
    doAction(db, now, userID, { taskID: day.taskID, dayID: day.dayID, action: 'cancel', userID })
    tellOnce(db, day, userID)
  }
  return leavers.length > 0
}
