import type { RecipientsJson } from '../../../../api/common.ts'
import { taskStateOf, type TaskProgress } from '../../../../api/tasks/taskStates.ts'
import type { Database } from '../../../core/data/database.ts'
import { timezoneOfQuorl } from '../../../core/org/people.ts'
import { localTime } from '../../../core/time/localTime.ts'
import { unixNow } from '../../../core/time/time.ts'
import { markNotificationsRead } from '../../../entries/notifications/notify.ts'
import { removeFollowersWithoutAccess, setReaderFlag } from '../../../entries/readers.ts'
import { hasPeople, usersForTask } from '../../people.ts'
import { mayRead } from '../../rights.ts'
import {
  optionsOf,
  taskRef,
  recipientsOf,
  taskProgress,
  type OccurrenceRow,
  type RecipientRow,
  type TaskOptions,
} from '../../rows.ts'
import { repeats } from '../../series/series.ts'
import { nextRecipients, storeRecipients, type RecipientChoice } from './nextRecipients.ts'

export const dispatchersFor = (db: Database, occurrence: OccurrenceRow) =>
  usersForTask(db, occurrence, optionsOf(occurrence).dispatcher ?? {})

/** Replaces the dispatchers of a task. Without dispatchers, it goes to its recipients directly. */
export function setDispatchers(db: Database, { eventID }: OccurrenceRow, people: number[]) {
  db.run('DELETE FROM taskDispatchers WHERE eventID = ?', eventID)
  for (const userID of people) db.insert('taskDispatchers', { eventID, userID })
  db.run('UPDATE taskDays SET state = ? WHERE eventID = ?', people.length ? 'inDispatch' : 'inProgress', eventID)
}

/**
 * Updates recipients and observers after an edit, or after a group or membership has changed. `previous` is the task
 * before the edit. For `isOvertaken`, see `RecipientChoice`.
 */
export function updateParticipants(
  db: Database,
  occurrence: OccurrenceRow,
  previous: Pick<OccurrenceRow, 'options' | 'isPublic'> = occurrence,
  isOvertaken = false,
) {
  const options = optionsOf(occurrence)
  const previousOptions = optionsOf(previous)
  const previousRecipients = recipientsOf(db, [occurrence.eventID])
  const choice = loadChoice(db, occurrence, previousOptions, previousRecipients, isOvertaken)
  const recipients = nextRecipients(occurrence, previousRecipients, choice)
  storeRecipients(db, occurrence, previousRecipients, recipients)

  const observers = isOvertaken ? [] : usersForTask(db, occurrence, options.observers)
  const removedObservers = usersForTask(db, occurrence, onlyIn(previousOptions.observers, options.observers))
  const previouslyInvolved = [...previousRecipients.map(recipient => recipient.userID), ...removedObservers]
  const involved = [...recipients.map(recipient => recipient.userID), ...observers]
  removeUninvolved(db, occurrence, previouslyInvolved, involved)
  for (const userID of observers) setReaderFlag(db, taskRef(occurrence), userID, 'isObserver', true)
  if (previous.isPublic && !occurrence.isPublic) {
    removeFollowersWithoutAccess(db, taskRef(occurrence), userID => mayRead(db, occurrence, userID), observers)
  }
  updateState(db, occurrence, taskProgress(occurrence, recipients))
}

/** Loads everything that decides who gets a task. */
function loadChoice(
  db: Database,
  occurrence: OccurrenceRow,
  previousOptions: TaskOptions,
  previousRecipients: RecipientRow[],
  isOvertaken: boolean,
): RecipientChoice {
  const { recipients: selection } = optionsOf(occurrence)
  const previousSelection = previousOptions.recipients
  const previousIDs = previousRecipients.map(recipient => recipient.userID)
  const presentIDs = new Set(usersForTask(db, occurrence, { user: previousIDs }))
  let chosen = usersForTask(db, occurrence, selection)
  // If the groups of a series have no members left, the next occurrence goes to the recipients of the previous one.
  if (!chosen.length && !previousRecipients.length && hasPeople(selection)) {
    chosen = recipientsOfPreviousOccurrence(db, occurrence)
  }
  return {
    chosen,
    added: usersForTask(db, occurrence, onlyIn(selection, previousSelection)),
    hasRemoved: hasPeople(onlyIn(previousSelection, selection)),
    isHere: userID => presentIDs.has(userID),
    isOver: isPastOccurrence(db, occurrence),
    isOvertaken,
  }
}

const recipientsOfPreviousOccurrence = (db: Database, { taskID, planned }: OccurrenceRow): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT userID FROM taskRecipients WHERE state != 'inactive' AND eventID = (
         SELECT eventID FROM taskDays WHERE taskID = ? AND planned < ? ORDER BY planned DESC LIMIT 1)`,
      taskID,
      planned,
    )
    .map(({ userID }) => userID)

/**
 * Ends the observation of a task by users who are no longer involved, and marks their notifications of it as read,
 * except for the creator's.
 */
function removeUninvolved(db: Database, occurrence: OccurrenceRow, previousIDs: number[], currentIDs: number[]) {
  const stillInvolved = new Set(currentIDs)
  for (const userID of previousIDs) {
    if (stillInvolved.has(userID)) continue
    setReaderFlag(db, taskRef(occurrence), userID, 'isObserver', false)
    if (userID !== occurrence.createrID) markNotificationsRead(db, taskRef(occurrence), userID)
  }
}

/** Returns how many days ago the deadline was, by the calendar of the hotel. */
export function daysAgo(db: Database, { deadline, quorlID }: OccurrenceRow): number {
  const timezone = timezoneOfQuorl(db, quorlID)
  return localTime(unixNow(), timezone).day - localTime(deadline, timezone).day
}

/**
 * Whether this is an occurrence of a series that was due before today, so that nobody has to do it any more.
 * Occurrences without a deadline never expire.
 */
export const isPastOccurrence = (db: Database, occurrence: OccurrenceRow): boolean =>
  repeats(occurrence) && occurrence.deadline > 0 && daysAgo(db, occurrence) > 0

/** Returns the users and groups that are in `selection`, but not in `other`. */
const onlyIn = (selection: RecipientsJson, other: RecipientsJson): RecipientsJson => ({
  user: selection.user?.filter(ID => !other.user?.includes(ID)),
  group: selection.group?.filter(ID => !other.group?.includes(ID)),
  all: selection.all && !other.all,
})

/**
 * Updates the state of a task from the states of its recipients. `time` is when the user acted: queued actions arrive
 * later.
 */
export function updateState(
  db: Database,
  occurrence: Pick<OccurrenceRow, 'eventID' | 'state'>,
  progress: TaskProgress,
  time = unixNow(),
) {
  const state = taskStateOf(progress)
  if (state === occurrence.state) return
  db.run('UPDATE taskDays SET state = ?, stateTime = ? WHERE eventID = ?', state, time, occurrence.eventID)
}
