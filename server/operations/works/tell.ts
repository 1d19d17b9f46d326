import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import type { Action } from '../../entries/telling/actions.ts'
import { ask, notify, type Happening } from '../../entries/telling/happenings.ts'
import { excerpt } from '../../entries/richText.ts'
import { workIsOver } from './giveWork.ts'
import { reachIn } from '../rights.ts'
import { findUnit, placeOfWork, type WorkRow } from './rows.ts'

const entryOf = (work: WorkRow) => ({ ...placeOfWork(work), quorlID: work.quorlID })

/** Of several rooms one notice is enough: it stands at the first, and names all. */
const namesOf = (db: Database, works: WorkRow[]) =>
  works.length > 1 ? excerpt([...new Set(works.map(({ unitID }) => findUnit(db, unitID)!.name))].join(', ')) : ''

/**
 * Whoever hands out the rooms or the machines of a hotel, and is there. The front desk may, too, but has other things to do
 * where there is anybody else.
 */
export function managersIn(db: Database, quorlID: number, flavour: Flavour): number[] {
  const managers = db
    .all<{ userID: number; isHelper: 0 | 1; isThere: 0 | 1 }>(
      `SELECT userID, NOT EXISTS (
         SELECT 1 FROM absences WHERE absences.userID = memberships.userID AND ?3 BETWEEN startTime AND endTime) AS isThere,
         EXISTS (
         SELECT 1 FROM routineHelpers AS helpers JOIN routines ON routines.ID = routineID
         WHERE helpers.userID = memberships.userID AND routines.quorlID = ?1 AND flavour = ?2) AS isHelper
       FROM memberships WHERE quorlID = ?1 AND isActivated != '0'`,
      quorlID,
      flavour,
      unixNow(),
    )
    .map(one => ({ ...one, ...reachIn(db, one.userID, quorlID, flavour) }))
    .filter(({ manage }) => manage)
  const there = managers.filter(({ isThere }) => isThere)
  const own = there.filter(({ administrate, isHelper }) => administrate || isHelper)
  return [own, there, managers].find(some => some.length)?.map(({ userID }) => userID) ?? []
}

interface Doer {
  /** Who did it. */
  userID: number
  time?: number
}

function askAbout(db: Database, works: WorkRow[], action: Action, people: number[], { userID, time }: Doer) {
  const [first] = works
  if (first) ask(db, { entry: entryOf(first), action, userID, text: namesOf(db, works), time }, people)
}

/** Somebody has these from now on. */
export const tellOfGift = (db: Database, works: WorkRow[], userID: number, doer: Doer) =>
  askAbout(db, works, 'assign', [userID], doer)

/** Nobody has these any more: whoever hands them out sees to it that they are done. */
export function tellOfReturn(db: Database, works: WorkRow[], doer: Doer, holders: (number | null)[] = []) {
  const [first] = works
  if (!first) return
  const managers = managersIn(db, first.quorlID, first.flavour)
  askAbout(
    db,
    works,
    'cancel',
    managers.filter(ID => !holders.includes(ID)),
    doer,
  )
}

/** Each holder hears once what has become of her rooms, whichever of them it was, and no longer what was said before. */
export function tellHolders(db: Database, works: WorkRow[], action: Action, doer: Doer) {
  for (const { ID } of works) workIsOver(db, ID)
  for (const [holder, hers] of Map.groupBy(works, ({ userID }) => userID)) {
    if (holder) askAbout(db, hers, action, [holder], doer)
  }
}

/** This room comes first now. */
export function tellOfRush(db: Database, work: WorkRow, labels: string[], { userID }: Doer) {
  if (!labels.length || !work.userID) return
  ask(db, { entry: entryOf(work), action: 'rush', userID, text: labels.join(', ') }, [work.userID])
}

/** What those hear who follow a work, and who has to act on it: now, also of what was tapped long ago. */
export function tellOfStep(
  db: Database,
  work: WorkRow,
  { action, userID, text }: Pick<Happening, 'action' | 'userID' | 'text'>,
  asked?: number,
) {
  const happening = { entry: entryOf(work), action, userID, text }
  const observers = db.all<{ userID: number }>(
    "SELECT userID FROM entryReaders WHERE kind = 'workGroup' AND entryID = ? AND isObserver = 1",
    work.ID,
  )
  if (asked) ask(db, happening, [asked])
  notify(
    db,
    happening,
    observers.flatMap(one => (one.userID === asked ? [] : one.userID)),
  )
}
