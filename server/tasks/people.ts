import type { RecipientsJson } from '../../api/common.ts'
import type { TaskEditRequest } from '../../api/tasks/taskEditing.ts'
import type { Database } from '../core/data/database.ts'
import { adminsOf } from '../core/org/rights.ts'
import { unixNow } from '../core/time/time.ts'
import { lockOfList, type TaskList } from './taskLists.ts'
import type { OccurrenceRow } from './rows.ts'

/**
 * Returns the users that a selection of users and groups stands for: those who are active in the hotel and not locked
 * out of the list.
 */
export function usersIn(db: Database, quorlID: number, selection: RecipientsJson, lock: TaskList['lock']): number[] {
  if (!hasPeople(selection)) return []
  const { user = [], group = [], all = false } = selection
  return db
    .all<{ userID: number }>(
      `SELECT userID FROM memberships
       WHERE quorlID = ?1 AND isActivated != '0' AND ',' || states || ',' NOT LIKE ?2
         AND (?3 OR userID IN (SELECT value FROM json_each(?4))
           OR userID IN (SELECT userID FROM groupMembers WHERE groupID IN (SELECT value FROM json_each(?5))))
       ORDER BY userID`,
      quorlID,
      `%,${lock},%`,
      all ? 1 : 0,
      JSON.stringify(user.map(Number)),
      JSON.stringify(group.map(Number)),
    )
    .map(({ userID }) => userID)
}

/** Like `usersIn()`, for the hotel and the list of a task. */
export const usersForTask = (
  db: Database,
  { quorlID, list }: Pick<OccurrenceRow, 'quorlID' | 'list'>,
  selection: RecipientsJson,
): number[] => usersIn(db, quorlID, selection, lockOfList(list))

/** Whether the selection names anybody, including users who don't work in this hotel. */
export const hasPeople = ({ user = [], group = [], all }: RecipientsJson) =>
  Boolean(all) || user.length + group.length > 0

/**
 * Returns who is the creator of a task after an edit: the user may take the task over, or hand it over to somebody
 * else. Check before that the user may manage it.
 */
export function newCreater(
  db: Database,
  { quorlID, createrID }: { quorlID: number; createrID: number },
  { becomeCreater, newCreaterID }: Pick<TaskEditRequest['editOptions'], 'becomeCreater' | 'newCreaterID'>,
  userID: number,
  lock: TaskList['lock'],
): number {
  if (!becomeCreater && !newCreaterID) return createrID
  const requestedID = Number(newCreaterID) || userID
  const isAvailable = usersIn(db, quorlID, { user: [requestedID] }, lock).length > 0
  return isAvailable ? requestedID : createrID
}

/** Returns who is responsible for a task: its creator, or the administrators if the creator has left the hotel. */
export function responsibleUsers(
  db: Database,
  { quorlID, createrID }: Pick<OccurrenceRow, 'quorlID' | 'createrID'>,
): number[] {
  const hasLeft = db.get(
    "SELECT 1 FROM memberships WHERE quorlID = ? AND userID = ? AND isActivated = '0'",
    quorlID,
    createrID,
  )
  return hasLeft ? adminsOf(db, quorlID) : [createrID]
}

export const dispatchersOf = (db: Database, { eventID }: Pick<OccurrenceRow, 'eventID'>): number[] =>
  db
    .all<{ userID: number }>('SELECT userID FROM taskDispatchers WHERE eventID = ?', eventID)
    .map(({ userID }) => userID)

/**
 * Returns the users who assigned the task to others, but didn't create it: they dispatched it or passed it on. This is
 * derived from notifications.
 */
export const usersWhoAssigned = (db: Database, { taskID, dayID, createrID }: OccurrenceRow): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT DISTINCT createrID AS userID FROM notifications
       WHERE kind = 'task' AND entryID = ? AND dayID = ? AND action IN ('assign', 'dispatch') AND createrID != ?
       EXCEPT SELECT userID FROM activities WHERE kind = 'task' AND entryID = ? AND action = 'add'`,
      taskID,
      dayID,
      createrID,
      taskID,
    )
    .map(({ userID }) => userID)

/**
 * Returns the open tasks that have no other active recipient than this user. A series counts once, with its next
 * occurrence. A missed occurrence counts only if the next one isn't stored yet, since that is months away.
 */
export const tasksWithoutOtherRecipient = (db: Database, userID: number, quorlID: number) =>
  db.all<{ eventID: number; title: string }>(
    `SELECT eventID, title, min(deadline) FROM taskRecipients AS own JOIN taskDays USING (eventID)
       JOIN taskVersions ON taskVersions.ID = taskDays.versionID JOIN tasks ON tasks.ID = taskID
     WHERE userID = ?1 AND own.state NOT IN ('inactive', 'inEvaluation', 'done')
       AND (repeatType = 'noRepeat' OR deadline NOT BETWEEN 1 AND ?3 OR nextDay IS NOT NULL
         AND NOT EXISTS (SELECT 1 FROM taskDays AS later WHERE later.taskID = tasks.ID AND later.dayID > taskDays.dayID))
       AND taskDays.quorlID = ?2 AND isDone = 0 AND taskDays.state != 'inDispatch' AND taskDays.list != 'template'
       AND NOT EXISTS (SELECT 1 FROM taskRecipients AS other JOIN memberships USING (userID)
         WHERE other.eventID = own.eventID AND other.userID != ?1 AND other.state NOT IN ('inactive', 'done')
           AND memberships.quorlID = ?2 AND isActivated != '0')
     GROUP BY taskID ORDER BY min(deadline)`,
    userID,
    quorlID,
    unixNow(),
  )
