import type { Database } from '../../core/data/database.ts'
import type { AppointmentOccurrence } from './rows.ts'

/**
 * SQL: whether a row names this user, directly or through a group. A row without a user and a group stands for all
 * internal users.
 */
export const namesUserSql = (row: string, person: string, isOfHouse: string) => `(${row}.userID = ${person}
  OR (${row}.groupID, ${person}) IN (SELECT groupID, userID FROM groupMembers)
  OR (${row}.userID IS NULL AND ${row}.groupID IS NULL AND ${isOfHouse}))`

const hasStateSql = (state: string) => `instr(',' || states || ',', ',${state},')`

/** SQL condition: memberships of hotel ?1 with access to its calendars. Other users aren't notified. */
const mayUseCalendarsSql = `quorlID = ?1 AND isActivated != '0' AND NOT ${hasStateSql('noCalendar')}`

/**
 * Returns the users whom the author has invited, or made observers. This doesn't use `namesUserSql`, which is slow if
 * hundreds are invited by name. With `among`, only these users are checked, which is fast.
 */
export const chosenUsers = (
  db: Database,
  { versionID, quorlID }: AppointmentOccurrence,
  isObserver: 0 | 1,
  among?: number[],
): number[] =>
  db
    .all<{ userID: number }>(
      `WITH people AS (SELECT userID, groupID FROM appointmentPeople WHERE versionID = ?2 AND isObserver = ?3)
       SELECT userID FROM memberships
       WHERE ${mayUseCalendarsSql} ${among ? 'AND userID IN (SELECT value FROM json_each(?4))' : ''} AND (
         userID IN (SELECT userID FROM people)
         OR userID IN (SELECT groupMembers.userID FROM people JOIN groupMembers USING (groupID))
         OR (NOT ${hasStateSql('external')} AND EXISTS (SELECT 1 FROM people WHERE userID IS NULL AND groupID IS NULL)))
       ORDER BY userID`,
      quorlID,
      versionID,
      isObserver,
      ...(among ? [JSON.stringify(among)] : []),
    )
    .map(({ userID }) => userID)

export const invitedUsers = (db: Database, occurrence: AppointmentOccurrence, among?: number[]): number[] =>
  chosenUsers(db, occurrence, 0, among)

export interface Mark {
  dayID: number
  userID: number
  isObserver: 0 | 1
  isIgnorer: 0 | 1
}

const selectMarksSql = `
  SELECT dayID, userID, isObserver, isIgnorer FROM entryReaders JOIN memberships USING (userID)
  WHERE ${mayUseCalendarsSql} AND kind = 'calendar' AND entryID = ?2 AND (isObserver OR isIgnorer)`

/** Returns who has chosen to observe or mute this occurrence. */
export const marksOf = (db: Database, { quorlID, taskID, dayID }: AppointmentOccurrence): Mark[] =>
  db.all<Mark>(`${selectMarksSql} AND dayID = ?3`, quorlID, taskID, dayID)

/**
 * Like marksOf(), but for all occurrences of the series, and only for users who observe one of them or are in `chosen`:
 * hundreds of users may have muted hundreds of occurrences.
 */
export const marksOfFollowers = (db: Database, { quorlID, taskID }: AppointmentOccurrence, chosen: number[]): Mark[] =>
  db.all<Mark>(
    `${selectMarksSql} AND (isObserver OR userID IN (SELECT value FROM json_each(?3)))`,
    quorlID,
    taskID,
    JSON.stringify(chosen),
  )

export const observersOf = (db: Database, occurrence: AppointmentOccurrence): number[] => [
  ...new Set([
    ...chosenUsers(db, occurrence, 1),
    ...marksOf(db, occurrence).flatMap(mark => (mark.isObserver ? mark.userID : [])),
  ]),
]
