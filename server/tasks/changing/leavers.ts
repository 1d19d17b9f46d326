import type { Database } from '../../core/data/database.ts'
import { adminsOf } from '../../core/house/rights.ts'
import { textsFor } from '../../core/texts.ts'
import { hour, unixNow } from '../../core/time/time.ts'
import { ofDeeds } from '../../entries/telling/actions.ts'
import { ask, askNoLonger } from '../../entries/telling/happenings.ts'
import { beginning, excerpt } from '../../entries/richText.ts'
import { lockOfList } from '../kinds.ts'
import { answerersOf, onlyHers, peopleIn } from '../people.ts'
import { placeOfDay, readDayHeads, recipientsOf, type DayRow, type HistoryRow } from '../rows.ts'
import { toldOfDeed } from './deeds.ts'

interface Leaver {
  userID: number
  quorlID: number
  name: string
}

/** Tells of those who have left, or are kept out of something, what waits for somebody else now. */
export function tellOfLeavers(db: Database) {
  const leavers = db.all<Leaver>('SELECT userID, quorlID, name FROM leavers JOIN users ON users.ID = userID')
  db.run('DELETE FROM leavers')
  const told = new Set<number>()
  for (const leaver of leavers) {
    tellOfWork(db, leaver, told)
    tellOfResults(db, leaver)
  }
}

/**
 * What only she had to do stays undone until whoever wants it finds another one, and administrators for what she had set
 * herself: each hears once of all that is hers, at the first of them. Of several who leave together it is `told` for one.
 */
function tellOfWork(db: Database, { userID: leaver, quorlID, name }: Leaver, told: Set<number>) {
  const isGone = ({ list }: DayRow) => !peopleIn(db, quorlID, { user: [leaver] }, lockOfList(list)).length
  const IDs = onlyHers(db, leaver, quorlID).flatMap(({ eventID }) => (told.has(eventID) ? [] : eventID))
  const left = readDayHeads(db, IDs).filter(isGone)
  for (const { eventID } of left) told.add(eventID)
  const toTell = left.flatMap(day => answerersOf(db, day).flatMap(userID => (userID === leaver ? [] : { userID, day })))
  for (const [userID, hers] of Map.groupBy(toTell, one => one.userID)) {
    const { tn } = textsFor(db, userID)
    const count = tn(
      '%count open entry is for %name alone: give it to somebody else.',
      '%count open entries are for %name alone: give them to somebody else.',
      hers.length,
      'user',
      { '%count': hers.length, '%name': name },
    )
    const titles = hers.map(({ day }) => day.title).join(', ')
    const [{ day }] = hers as [(typeof hers)[0]]
    const entry = { ...placeOfDay(day), quorlID }
    // She may have been kept out before she left, or leave once more.
    for (const one of hers) {
      askNoLonger(db, placeOfDay(one.day), { people: [userID], actions: ['cancel'], doers: [leaver] })
    }
    ask(db, { entry, action: 'cancel', userID: leaver, text: `${count} ${excerpt(titles)}` }, [userID])
  }
}

/** Results that wait for her word: whoever answers in her place hears of them. */
function tellOfResults(db: Database, { userID: leaver, quorlID }: Leaver) {
  const waiting = db.all<{ eventID: number }>(
    "SELECT eventID FROM taskDays WHERE createrID = ? AND isDone = 0 AND state = 'inEvaluation' AND quorlID = ?",
    leaver,
    quorlID,
  )
  const IDs = waiting.map(({ eventID }) => eventID)
  for (const day of readDayHeads(db, IDs)) {
    // Where each does it, several may wait. Nobody's bell tells more of one entry.
    const steps = db.all<HistoryRow>(
      `SELECT DISTINCT taskHistory.* FROM taskRecipients AS own JOIN taskHistory ON taskHistory.ID = stepID
       WHERE own.eventID = ? AND own.state = 'inEvaluation' ORDER BY taskHistory.ID DESC LIMIT 20`,
      day.eventID,
    )
    const people = answerersOf(db, day).filter(userID => userID !== leaver)
    if (!steps.length || !people.length) continue
    const entry = { ...placeOfDay(day), quorlID }
    askNoLonger(db, entry, { people, actions: ofDeeds })
    for (const step of steps.reverse()) {
      const { action, text } = toldOfDeed(db, day, step)
      ask(db, { entry, action, userID: step.createrID, text: beginning(text) }, people)
    }
  }
}

/** Nobody else has to be found for what somebody has to do who is back. */
export function tellOfReturn(db: Database, day: DayRow) {
  const user = recipientsOf(db, [day.eventID]).flatMap(one => (one.state === 'inactive' ? [] : one.userID))
  const doers = peopleIn(db, day.quorlID, { user }, lockOfList(day.list))
  const people = [...answerersOf(db, day), ...adminsOf(db, day.quorlID)]
  askNoLonger(db, placeOfDay(day), { people, actions: ['cancel'], doers })
}

/** Whoever leaves gives back all days of a series at once: people and the hotel's stream hear of the first. */
export function tellOnce(db: Database, { taskID, dayID }: DayRow, userID: number) {
  const isTold = "kind = 'task' AND entryID = ?1 AND action IN ('cancel', 'decline')"
  for (const [table, reader, doer] of [
    ['notifications', 'userID', 'createrID'],
    ['activities', 'quorlID', 'userID'],
  ]) {
    db.run(
      `DELETE FROM ${table} WHERE ${isTold} AND dayID = ?2 AND ${doer} = ?3 AND ${reader} IN (
         SELECT ${reader} FROM ${table} WHERE ${isTold} AND dayID != ?2 AND ${doer} = ?3 AND timestamp > ?4)`,
      taskID,
      dayID,
      userID,
      unixNow() - hour,
    )
  }
}
