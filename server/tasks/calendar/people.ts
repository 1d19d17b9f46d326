import type { Database } from '../../core/data/database.ts'
import type { AppointmentDay } from './rows.ts'

/** SQL that tells whether a row names this person, herself or by a group; everybody of the house is named by none. */
export const names = (row: string, person: string, isOfHouse: string) => `(${row}.userID = ${person}
  OR (${row}.groupID, ${person}) IN (SELECT groupID, userID FROM groupMembers)
  OR (${row}.userID IS NULL AND ${row}.groupID IS NULL AND ${isOfHouse}))`

const has = (state: string) => `instr(',' || states || ',', ',${state},')`

/** SQL for the memberships in hotel ?1 of those who see its calendars. Who is kept out hears nothing. */
const isLetIn = `quorlID = ?1 AND isActivated != '0' AND NOT ${has('noCalendar')}`

/**
 * Those who are invited to an appointment, or follow it because its author wants it. To ask `names` of each person in the
 * hotel would take long where hundreds are invited by name. `among` these few it takes next to no time.
 */
export const chosen = (
  db: Database,
  { versionID, quorlID }: AppointmentDay,
  isObserver: 0 | 1,
  among?: number[],
): number[] =>
  db
    .all<{ userID: number }>(
      `WITH people AS (SELECT userID, groupID FROM appointmentPeople WHERE versionID = ?2 AND isObserver = ?3)
       SELECT userID FROM memberships
       WHERE ${isLetIn} ${among ? 'AND userID IN (SELECT value FROM json_each(?4))' : ''} AND (
         userID IN (SELECT userID FROM people)
         OR userID IN (SELECT groupMembers.userID FROM people JOIN groupMembers USING (groupID))
         OR (NOT ${has('external')} AND EXISTS (SELECT 1 FROM people WHERE userID IS NULL AND groupID IS NULL)))
       ORDER BY userID`,
      quorlID,
      versionID,
      isObserver,
      ...(among ? [JSON.stringify(among)] : []),
    )
    .map(({ userID }) => userID)

export const participantsOf = (db: Database, day: AppointmentDay, among?: number[]): number[] =>
  chosen(db, day, 0, among)

export interface Mark {
  dayID: number
  userID: number
  isObserver: 0 | 1
  isIgnorer: 0 | 1
}

const selectMarks = `
  SELECT dayID, userID, isObserver, isIgnorer FROM entryReaders JOIN memberships USING (userID)
  WHERE ${isLetIn} AND kind = 'calendar' AND entryID = ?2 AND (isObserver OR isIgnorer)`

/** What people have said of a day for themselves. */
export const marksOf = (db: Database, { quorlID, taskID, dayID }: AppointmentDay): Mark[] =>
  db.all<Mark>(`${selectMarks} AND dayID = ?3`, quorlID, taskID, dayID)

/** The same of all its days, from those who follow one of them, or are `chosen` to. Hundreds may have muted hundreds of days. */
export const marksOfFollowers = (db: Database, { quorlID, taskID }: AppointmentDay, chosen: number[]): Mark[] =>
  db.all<Mark>(
    `${selectMarks} AND (isObserver OR userID IN (SELECT value FROM json_each(?3)))`,
    quorlID,
    taskID,
    JSON.stringify(chosen),
  )

export const observersOf = (db: Database, day: AppointmentDay): number[] => [
  ...new Set([...chosen(db, day, 1), ...marksOf(db, day).flatMap(one => (one.isObserver ? one.userID : []))]),
]
