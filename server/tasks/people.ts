import type { RecipientsJson } from '../../api/tasks.ts'
import type { Database } from '../core/database.ts'
import { isAdmin, isLockedOut } from '../core/rights.ts'
import { lockOfList, type TaskList } from './kinds.ts'
import { optionsOf, type DayRow } from './reading/rows.ts'

/** The people behind a choice of people and groups: those who are active here and not kept out. */
export function peopleIn(db: Database, quorlID: number, chosen: RecipientsJson, lock: TaskList['lock']): number[] {
  const { user = [], group = [], all = false } = chosen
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

/** SQL that tells whether person ?1 may read a row of `taskDays`, apart from areas that are locked for her. */
export const hasPart = `(
  isPublic = 1 OR createrID = ?1
  OR EXISTS (SELECT 1 FROM taskRecipients WHERE taskRecipients.eventID = taskDays.eventID AND userID = ?1)
  OR EXISTS (SELECT 1 FROM entryReaders
    WHERE kind = 'task' AND entryID = taskID AND entryReaders.dayID = taskDays.dayID AND userID = ?1 AND isObserver = 1)
  OR EXISTS (SELECT 1 FROM taskDispatchers WHERE taskDispatchers.eventID = taskDays.eventID AND userID = ?1)
  OR EXISTS (SELECT 1 FROM groups JOIN groupMembers ON groupID = groups.ID
    WHERE groups.quorlID = taskDays.quorlID AND name = 'Admin' AND groups.isPublic = 0 AND userID = ?1))`

type Day = Pick<DayRow, 'eventID' | 'quorlID' | 'list' | 'createrID' | 'options' | 'isTemplate'>

/** Templates are there for everybody, drafts for their author. */
export const mayRead = (
  db: Database,
  day: Pick<DayRow, 'eventID' | 'quorlID' | 'list' | 'isDraft' | 'createrID'>,
  userID: number,
): boolean =>
  (!day.isDraft || day.createrID === userID) &&
  !isLockedOut(db, userID, day.quorlID, lockOfList(day.list)) &&
  !!db.get(
    `SELECT 1 FROM taskDays JOIN memberships ON memberships.quorlID = taskDays.quorlID AND memberships.userID = ?1
     WHERE eventID = ?2 AND isActivated != '0' AND (list = 'template' OR ${hasPart})`,
    userID,
    day.eventID,
  )

/** Answers for the entry: evaluates results, reminds, deletes. */
export const manages = (db: Database, day: Pick<Day, 'createrID' | 'quorlID'>, userID: number): boolean =>
  day.createrID === userID || isAdmin(db, userID, day.quorlID)

const isListed = (db: Database, table: 'taskRecipients' | 'taskDispatchers', eventID: number, userID: number) =>
  !!db.get(`SELECT 1 FROM ${table} WHERE eventID = ? AND userID = ?`, eventID, userID)

export const dispatches = (db: Database, day: Pick<Day, 'eventID'>, userID: number): boolean =>
  isListed(db, 'taskDispatchers', day.eventID, userID)

export const dispatchersOf = (db: Database, { eventID }: Pick<Day, 'eventID'>): number[] =>
  db
    .all<{ userID: number }>('SELECT userID FROM taskDispatchers WHERE eventID = ?', eventID)
    .map(({ userID }) => userID)

export function mayEdit(db: Database, day: Day & Pick<DayRow, 'state'>, userID: number): boolean {
  if (manages(db, day, userID)) return true
  if (day.state === 'inDispatch' && dispatches(db, day, userID)) return true
  return optionsOf(day).recipientEdit && isListed(db, 'taskRecipients', day.eventID, userID)
}
