import type { Database } from './database.ts'

/** Whether this person is in the quorl's group of administrators. */
export const isAdmin = (db: Database, userID: number, quorlID: number): boolean =>
  !!db.get(
    `SELECT 1 FROM groupMembers JOIN groups ON groups.ID = groupID
     WHERE userID = ? AND quorlID = ? AND name = 'Admin' AND isPublic = 0`,
    userID,
    quorlID,
  )
