import { initialStateOf, isOpen } from '../../../../api/tasks/taskStates.ts'
import type { Database } from '../../../core/data/database.ts'
import { unixNow } from '../../../core/time/time.ts'
import { taskProgress, type OccurrenceRow, type RecipientRow } from '../../rows.ts'

/*
 * Who has a task. Its author chooses users and groups, but groups change, and users decline tasks or leave the hotel.
 * The first rule that applies wins:
 *
 * 1. A later occurrence of the series is due, too (`isOvertaken`): the recipients stay, even if all of them have left.
 * 2. The task is done or was started: the recipients stay. Only the author can add others, and remove those who haven't
 *    finished. A task was started if a recipient who still works here has taken a step, or if anybody has finished.
 *    Exception: an open entry of a tool for which one recipient is enough, such as lost property, follows rule 3. So
 *    new group members can return it to its owner, too.
 * 3. Otherwise, the task is for all chosen users and the current members of the chosen groups, except those who
 *    declined.
 *    - If all of them have declined, they are asked again.
 *    - If none of them works here any more, the recipients stay, so that the task still shows whose it was.
 *    - New group members don't get past occurrences of a series (`isOver`), unless nobody else is left.
 *
 * If a recipient leaves the hotel after a colleague has started the task:
 *
 * | `finishType` | The recipient who left                                                                     |
 * | ------------ | ------------------------------------------------------------------------------------------ |
 * | "one"        | is removed, since the others can do it                                                     |
 * | "all"        | is inactive until they are back, but stays if all others are done, or in a past occurrence |
 * | "coop"       | stays                                                                                      |
 *
 * So "inactive" means two things: with a `stepID`, the recipient has declined; without one, they have left the hotel.
 */

/** A recipient, with the step that led to their state. */
export type RecipientProgress = Pick<RecipientRow, 'userID' | 'state' | 'stepID'>

/**
 * Everything that decides who gets the task. `chosen` are the users whom the author selected, individually or by group,
 * and who work in the hotel.
 */
export interface RecipientChoice {
  chosen: number[]
  /** Users whom the author has added in this edit. They become recipients even if they had declined before. */
  added: number[]
  /** Whether the author has removed a recipient in this edit. */
  hasRemoved: boolean
  /** Whether a user works in the hotel, and isn't locked out of this kind of task. */
  isHere: (userID: number) => boolean
  /** Whether this is a past occurrence of a series. */
  isOver: boolean
  /**
   * Whether a later occurrence of the series is due, too. Only checked when a group or membership changes, not for
   * edits.
   */
  isOvertaken: boolean
}

const isActive = ({ state }: RecipientProgress) => state !== 'inactive'

/** Whether the recipient hasn't taken any step yet. */
export const isUntouched = ({ state, stepID }: RecipientProgress) =>
  stepID === null && (state === 'pending' || state === 'inProgress')

/**
 * Returns the new recipients of an occurrence, based on the current ones. Users who declined stay in the list as
 * "inactive".
 */
export function nextRecipients(
  occurrence: OccurrenceRow,
  current: RecipientProgress[],
  { chosen, added, hasRemoved, isHere, isOver, isOvertaken }: RecipientChoice,
): RecipientProgress[] {
  if (isOvertaken) {
    // Reset recipients who had started the task and have left: otherwise it would stay in progress, and nobody else
    // could accept it.
    const hasStopped = (recipient: RecipientProgress) =>
      isOpen(recipient) && !isUntouched(recipient) && !isHere(recipient.userID)
    return withInitialStates(
      occurrence,
      current.map(recipient =>
        hasStopped(recipient) ? { ...recipient, state: 'inProgress', stepID: null } : recipient,
      ),
    )
  }
  const isChosen = new Set(chosen)
  const hasFinished = (recipient: RecipientProgress) => isActive(recipient) && !isOpen(recipient)
  const isWorking = (recipient: RecipientProgress) =>
    hasFinished(recipient) || (isOpen(recipient) && !isUntouched(recipient) && isHere(recipient.userID))
  const remaining = hasRemoved
    ? current.filter(recipient => isChosen.has(recipient.userID) || hasFinished(recipient))
    : current
  const { finishType, isToolEntry } = taskProgress(occurrence, remaining)
  const canReplace = finishType === 'one'
  if (occurrence.state === 'done' || (remaining.some(isWorking) && !(isToolEntry && canReplace))) {
    const others = canReplace
      ? remaining.filter(recipient => !isOpen(recipient) || isHere(recipient.userID))
      : remaining
    const waitsForEach = finishType === 'all' && occurrence.state !== 'done' && !isOver
    return withInitialStates(occurrence, withAdded(waitsForEach ? withoutLeavers(others, isHere) : others, added))
  }
  const present = chosen.length
    ? remaining.filter(recipient => isChosen.has(recipient.userID) || isWorking(recipient))
    : remaining
  const presentIDs = new Set(present.map(recipient => recipient.userID))
  const next = withAdded(present, isOver ? added : [...added, ...chosen.filter(userID => !presentIDs.has(userID))])
  return withInitialStates(occurrence, next.some(isActive) ? next : withAdded(next, chosen))
}

