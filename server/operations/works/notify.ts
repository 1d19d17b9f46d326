import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import type { ActionType } from '../../entries/notifications/actionTypes.ts'
import { requestAction, notify, type EntryActivity } from '../../entries/notifications/notify.ts'
import { resolveWorkNotifications, textForRooms } from './assignWork.ts'
import { workAccessIn } from '../rights.ts'
import { findUnit, workRef, type WorkRow } from './rows.ts'

const entryOf = (work: WorkRow) => ({ ...workRef(work), quorlID: work.quorlID })

/**
 * Users to notify about unassigned works in a hotel: those who may assign them, are present, and also do or
 * administrate such work. The front desk may assign them, too, but is only included if there is nobody else. If all are
 * absent, they are notified anyway.
 */
export function presentManagers(db: Database, quorlID: number, flavour: Flavour): number[] {
  const members = db.all<{ userID: number; isHelper: 0 | 1; isPresent: 0 | 1 }>(
    `SELECT userID, NOT EXISTS (
       SELECT 1 FROM absences WHERE absences.userID = memberships.userID AND ?3 BETWEEN startTime AND endTime) AS isPresent,
       EXISTS (
       SELECT 1 FROM routineHelpers AS helpers JOIN routines ON routines.ID = routineID
       WHERE helpers.userID = memberships.userID AND routines.quorlID = ?1 AND flavour = ?2) AS isHelper
     FROM memberships WHERE quorlID = ?1 AND isActivated != '0'`,
    quorlID,
    flavour,
    unixNow(),
  )
  const managers = members
    .map(member => ({ ...member, ...workAccessIn(db, member.userID, quorlID, flavour) }))
    .filter(({ manage }) => manage)
  const managersHere = managers.filter(({ isPresent }) => isPresent)
  const regularManagers = managersHere.filter(({ administrate, isHelper }) => administrate || isHelper)

  let recipients = managers
  if (regularManagers.length) recipients = regularManagers
  else if (managersHere.length) recipients = managersHere
  return recipients.map(({ userID }) => userID)
}

interface Actor {
  /** The user who took the action. */
  userID: number
  time?: number
}

/** Sends each of these users a single notification about all works. It opens the first one. */
function requestActionOn(
  db: Database,
  works: WorkRow[],
  action: ActionType,
  people: number[],
  { userID, time }: Actor,
) {
  const [first] = works
  if (!first) return
  const text = textForRooms(works.map(({ unitID }) => findUnit(db, unitID)!.name))
  const notificationIDs = requestAction(db, { entry: entryOf(first), action, userID, text, time }, people)
  if (works.length === 1) return
  // A request may name the same work twice.
  db.run(
    `INSERT OR IGNORE INTO notifiedWorks (notificationID, workID)
     SELECT notification.value, work.value FROM json_each(?) AS notification, json_each(?) AS work`,
    JSON.stringify(notificationIDs),
    JSON.stringify(works.map(({ ID }) => ID)),
  )
}

export const notifyNewAssignee = (db: Database, works: WorkRow[], userID: number, actor: Actor) =>
  requestActionOn(db, works, 'assign', [userID], actor)

/** Notifies the managers that these works are unassigned, except for the previous assignees. */
export function notifyUnassigned(
  db: Database,
  works: WorkRow[],
  actor: Actor,
  previousAssignees: (number | null)[] = [],
) {
  const [first] = works
  if (!first) return
  const managers = presentManagers(db, first.quorlID, first.flavour)
  const recipients = managers.filter(ID => !previousAssignees.includes(ID))
  requestActionOn(db, works, 'cancel', recipients, actor)
}

/**
 * Sends each assignee a single notification about all of their works. It replaces earlier notifications about these
 * works.
 */
export function notifyAssignees(db: Database, works: WorkRow[], action: ActionType, actor: Actor) {
  for (const { ID } of works) resolveWorkNotifications(db, ID)
  for (const [assignee, assigneeWorks] of Map.groupBy(works, ({ userID }) => userID)) {
    if (assignee) requestActionOn(db, assigneeWorks, action, [assignee], actor)
  }
}

/** Notifies the assignee that this room now has to be done first, because of its labels. */
export function notifyRush(db: Database, work: WorkRow, labels: string[], { userID }: Actor) {
  if (!labels.length || !work.userID) return
  requestAction(db, { entry: entryOf(work), action: 'rush', userID, text: labels.join(', ') }, [work.userID])
}

/**
 * Notifies the observers of a work, and requests an action from `askedUserID`. The notification has the current time,
 * even if the step was tapped long ago.
 */
export function notifyStep(
  db: Database,
  work: WorkRow,
  { action, userID, text }: Pick<EntryActivity, 'action' | 'userID' | 'text'>,
  askedUserID?: number,
) {
  const activity = { entry: entryOf(work), action, userID, text }
  const observers = db.all<{ userID: number }>(
    "SELECT userID FROM entryReaders WHERE kind = 'workGroup' AND entryID = ? AND isObserver = 1",
    work.ID,
  )
  const otherObservers = observers.map(observer => observer.userID).filter(ID => ID !== askedUserID)
  if (askedUserID) requestAction(db, activity, [askedUserID])
  notify(db, activity, otherObservers)
}
