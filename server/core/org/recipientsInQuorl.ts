import type { Id, RecipientsJson } from '../../../api/common.ts'
import type { Database } from '../data/database.ts'

interface QuorlRecipients {
  user: number[]
  group: number[]
  all?: RecipientsJson['all']
}

/** Returns the users and groups of a form that belong to this hotel. IDs from other hotels would reveal names. */
export function recipientsInQuorl(db: Database, quorlID: number, selected: RecipientsJson = {}): QuorlRecipients {
  const { user = [], group = [], all } = selected
  const membersSql = 'SELECT userID AS ID FROM memberships WHERE userID IN (SELECT value FROM json_each(?))'
  const groupsSql = 'SELECT ID FROM groups WHERE ID IN (SELECT value FROM json_each(?))'
  const recipients: QuorlRecipients = {
    user: idsInQuorl(db, quorlID, membersSql, user),
    group: idsInQuorl(db, quorlID, groupsSql, group),
  }
  if (all) recipients.all = all
  return recipients
}

/** Returns those of the selected IDs that the query finds in this hotel, without duplicates, in their order. */
function idsInQuorl(db: Database, quorlID: number, sql: string, selected: Id[]): number[] {
  const selectedIDs = selected.map(Number)
  const rows = db.all<{ ID: number }>(`${sql} AND quorlID = ?`, JSON.stringify(selectedIDs), quorlID)
  const foundIDs = new Set(rows.map(({ ID }) => ID))
  return [...new Set(selectedIDs)].filter(ID => foundIDs.has(ID))
}

/** Inserts one copy of the row for each of these users and groups. */
export function insertForRecipients(
  db: Database,
  table: string,
  row: object,
  quorlID: number,
  selected: RecipientsJson,
) {
  const { user, group } = recipientsInQuorl(db, quorlID, selected)
  for (const userID of user) db.insert(table, { ...row, userID })
  for (const groupID of group) db.insert(table, { ...row, groupID })
}
