import { isOpen } from '../../../api/taskStates.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { ask } from '../../entries/happenings.ts'
import { beginning } from '../../entries/richText.ts'
import { lockOfList } from '../kinds.ts'
import { peopleIn } from '../people.ts'
import { placeOfDay, readDays, recipientsOf, workOf, type DayRow, type RecipientRow } from '../reading/rows.ts'
import { repeats } from '../series/series.ts'
import { doAction } from './acting.ts'
import { findOffer } from './actions.ts'
import { dispatchersFor, setDispatchers, setPeople } from './days.ts'
import { tellOfLeavers, tellOfReturn, tellOnce } from './leavers.ts'
import { endAsking, peopleToAct, peopleToTell } from './tell.ts'

/** So many days are looked through within a few milliseconds, unless they are for hundreds of people. */
const atOnce = 10
/** In milliseconds. */
const longestStep = 20

/**
 * People come into groups, and leave them: what nobody has taken on follows, some days at a time, and who no longer works
 * here gives back what others can do. Tells whether there was any.
 */
export function followGroups(db: Database): boolean {
  const some = db.all<{ eventID: number; isWaiting: 0 | 1 }>(
    `SELECT eventID, isDone = 0 AND NOT EXISTS (
       SELECT 1 FROM taskHistory
       WHERE taskHistory.eventID = taskDays.eventID AND action NOT IN ('dispatch', 'cancel', 'park', 'unpark')
         -- Who has given it back, or was taken off, is no longer at it, nor when she is asked anew.
         AND (taskHistory.userID IS NULL OR EXISTS (SELECT 1 FROM taskRecipients AS own
           WHERE own.eventID = taskDays.eventID AND own.userID = taskHistory.userID AND own.state != 'inactive'
             AND since <= taskHistory.createTime))
     ) AS isWaiting
     FROM regroupedDays JOIN taskDays USING (eventID) LIMIT ?`,
    atOnce,
  )
  if (!some.length) return false
  const start = performance.now()
  db.transaction(() => {
    for (const { eventID, isWaiting } of some) {
      db.run('DELETE FROM regroupedDays WHERE eventID = ?', eventID)
      if (isWaiting) regroup(db, eventID)
      else giveBack(db, eventID)
      tellOfReturn(db, readDays(db, [eventID])[0]!)
      if (performance.now() - start > longestStep) break
    }
    if (!db.get('SELECT 1 FROM regroupedDays')) tellOfLeavers(db)
  })
  return true
}

function regroup(db: Database, eventID: number) {
  const read = () => readDays(db, [eventID])[0]!
  const before = read()
  const former = recipientsOf(db, [eventID])
  const asked = peopleToAct(db, before)
  if (before.state === 'inDispatch') setDispatchers(db, before, dispatchersFor(db, before))
  // What a series had for days gone by is for those who were there.
  setPeople(db, read(), { isOver: repeats(before) && daysAgo(db, before) > 0 })
  const day = read()
  endAsking(db, day, asked)
  // When nobody is left who hands it out, all of its recipients are new to it.
  if (day.state !== 'inDispatch') tellNewcomers(db, day, before.state === 'inDispatch' ? undefined : former)
}

function giveBack(db: Database, eventID: number) {
  const read = () => readDays(db, [eventID])[0]!
  const recipients = recipientsOf(db, [eventID])
  const user = recipients.map(({ userID }) => userID)
  const here = peopleIn(db, read().quorlID, { user }, lockOfList(read().list))
  const isHeld = recipients.some(one => one.state !== 'inactive' && (here.includes(one.userID) || !isOpen(one)))
  // Those who had given it back are asked again, and whoever has come in the place of those who left.
  if (!isHeld && read().state !== 'done') return regroup(db, eventID)
  for (const userID of user.filter(ID => !here.includes(ID))) {
    const day = read()
    const work = workOf(day, recipientsOf(db, [eventID]))
    const mayGive = findOffer(work, { userID, manage: false, dispatch: false }, 'cancel') !== undefined
    if (!mayGive) continue
    doAction(db, day, userID, { taskID: day.taskID, dayID: day.dayID, action: 'cancel', userID })
    tellOnce(db, day, userID)
  }
}

const daysAgo = (db: Database, { deadline, quorlID }: DayRow) => {
  const timezone = timezoneOfQuorl(db, quorlID)
  return localTime(unixNow(), timezone).day - localTime(deadline, timezone).day
}

/** What isn't for today is found in one's lists, but for what somebody had given back. */
function tellNewcomers(db: Database, day: DayRow, former: RecipientRow[] = []) {
  const isToday = !former.length || daysAgo(db, day) === 0
  const states = new Map(former.map(one => [one.userID, one.state]))
  const isNew = ({ userID, state }: RecipientRow) =>
    state !== 'inactive' && (states.has(userID) ? states.get(userID) === 'inactive' : isToday)
  const newcomers = new Set(recipientsOf(db, [day.eventID]).flatMap(one => (isNew(one) ? one.userID : [])))
  const people = peopleToTell(db, day, 'create').filter(ID => newcomers.has(ID))
  const entry = { ...placeOfDay(day), quorlID: day.quorlID }
  ask(db, { entry, action: 'assign', userID: day.createrID, text: beginning(day.text) }, people)
}
