import { initialStateOf, isOpen, type FinishType } from '../../../../api/tasks/taskStates.ts'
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

const isInProgress = (recipient: RecipientProgress) => isOpen(recipient) && !isUntouched(recipient)

const hasFinished = (recipient: RecipientProgress) => isActive(recipient) && !isOpen(recipient)

/** Whether a recipient has finished, or has started and still works here. */
const hasStarted = (recipient: RecipientProgress, isHere: RecipientChoice['isHere']) =>
  hasFinished(recipient) || (isInProgress(recipient) && isHere(recipient.userID))

/**
 * Returns the new recipients of an occurrence, based on the current ones. Users who declined stay in the list as
 * "inactive". The numbers are those of the rules above.
 */
export function nextRecipients(
  occurrence: OccurrenceRow,
  current: RecipientProgress[],
  choice: RecipientChoice,
): RecipientProgress[] {
  // Rule 1
  if (choice.isOvertaken) return withInitialStates(occurrence, resetLeavers(current, choice.isHere))

  const chosenIDs = new Set(choice.chosen)
  const remaining = choice.hasRemoved
    ? current.filter(recipient => chosenIDs.has(recipient.userID) || hasFinished(recipient))
    : current
  const { finishType, isToolEntry } = taskProgress(occurrence, remaining)
  const isStarted = remaining.some(recipient => hasStarted(recipient, choice.isHere))
  const staysOpenForOthers = isToolEntry && finishType === 'one'
  const isRule2 = occurrence.state === 'done' || (isStarted && !staysOpenForOthers)
  const next = isRule2
    ? recipientsOfStartedTask(occurrence, finishType, remaining, choice)
    : recipientsOfOpenTask(remaining, choice)
  return withInitialStates(occurrence, next)
}

/**
 * Rule 1: resets recipients who had started the task and have left. Otherwise it would stay in progress, and nobody else
 * could accept it.
 */
const resetLeavers = (recipients: RecipientProgress[], isHere: RecipientChoice['isHere']): RecipientProgress[] =>
  recipients.map(recipient => {
    if (!isInProgress(recipient) || isHere(recipient.userID)) return recipient
    return { ...recipient, state: 'inProgress', stepID: null }
  })

/** Rule 2: the recipients stay, except those who have left and aren't needed. */
function recipientsOfStartedTask(
  { state }: OccurrenceRow,
  finishType: FinishType,
  recipients: RecipientProgress[],
  { added, isHere, isOver }: RecipientChoice,
): RecipientProgress[] {
  let staying = recipients
  if (finishType === 'one') staying = recipients.filter(recipient => !isOpen(recipient) || isHere(recipient.userID))
  if (finishType === 'all' && state !== 'done' && !isOver) staying = withoutLeavers(recipients, isHere)
  return withAdded(staying, added)
}

/** Rule 3: the task is for all chosen users, except those who declined. */
function recipientsOfOpenTask(
  recipients: RecipientProgress[],
  { chosen, added, isHere, isOver }: RecipientChoice,
): RecipientProgress[] {
  const chosenIDs = new Set(chosen)
  // If none of the chosen users works here any more, the recipients stay.
  const staying = chosen.length
    ? recipients.filter(recipient => chosenIDs.has(recipient.userID) || hasStarted(recipient, isHere))
    : recipients
  const stayingIDs = new Set(staying.map(recipient => recipient.userID))
  const newMembers = isOver ? [] : chosen.filter(userID => !stayingIDs.has(userID))
  const next = withAdded(staying, [...added, ...newMembers])
  // If all have declined, ask them again.
  return next.some(isActive) ? next : withAdded(next, chosen)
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

/** Adds users as pending recipients, unless they are active recipients already. */
function withAdded(recipients: RecipientProgress[], userIDs: number[]): RecipientProgress[] {
  const activeIDs = new Set(recipients.filter(isActive).map(recipient => recipient.userID))
  const addedIDs = new Set(userIDs.filter(userID => !activeIDs.has(userID)))
  // An added user may be in the list as "inactive".
  const others = recipients.filter(recipient => !addedIDs.has(recipient.userID))
  const added = [...addedIDs].map(userID => ({ userID, state: 'pending' as const, stepID: null }))
  return [...others, ...added]
}

/** Sets the state of recipients who haven't done anything yet. It depends on who else does the task. */
function withInitialStates(occurrence: OccurrenceRow, recipients: RecipientProgress[]): RecipientProgress[] {
  const progress = taskProgress(occurrence, recipients)
  return recipients.map(recipient => {
    if (!isUntouched(recipient)) return recipient
    return { ...recipient, state: initialStateOf(progress, recipient.userID) }
  })
}

/** Stores the recipients that have changed. `time` is when the user acted: queued actions arrive later. */
export function storeRecipients(
  db: Database,
  { eventID }: Pick<OccurrenceRow, 'eventID'>,
  previous: RecipientProgress[],
  next: RecipientProgress[],
  time = unixNow(),
) {
  const previousByID = new Map(previous.map(recipient => [recipient.userID, recipient]))
  const hasChanged = ({ userID, state, stepID }: RecipientProgress) => {
    const before = previousByID.get(userID)
    return before?.state !== state || before.stepID !== stepID
  }
  db.run(
    `INSERT OR REPLACE INTO taskRecipients (eventID, userID, state, stepID, since)
     SELECT ?, value ->> 'userID', value ->> 'state', value ->> 'stepID', ? FROM json_each(?)`,
    eventID,
    time,
    JSON.stringify(next.filter(hasChanged)),
  )
  db.run(
    'DELETE FROM taskRecipients WHERE eventID = ? AND userID NOT IN (SELECT value FROM json_each(?))',
    eventID,
    JSON.stringify(next.map(recipient => recipient.userID)),
  )
}
