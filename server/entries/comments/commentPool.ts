import type { CommentPool, CommentRecord, CommentThread } from '../../../api/entries/comments.ts'
import { known, type Database } from '../../core/data/database.ts'
import { threadsOf, type CommentRow } from '../commentRows.ts'
import { noFiles, poolsOf } from '../files/attachments.ts'
import type { EntryPlace } from '../entry.ts'
import { commentReactions, noReactions } from './reactions.ts'

/** An entry that nobody has commented on yet has a thread too; it is written down with the first comment. */
const emptyThread: CommentThread = { ID: 0, type: 'STANDARD', open: 1, commentCount: 0, comments: {} }

/** What an entry's own record carries as `commentPool`. */
export function commentPool(db: Database, place: EntryPlace, readerID: number): CommentPool {
  const rows = threadsOf(db, place)
  if (!rows.length) return { ID: 0, threads: [emptyThread] }
  const files = poolsOf(db, place)
  const reactions = commentReactions(db, place, readerID)
  const threads = rows.map((thread): CommentThread => {
    const comments = db.all<CommentRow>('SELECT * FROM comments WHERE threadID = ? ORDER BY ID', thread.ID)
    const records = comments.map((comment): CommentRecord => ({
      ...known(comment),
      headline: '',
      isReplyTo: comment.isReplyTo ?? '',
      updateTime: comment.updateTime ?? undefined,
      ...(files.get(`comment/${comment.ID}`) ?? noFiles),
      subjectReactionPool: reactions.get(comment.ID) ?? noReactions,
    }))
    return {
      ...(known(thread) as Omit<CommentThread, 'comments' | 'commentCount'>),
      commentCount: records.length,
      comments: Object.fromEntries(records.map(record => [record.ID, record])),
    }
  })
  return { ID: rows[0]!.ID, threads }
}
