import type { RecipientsJson } from '../../../../api/common.ts'
import { taskStateOf, type TaskProgress } from '../../../../api/tasks/taskStates.ts'
import type { Database } from '../../../core/data/database.ts'
import { timezoneOfQuorl } from '../../../core/org/people.ts'
import { localTime } from '../../../core/time/localTime.ts'
import { unixNow } from '../../../core/time/time.ts'
import { markNotificationsRead } from '../../../entries/notifications/notify.ts'
import { removeFollowersWithoutAccess, setReaderFlag } from '../../../entries/readers.ts'
import { lockOfList } from '../../taskLists.ts'
import { hasPeople, usersIn } from '../../people.ts'
import { mayRead } from '../../rights.ts'
import { optionsOf, taskRef, recipientsOf, taskProgress, type OccurrenceRow } from '../../rows.ts'
import { repeats } from '../../series/series.ts'
import { nextRecipients, storeRecipients } from './nextRecipients.ts'

export const dispatchersFor = (db: Database, occurrence: OccurrenceRow) =>
  usersIn(db, occurrence.quorlID, optionsOf(occurrence).dispatcher ?? {}, lockOfList(occurrence.list))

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
  const [options, before] = [optionsOf(occurrence), optionsOf(previous)]
  const presentUsersIn = (people: RecipientsJson) =>
    usersIn(db, occurrence.quorlID, people, lockOfList(occurrence.list))
  const current = recipientsOf(db, [occurrence.eventID])
  const presentIDs = new Set(presentUsersIn({ user: current.map(recipient => recipient.userID) }))
  const chosen = presentUsersIn(options.recipients)
  const isForNobody = !chosen.length && !current.length && hasPeople(options.recipients)
  const recipients = nextRecipients(occurrence, current, {
    // If the groups of a series have no members left, the next occurrence goes to the recipients of the previous one.
    chosen: isForNobody ? previousRecipients(db, occurrence) : chosen,
    added: presentUsersIn(addedTo(before.recipients, options.recipients)),
    hasRemoved: hasPeople(addedTo(options.recipients, before.recipients)),
    isHere: userID => presentIDs.has(userID),
    isOver: isPastOccurrence(db, occurrence),
    isOvertaken,
  })
  storeRecipients(db, occurrence, current, recipients)
  const observers = isOvertaken ? [] : presentUsersIn(options.observers)
  const removedObservers = presentUsersIn(addedTo(options.observers, before.observers))
  removeUninvolved(
    db,
    occurrence,
    [...current.map(recipient => recipient.userID), ...removedObservers],
    [...recipients.map(recipient => recipient.userID), ...observers],
  )
  for (const userID of observers) setReaderFlag(db, taskRef(occurrence), userID, 'isObserver', true)
  if (previous.isPublic && !occurrence.isPublic) {
    removeFollowersWithoutAccess(db, taskRef(occurrence), userID => mayRead(db, occurrence, userID), observers)
  }
  updateState(db, occurrence, taskProgress(occurrence, recipients))
}

const previousRecipients = (db: Database, { taskID, planned }: OccurrenceRow): number[] =>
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
  const involved = new Set(currentIDs)
  for (const userID of previousIDs.filter(ID => !involved.has(ID))) {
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

/** Returns the users and groups that are in `now`, but not in `before`. */
const addedTo = (before: RecipientsJson, now: RecipientsJson): RecipientsJson => ({
  user: now.user?.filter(ID => !before.user?.includes(ID)),
  group: now.group?.filter(ID => !before.group?.includes(ID)),
  all: now.all && !before.all,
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
