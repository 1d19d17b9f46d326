import { firstState, isOpen } from '../../../api/tasks/taskStates.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { workOf, type DayRow, type RecipientRow } from '../rows.ts'

/**
 * Whose an entry is: that of the people and groups whom its author has chosen.
 *
 * - As long as nobody is at it or through with it, it is for all who belong to them now, but for who has given it back. When
 *   nobody else is left, she is asked again; and when nobody is left at all, it still tells whose it was.
 * - From then on it stays with those who have it, and only its author changes that. But what somebody keeps until its owner
 *   comes stays open to all who belong to them.
 * - Whoever has left the house isn't at it any more, and leaves it to the others if they can do it in her place. Where each
 *   does it, theirs doesn't wait for her part, unless she comes back.
 * - Of a series that nobody has done for a while, as in a hotel that closes for the winter, only the last day that is due is
 *   for those who come later, or come back. The days before it go on telling whose they were, also once she has left.
 */
export type Holder = Pick<RecipientRow, 'userID' | 'state' | 'stepID'>

/** Whom the author wants, as far as they are here. */
export interface Choice {
  chosen: number[]
  /** Those of them whom she names only now: they are asked, whatever was before. */
  named: number[]
  /** She takes somebody off. */
  isLess: boolean
  isHere: (userID: number) => boolean
  /** A day of a series that is gone by: nobody else comes to it. */
  isOver: boolean
  /** A later one is due as well: nobody comes to it, even where nobody else is left. */
  isOvertaken: boolean
}

const isActive = ({ state }: Holder) => state !== 'inactive'

/** Has taken no step since it became hers. */
export const isUntouched = ({ state, stepID }: Holder) =>
  stepID === null && (state === 'pending' || state === 'inProgress')

/** Who has an entry now, after those who `had` it. Whoever has given it back stays among them, "inactive". */
export function holdersNow(
  day: DayRow,
  had: Holder[],
  { chosen, named, isLess, isHere, isOver, isOvertaken }: Choice,
): Holder[] {
  if (isOvertaken) {
    // As long as somebody is at it, it stays in the lists, and others can't accept it.
    const hasStopped = (one: Holder) => isOpen(one) && !isUntouched(one) && !isHere(one.userID)
    return inOrder(
      day,
      had.map(one => (hasStopped(one) ? { ...one, state: 'inProgress', stepID: null } : one)),
    )
  }
  const isChosen = new Set(chosen)
  const isThrough = (one: Holder) => isActive(one) && !isOpen(one)
  const isAtIt = (one: Holder) => isThrough(one) || (isOpen(one) && !isUntouched(one) && isHere(one.userID))
  const left = isLess ? had.filter(one => isChosen.has(one.userID) || isThrough(one)) : had
  const { finishType, isKept } = workOf(day, left)
  const canReplace = finishType === 'one'
  if (day.state === 'done' || (left.some(isAtIt) && !(isKept && canReplace))) {
    const others = canReplace ? left.filter(one => !isOpen(one) || isHere(one.userID)) : left
    const waitsForEach = finishType === 'all' && day.state !== 'done' && !isOver
    return inOrder(day, joinedBy(waitsForEach ? ownParts(others, isHere) : others, named))
  }
  const present = chosen.length ? left.filter(one => isChosen.has(one.userID) || isAtIt(one)) : left
  const known = new Set(present.map(one => one.userID))
  const now = joinedBy(present, isOver ? named : [...named, ...chosen.filter(userID => !known.has(userID))])
  return inOrder(day, now.some(isActive) ? now : joinedBy(now, chosen))
}

/** Without having given it back. */
const hasLeft = ({ state, stepID }: Holder) => state === 'inactive' && stepID === null

/** Where each does it, whoever has left has no part in it, unless all others are through with theirs. */
function ownParts(holders: Holder[], isHere: Choice['isHere']): Holder[] {
  const isWanted = (one: Holder) => isOpen(one) || hasLeft(one)
  const goesOn = (one: Holder) => one.state === 'inEvaluation' || (isWanted(one) && isHere(one.userID))
  if (!holders.some(goesOn)) return holders
  return holders.map(one => {
    if (!isWanted(one)) return one
    if (!isHere(one.userID)) return { ...one, state: 'inactive', stepID: null }
    return hasLeft(one) ? { ...one, state: 'pending' } : one
  })
}

/** With those of these people who have no part in it yet. */
function joinedBy(holders: Holder[], people: number[]): Holder[] {
  const active = new Set(holders.filter(isActive).map(one => one.userID))
  const added = new Set(people.filter(userID => !active.has(userID)))
  const others = holders.filter(one => !added.has(one.userID))
  return [...others, ...[...added].map(userID => ({ userID, state: 'pending' as const, stepID: null }))]
}

/** Whoever hasn't taken a step yet stands where a new entry would have her: that depends on all who do it. */
function inOrder(day: DayRow, holders: Holder[]): Holder[] {
  const work = workOf(day, holders)
  return holders.map(one => (isUntouched(one) ? { ...one, state: firstState(work, one.userID) } : one))
}

/** Keeps what is different now. A step may have waited since `time`. */
export function writeHolders(
  db: Database,
  { eventID }: Pick<DayRow, 'eventID'>,
  had: Holder[],
  now: Holder[],
  time = unixNow(),
) {
  const before = new Map(had.map(one => [one.userID, one]))
  const isSame = ({ userID, state, stepID }: Holder) =>
    before.get(userID)?.state === state && before.get(userID)!.stepID === stepID
  db.run(
    `INSERT OR REPLACE INTO taskRecipients (eventID, userID, state, stepID, since)
     SELECT ?, value ->> 'userID', value ->> 'state', value ->> 'stepID', ? FROM json_each(?)`,
    eventID,
    time,
    JSON.stringify(now.filter(one => !isSame(one))),
  )
  db.run(
    'DELETE FROM taskRecipients WHERE eventID = ? AND userID NOT IN (SELECT value FROM json_each(?))',
    eventID,
    JSON.stringify(now.map(one => one.userID)),
  )
}
