import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { notify } from '../../entries/happenings.ts'
import { beginning } from '../../entries/richText.ts'
import { lockOfList } from '../kinds.ts'
import { peopleIn } from '../people.ts'
import { placeOfDay, readDays, recipientsOf, workOf, type DayRow } from '../reading/rows.ts'
import { doAction } from './acting.ts'
import { findOffer } from './actions.ts'
import { dispatchersFor, setDispatchers, setPeople } from './days.ts'
import { peopleToTell } from './tell.ts'

/** So many days are looked through within a few milliseconds. */
const atOnce = 10

/**
 * People come into groups, and leave them: what nobody has taken on follows, some days at a time, and who no longer works
 * here gives back what others can do. Tells whether there was any.
 */
export function followGroups(db: Database): boolean {
  const some = db.all<{ eventID: number; isWaiting: 0 | 1 }>(
    `SELECT eventID, isDone = 0 AND NOT EXISTS (
       SELECT 1 FROM taskHistory WHERE taskHistory.eventID = taskDays.eventID AND action IN ('accept', 'process', 'do')
         -- Who has given it back is no longer at it.
         AND NOT EXISTS (SELECT 1 FROM taskRecipients AS own
           WHERE own.eventID = taskDays.eventID AND own.userID = taskHistory.userID AND own.state = 'inactive')
     ) AS isWaiting
     FROM regroupedDays JOIN taskDays USING (eventID) LIMIT ?`,
    atOnce,
  )
  if (!some.length) return false
  db.transaction(() => {
    for (const { eventID, isWaiting } of some) {
      db.run('DELETE FROM regroupedDays WHERE eventID = ?', eventID)
      if (isWaiting) regroup(db, eventID)
      else giveBack(db, eventID)
    }
  })
  return true
}

function regroup(db: Database, eventID: number) {
  const read = () => readDays(db, [eventID])[0]!
  const before = read()
  const former = recipientsOf(db, [eventID]).map(({ userID }) => userID)
  if (before.state === 'inDispatch') setDispatchers(db, before, dispatchersFor(db, before))
  setPeople(db, read(), {})
  const day = read()
  if (day.state === 'inDispatch') return
  // When nobody is left who hands it out, all of its recipients are new to it.
  if (before.state === 'inDispatch') tellNewcomers(db, day, [])
  else if (isToday(db, day)) tellNewcomers(db, day, former)
}

function giveBack(db: Database, eventID: number) {
  const read = () => readDays(db, [eventID])[0]!
  const user = recipientsOf(db, [eventID]).map(({ userID }) => userID)
  const here = peopleIn(db, read().quorlID, { user }, lockOfList(read().list))
  for (const userID of user.filter(ID => !here.includes(ID))) {
    const day = read()
    const work = workOf(day, recipientsOf(db, [eventID]))
    const mayGive = findOffer(work, { userID, manage: false, dispatch: false }, 'cancel') !== undefined
    if (mayGive) doAction(db, day, userID, { taskID: day.taskID, dayID: day.dayID, action: 'cancel', userID })
  }
}

/** The rest of a series is found in one's lists. */
const isToday = (db: Database, { deadline, quorlID }: DayRow) => {
  const timezone = timezoneOfQuorl(db, quorlID)
  return localTime(deadline, timezone).day === localTime(unixNow(), timezone).day
}

function tellNewcomers(db: Database, day: DayRow, former: number[]) {
  const recipients = recipientsOf(db, [day.eventID]).map(({ userID }) => userID)
  const people = peopleToTell(db, day, 'create').filter(ID => recipients.includes(ID) && !former.includes(ID))
  const entry = { ...placeOfDay(day), quorlID: day.quorlID }
  notify(db, { entry, action: 'assign', userID: day.createrID, text: beginning(day.text) }, people)
}