/** Whether the recipient is inactive because they have left the hotel, not because they declined the task. */
const hasLeft = ({ state, stepID }: RecipientProgress) => state === 'inactive' && stepID === null

/**
 * For tasks that every recipient does separately: deactivates recipients who have left the hotel, and reactivates those
 * who are back. Changes nothing if nobody else still has to do the task: it would become done just because somebody has
 * left.
 */
function withoutLeavers(recipients: RecipientProgress[], isHere: RecipientChoice['isHere']): RecipientProgress[] {
  const isUnfinished = (recipient: RecipientProgress) => isOpen(recipient) || hasLeft(recipient)
  const isStillActive = (recipient: RecipientProgress) =>
    recipient.state === 'inEvaluation' || (isUnfinished(recipient) && isHere(recipient.userID))
  if (!recipients.some(isStillActive)) return recipients
  return recipients.map(recipient => {
    if (!isUnfinished(recipient)) return recipient
    if (!isHere(recipient.userID)) return { ...recipient, state: 'inactive', stepID: null }
    return hasLeft(recipient) ? { ...recipient, state: 'pending' } : recipient
  })
}

/** Adds the users in `people` as pending recipients, unless they are active recipients already. */
function withAdded(recipients: RecipientProgress[], people: number[]): RecipientProgress[] {
  const active = new Set(recipients.filter(isActive).map(recipient => recipient.userID))
  const added = new Set(people.filter(userID => !active.has(userID)))
  const others = recipients.filter(recipient => !added.has(recipient.userID))
  return [...others, ...[...added].map(userID => ({ userID, state: 'pending' as const, stepID: null }))]
}

/** Sets the state of recipients who haven't done anything yet. It depends on who else does the task. */
function withInitialStates(occurrence: OccurrenceRow, recipients: RecipientProgress[]): RecipientProgress[] {
  const progress = taskProgress(occurrence, recipients)
  return recipients.map(recipient =>
    isUntouched(recipient) ? { ...recipient, state: initialStateOf(progress, recipient.userID) } : recipient,
  )
}

/** Stores the recipients that have changed. `time` is when the user acted: queued actions arrive later. */
export function storeRecipients(
  db: Database,
  { eventID }: Pick<OccurrenceRow, 'eventID'>,
  previous: RecipientProgress[],
  next: RecipientProgress[],
  time = unixNow(),
) {
  const before = new Map(previous.map(recipient => [recipient.userID, recipient]))
  const isSame = ({ userID, state, stepID }: RecipientProgress) =>
    before.get(userID)?.state === state && before.get(userID)!.stepID === stepID
  db.run(
    `INSERT OR REPLACE INTO taskRecipients (eventID, userID, state, stepID, since)
     SELECT ?, value ->> 'userID', value ->> 'state', value ->> 'stepID', ? FROM json_each(?)`,
    eventID,
    time,
    JSON.stringify(next.filter(recipient => !isSame(recipient))),
  )
  db.run(
    'DELETE FROM taskRecipients WHERE eventID = ? AND userID NOT IN (SELECT value FROM json_each(?))',
    eventID,
    JSON.stringify(next.map(recipient => recipient.userID)),
  )
}
