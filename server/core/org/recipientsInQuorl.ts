import type { Id, RecipientsJson } from '../../../api/common.ts'
import type { Database } from '../data/database.ts'

/** Returns the users and groups of a form that belong to this hotel. IDs from other hotels would reveal names. */
export function recipientsInQuorl(db: Database, quorlID: number, { user = [], group = [], all }: RecipientsJson = {}) {
  const idsInQuorl = (sql: string, IDs: Id[]) => {
    const members = db.all<{ ID: number }>(`${sql} AND quorlID = ?`, JSON.stringify(IDs.map(Number)), quorlID)
    const knownIDs = new Set(members.map(({ ID }) => ID))
    return [...new Set(IDs.map(Number))].filter(ID => knownIDs.has(ID))
  }
  return {
    user: idsInQuorl('SELECT userID AS ID FROM memberships WHERE userID IN (SELECT value FROM json_each(?))', user),
    group: idsInQuorl('SELECT ID FROM groups WHERE ID IN (SELECT value FROM json_each(?))', group),
    ...(all && { all }),
  }
}

/** Inserts one copy of the row for each of these users and groups. */
export function insertForRecipients(db: Database, table: string, row: object, quorlID: number, named: RecipientsJson) {
  const { user, group } = recipientsInQuorl(db, quorlID, named)
  for (const userID of user) db.insert(table, { ...row, userID })
  for (const groupID of group) db.insert(table, { ...row, groupID })
}
