import type { Database } from '../core/data/database.ts'
import { quorlsWithArea } from '../core/org/rights.ts'
import type { SearchItem } from '../entries/searchable.ts'

/** Returns the searchable data of users. They are found in every hotel where they are active. */
export const searchablePeople = (db: Database, IDs: number[]): SearchItem[] =>
  db
    .all<{ ID: number; name: string; position: string; department: string; quorlIDs: string }>(
      `SELECT ID, name, position, department, json_group_array(quorlID) AS quorlIDs
       FROM users JOIN memberships ON userID = users.ID
       WHERE users.ID IN (SELECT value FROM json_each(?)) AND isActivated != '0' GROUP BY users.ID`,
      JSON.stringify(IDs),
    )
    .map(({ ID, name, position, department, quorlIDs }) => ({
      ID,
      dayID: 0,
      quorlIDs: JSON.parse(quorlIDs),
      list: 'user',
      time: 0,
      title: name,
      codes: [],
      names: [],
      texts: [[position, department].filter(Boolean).join(', ')],
    }))

export interface FoundPerson {
  ID: number
  name: string
  quorlID: number
}

/**
 * Returns a function that finds users in these hotels, except where the requester has no access to the list of members.
 */
export function createPeopleFinder(db: Database, userID: number, quorlIDs: number[]) {
  const open = JSON.stringify(quorlsWithArea(db, userID, quorlIDs, 'noMembers'))
  return (ID: number): FoundPerson | undefined =>
    db.get<FoundPerson>(
      `SELECT users.ID, name, quorlID FROM users JOIN memberships ON userID = users.ID
       WHERE users.ID = ? AND isActivated != '0' AND quorlID IN (SELECT value FROM json_each(?))
       ORDER BY quorlID != homequorlID LIMIT 1`,
      ID,
      open,
    )
}
