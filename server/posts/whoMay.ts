import type { RecipientsJson } from '../../api/common.ts'
import type { RightsOverview } from '../../api/rights.ts'
import type { Database } from '../core/data/database.ts'
import { adminsOf } from '../core/house/rights.ts'
import { recipientRows, type PostRow } from './rows.ts'

export interface NamedRow {
  userID: number | null
  groupID: number | null
}

/** Its author, and the people and groups of these rows: whoever has left may do nothing any more. */
export function named(
  db: Database,
  { quorlID, createrID }: Pick<PostRow, 'quorlID' | 'createrID'>,
  rows: NamedRow[],
): RecipientsJson {
  const hasLeft = (userID: number) =>
    !!db.get("SELECT 1 FROM memberships WHERE quorlID = ? AND userID = ? AND isActivated = '0'", quorlID, userID)
  const user = new Set([createrID, ...rows.flatMap(row => row.userID ?? [])])
  return {
    user: [...user].filter(userID => !hasLeft(userID)),
    group: [...new Set(rows.flatMap(row => row.groupID ?? []))],
  }
}

/** Who may do what with a post, in the words of its form. */
export function whoMay(db: Database, post: PostRow): RightsOverview {
  const { ID, quorlID, readPublic, recipientEdit } = post
  const rows = recipientRows(db, ID)
  const recipients = rows.filter(({ isReader }) => !isReader)
  return {
    success: true,
    itemRights: {
      read: readPublic === 2 ? { all: true } : named(db, post, rows),
      edit: named(db, post, recipientEdit ? recipients : []),
      delete: named(db, post, []),
    },
    globalRights: { user: adminsOf(db, quorlID) },
  }
}
