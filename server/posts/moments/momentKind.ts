import type { MomentRecord } from '../../../api/posts/moments.ts'
import type { Database } from '../../core/data/database.ts'
import { hasRight } from '../../core/org/rights.ts'
import { productsOf } from '../../core/org/tools.ts'
import { commentPool } from '../../entries/comments/commentPool.ts'
import { editVersion } from '../../entries/editing/edits.ts'
import type { Entry } from '../../entries/entry.ts'
import type { EntryKind } from '../../entries/entryKind.ts'
import { noFiles, poolsOf } from '../../entries/files/attachments.ts'
import { commentReactions, noReactions } from '../../entries/comments/reactions.ts'
import { listRoles, findReader } from '../../entries/readers.ts'
import { beginning } from '../../entries/richText.ts'

export interface MomentRow {
  ID: number
  quorlID: number
  text: string
  createrID: number
  createTime: number
}

export const momentRow = (db: Database, ID: number) => db.get<MomentRow>('SELECT * FROM moments WHERE ID = ?', ID)

export const maySeeMoments = (db: Database, userID: number, quorlID: number): boolean =>
  productsOf(db, quorlID).includes('moments') && hasRight(db, userID, quorlID, 'moment', 'read')

const titleLength = 60

export function momentEntry(db: Database, { ID, quorlID, text, createrID, createTime }: MomentRow): Entry {
  return {
    kind: 'moment',
    ID,
    dayID: 0,
    itemType: 'moment',
    quorlID,
    title: beginning(text, titleLength),
    createrID,
    createTime,
    mayRead: userID => maySeeMoments(db, userID, quorlID),
    rights(userID) {
      const mayEdit = createrID === userID || hasRight(db, userID, quorlID, 'moment', 'edit')
      return { comment: true, edit: mayEdit, close: mayEdit }
    },
    getParticipants: () => [createrID],
  }
}

/** Returns a moment with its comments, reactions and files: the list shows all of these. */
export function momentRecord(db: Database, moment: MomentRow, readerID: number): MomentRecord {
  const entry = momentEntry(db, moment)
  const { comment, edit } = entry.rights(readerID)
  const { ID, quorlID, text, createrID, createTime } = moment
  return {
    ID,
    itemType: 'moment',
    quorlID,
    text,
    createrID,
    createTime,
    editVersion: editVersion(db, entry),
    ...(poolsOf(db, entry).get('') ?? noFiles),
    commentPool: commentPool(db, entry, readerID),
    subjectReactionPool: commentReactions(db, entry, readerID).get(0) ?? noReactions,
    roles: listRoles(db, entry, readerID).map(({ userID, roles, firstReadTime }) => ({
      objType: 'projectUser',
      objID: userID,
      roles: roles.join(' '),
      firstReadTime,
    })),
    currentUserRights: { comment, edit, delete: edit, ignore: true },
    previousReadTime: findReader(db, entry, readerID)?.readTime || false,
  }
}

/** Describes moments to the code for comments, reactions, files and notifications. */
export const momentKind: EntryKind = {
  name: 'moment',
  commentBase: 'moments/comments',
  attachmentBase: 'moments/attachement',
  reactionBase: 'moments/reactions',
  find(db, ID) {
    const moment = momentRow(db, ID)
    return moment && momentEntry(db, moment)
  },
  commentResponseFields: (db, { ID }, userID) => ({ moment: momentRecord(db, momentRow(db, ID)!, userID) }),
}
