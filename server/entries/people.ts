import type { UserEntry } from '../../api/org/directory.ts'
import type { Database } from '../core/data/database.ts'
import { userColumns } from '../core/org/people.ts'

/** Returns users by ID, with the names and pictures that these hotels may see. */
export const peopleByID = (db: Database, userIDs: Iterable<number>, quorlIDs: number[]) =>
  new Map(
    db
      .all<UserEntry & { ID: number }>(
        `SELECT ${userColumns} FROM users WHERE ID IN (SELECT value FROM json_each(?2))`,
        JSON.stringify(quorlIDs),
        JSON.stringify([...userIDs]),
      )
      .map(person => [person.ID, person]),
  )
