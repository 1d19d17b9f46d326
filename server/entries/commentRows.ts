/*
 * Describes stored comment threads and comments, and looks up the threads or the number of
 * comments of one entry, which is identified by kind, ID and dayID together.
 */
import type { Database } from '../core/data/database.ts'
import type { EntryRef } from './entry.ts'

export interface ThreadRow {
  ID: number
  type: 'STANDARD' | 'BOT'
  open: 0 | 1
  closerID: number | null
  closeTime: number | null
}

export interface CommentRow {
  ID: number
  threadID: number
  createrID: number
  text: string
  contentType: 'text/html' | 'text/plain'
  isReplyTo: number | null
  createTime: number
  /**
   * Set only for a comment that was queued offline; createTime is its arrival even then.
   */
  writtenTime: number | null
  updateTime: number | null
}

export const threadsOf = (db: Database, { kind, ID, dayID }: EntryRef) =>
  db.all<ThreadRow>(
    'SELECT ID, type, open, closerID, closeTime FROM commentThreads WHERE kind = ? AND entryID = ? AND dayID = ?',
    kind,
    ID,
    dayID,
  )

/**
 * The count spans all threads of the entry. An aggregate without GROUP BY yields one row even
 * without matches, hence the `!`.
 */
export const commentCount = (db: Database, { kind, ID, dayID }: EntryRef): number =>
  db.get<{ count: number }>(
    `SELECT count(*) AS count FROM comments JOIN commentThreads ON commentThreads.ID = threadID
     WHERE kind = ? AND entryID = ? AND dayID = ?`,
    kind,
    ID,
    dayID,
  )!.count
