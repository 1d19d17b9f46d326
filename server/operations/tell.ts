import type { Flavour } from '../../api/works/rooms.ts'
import type { Database } from '../core/data/database.ts'
import { unixNow } from '../core/time/time.ts'
import type { Action } from '../entries/actions.ts'
import { ask, notify } from '../entries/happenings.ts'
import { excerpt } from '../entries/richText.ts'
import { reachIn } from './rights.ts'
import { findUnit, placeOfWork, type WorkRow } from './rows.ts'

const entryOf = (work: WorkRow) => ({ ...placeOfWork(work), quorlID: work.quorlID })

/** Of several rooms one notice is enough: it stands at the first, and names all. */
const namesOf = (db: Database, works: WorkRow[]) =>
  works.length > 1 ? excerpt([...new Set(works.map(({ unitID }) => findUnit(db, unitID)!.name))].join(', ')) : ''

/** Whoever hands out the rooms or the machines of a hotel. */
export const managersIn = (db: Database, quorlID: number, flavour: Flavour): number[] =>
  db
    .all<{ userID: number }>("SELECT userID FROM memberships WHERE quorlID = ? AND isActivated != '0'", quorlID)
    .flatMap(({ userID }) => (reachIn(db, userID, quorlID, flavour).manage ? userID : []))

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

/** Nobody has these any more: somebody has to hand them out. */
export function tellOfReturn(db: Database, works: WorkRow[], doer: Doer) {
  const [first] = works
  if (first) askAbout(db, works, 'cancel', managersIn(db, first.quorlID, first.flavour), doer)
}

/** Each holder hears once what has become of her rooms, whichever of them it was. */
export function tellHolders(db: Database, works: WorkRow[], action: Action, doer: Doer) {
  for (const [holder, hers] of Map.groupBy(works, ({ userID }) => userID)) {
    if (holder) askAbout(db, hers, action, [holder], doer)
  }
}

/** This room comes first now. */
export function tellOfRush(db: Database, work: WorkRow, labels: string[], { userID }: Doer) {
  if (!labels.length || !work.userID) return
  ask(db, { entry: entryOf(work), action: 'assign', userID, text: labels.join(', ') }, [work.userID])
}

/** What those hear who follow a work, and who has to act on it. */
export function tellOfStep(
  db: Database,
  work: WorkRow,
  { action, userID, text, time = unixNow() }: Doer & { action: Action; text: string },
  asked?: number,
) {
  const happening = { entry: entryOf(work), action, userID, text, time }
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
