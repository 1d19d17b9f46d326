/*
 * Assembles the comments of an entry into threads, as one particular reader sees them. Files and
 * reactions are loaded once for the whole entry and then looked up by comment, while the comments
 * themselves take one query per thread. An entry without a stored thread gets an empty, open one
 * with ID 0.
 */
import type { CommentPool, CommentRecord, CommentThread } from '../../../api/entries/comments.ts'
import { omitNulls, type Database } from '../../core/data/database.ts'
import { threadsOf, type CommentRow } from '../commentRows.ts'
import { noFiles, poolsOf } from '../files/attachments.ts'
import type { EntryRef } from '../entry.ts'
import { commentReactions, noReactions } from './reactions.ts'

/** The thread of an entry without comments. It is stored with the first comment. */
const emptyThread: CommentThread = { ID: 0, type: 'STANDARD', open: 1, commentCount: 0, comments: {} }

/** Returns the comments of an entry, for the field `commentPool` of its record. */
export function commentPool(db: Database, entryRef: EntryRef, readerID: number): CommentPool {
  const threadRows = threadsOf(db, entryRef)
  const [firstThread] = threadRows
  if (!firstThread) return { ID: 0, threads: [emptyThread] }

  const files = poolsOf(db, entryRef)
  const reactions = commentReactions(db, entryRef, readerID)
  // The order of the fields matters: omitNulls drops a null isReplyTo, and the later line puts it
  // back as an empty string. Comments without files or reactions get the shared defaults.
  const commentRecord = (comment: CommentRow): CommentRecord => ({
    ...omitNulls(comment),
    headline: '',
    isReplyTo: comment.isReplyTo ?? '',
    updateTime: comment.updateTime ?? undefined,
    ...(files.get(`comment/${comment.ID}`) ?? noFiles),
    subjectReactionPool: reactions.get(comment.ID) ?? noReactions,
  })
  const threads = threadRows.map((thread): CommentThread => {
    const comments = db.all<CommentRow>('SELECT * FROM comments WHERE threadID = ? ORDER BY ID', thread.ID)
    return {
      ...(omitNulls(thread) as Omit<CommentThread, 'comments' | 'commentCount'>),
      commentCount: comments.length,
      comments: Object.fromEntries(comments.map(comment => [comment.ID, commentRecord(comment)])),
    }
  })
  return { ID: firstThread.ID, threads }
}
