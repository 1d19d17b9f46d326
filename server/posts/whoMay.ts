import type { RecipientsJson } from '../../api/common.ts'
import type { RightsOverview } from '../../api/rights.ts'
import type { Database } from '../core/data/database.ts'
import { adminsOf } from '../core/house/rights.ts'
import { recipientRows, type PostRow } from './rows.ts'

export interface NamedRow {
  userID: number | null
  groupID: number | null
}

/** The people and groups of these rows, and these people besides. */
export const named = (rows: NamedRow[], ...user: number[]): RecipientsJson => ({
  user: [...new Set([...user, ...rows.flatMap(row => row.userID ?? [])])],
  group: [...new Set(rows.flatMap(row => row.groupID ?? []))],
})

/** Who may do what with a post, in the words of its form. */
export function whoMay(db: Database, { ID, quorlID, createrID, readPublic, recipientEdit }: PostRow): RightsOverview {
  const rows = recipientRows(db, ID)
  const recipients = rows.filter(({ isReader }) => !isReader)
  return {
    success: true,
    itemRights: {
      read: readPublic === 2 ? { all: true } : named(rows, createrID),
      edit: named(recipientEdit ? recipients : [], createrID),
      delete: named([], createrID),
    },
    globalRights: { user: adminsOf(db, quorlID) },
  }
}
