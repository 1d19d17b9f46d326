import type { Id, RecipientsJson } from '../../../api/common.ts'
import type { Database } from '../data/database.ts'

/** The people and groups of this quorl among those that a form names: a number from elsewhere would tell a name. */
export function chosen(db: Database, quorlID: number, { user = [], group = [], all }: RecipientsJson = {}) {
  const here = (sql: string, IDs: Id[]) => {
    const found = db.all<{ ID: number }>(`${sql} AND quorlID = ?`, JSON.stringify(IDs.map(Number)), quorlID)
    const known = new Set(found.map(({ ID }) => ID))
    return [...new Set(IDs.map(Number))].filter(ID => known.has(ID))
  }
  return {
    user: here('SELECT userID AS ID FROM memberships WHERE userID IN (SELECT value FROM json_each(?))', user),
    group: here('SELECT ID FROM groups WHERE ID IN (SELECT value FROM json_each(?))', group),
    ...(all && { all }),
  }
}

/** Gives each of them a row of her own, which says the same of all. */
export function addChosen(db: Database, table: string, row: object, quorlID: number, named: RecipientsJson) {
  const { user, group } = chosen(db, quorlID, named)
  for (const userID of user) db.insert(table, { ...row, userID })
  for (const groupID of group) db.insert(table, { ...row, groupID })
}
