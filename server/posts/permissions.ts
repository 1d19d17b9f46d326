import type { RecipientsJson } from '../../api/common.ts'
import type { RightsOverview } from '../../api/rights.ts'
import type { Database } from '../core/data/database.ts'
import { adminsOf } from '../core/org/rights.ts'
import { recipientRows, type PostRow } from './rows.ts'

export interface NamedRow {
  userID: number | null
  groupID: number | null
}

/**
 * Returns the author, and the users and groups of these rows. Former members are left out, since they have no access.
 */
export function activePeople(
  db: Database,
  { quorlID, createrID }: Pick<PostRow, 'quorlID' | 'createrID'>,
  rows: NamedRow[],
): RecipientsJson {
  const userIDs = new Set([createrID])
  const groupIDs = new Set<number>()
  for (const { userID, groupID } of rows) {
    if (userID !== null) userIDs.add(userID)
    if (groupID !== null) groupIDs.add(groupID)
  }
  const hasLeft = (userID: number) =>
    !!db.get("SELECT 1 FROM memberships WHERE quorlID = ? AND userID = ? AND isActivated = '0'", quorlID, userID)
  return { user: [...userIDs].filter(userID => !hasLeft(userID)), group: [...groupIDs] }
}

/** Returns who may read, edit and delete a post, in the format of its form. */
export function postPermissions(db: Database, post: PostRow): RightsOverview {
  const { ID, quorlID, readPublic, recipientEdit } = post
  const rows = recipientRows(db, ID)
  const recipients = rows.filter(({ isReader }) => !isReader)
  return {
    success: true,
    itemRights: {
      read: readPublic === 2 ? { all: true } : activePeople(db, post, rows),
      edit: activePeople(db, post, recipientEdit ? recipients : []),
      delete: activePeople(db, post, []),
    },
    globalRights: { user: adminsOf(db, quorlID) },
  }
}
