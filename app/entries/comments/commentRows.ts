import { hasValue, sameId } from '@/core/text.ts'
import type { CommentPool, CommentRecord, CommentThread } from '@api/entries/comments.ts'
import type { Id } from '@api/common.ts'

export interface CommentRow {
  comment: CommentRecord
  replies: CommentRecord[]
}

const minVisibleRows = 4

const byId = (a: CommentRecord, b: CommentRecord) => Number(a.ID) - Number(b.ID)

/** Returns the latest comment thread of a type, since an entry may contain older ones. */
export const threadOf = (pool: CommentPool | undefined, type: CommentThread['type']) =>
  pool?.threads.findLast(thread => thread.type === type)

/** A placeholder for a deleted comment that has replies. */
const placeholder = (
  ID: Id,
  { threadID, createTime }: Pick<CommentRecord, 'threadID' | 'createTime'>,
): CommentRecord => ({
  ID,
  threadID,
  createTime,
  createrID: false,
  text: '',
  headline: '',
  contentType: 'text/html',
  attachementPoolID: '0',
  attachements: [],
})

/** Where the user is writing among the comments: the comment that they edit or answer. */
export interface WritingPosition {
  edited?: CommentRecord
  reply?: Id
}

/**
 * Returns comments with their replies, the oldest first. A comment that the user is editing or replying to is included,
 * even if it was deleted.
 */
export function commentRows(
  comments: CommentRecord[],
  { edited, reply: answered }: WritingPosition = {},
): CommentRow[] {
  const isGone = edited && !comments.some(({ ID }) => sameId(ID, edited.ID))
  const sorted = [...comments, ...(isGone ? [edited] : [])].sort(byId)
  const rows = new Map<string, CommentRow>()
  for (const comment of sorted) if (!comment.isReplyTo) rows.set(String(comment.ID), { comment, replies: [] })
  for (const reply of sorted) {
    if (!reply.isReplyTo) continue
    const parent = String(reply.isReplyTo)
    if (!rows.has(parent)) rows.set(parent, { comment: placeholder(reply.isReplyTo, reply), replies: [] })
    rows.get(parent)!.replies.push(reply)
  }
  if (answered && !rows.has(String(answered))) {
    rows.set(String(answered), { comment: placeholder(answered, { threadID: 0, createTime: 0 }), replies: [] })
  }
  return [...rows.values()].sort((a, b) => byId(a.comment, b.comment))
}

/** The sent comments that the entry doesn't contain yet, or only in an older version. */
export const missingIn = (stored: CommentRecord[], sent: CommentRecord[]) =>
  sent.filter(
    ({ ID, updateTime = 0 }) => !stored.some(one => sameId(one.ID, ID) && (one.updateTime ?? 0) >= updateTime),
  )

/** The entry's comments, updated with those that were sent. */
export const withSent = (stored: CommentRecord[], sent: CommentRecord[]) => [
  ...stored.filter(one => !sent.some(({ ID }) => sameId(one.ID, ID))),
  ...sent,
]

/**
 * Returns how many of the oldest comments to collapse. On a first visit, all but the last four; later, those that the
 * user has read. The last four, and the one where the user is writing, are never collapsed.
 */
export function hiddenCount(
  rows: CommentRow[],
  previousReadTime: number | false = false,
  { edited, reply: answered }: WritingPosition = {},
): number {
  const writtenAt = rows.findIndex(
    ({ comment, replies }) =>
      sameId(comment.ID, answered) || [comment, ...replies].some(({ ID }) => sameId(ID, edited?.ID)),
  )
  const foldable = Math.max(0, Math.min(rows.length - minVisibleRows, writtenAt < 0 ? Infinity : writtenAt))
  if (!previousReadTime) return foldable
  let read = 0
  for (const { comment, replies } of rows) {
    if (comment.createrID === false) continue
    const newest = Math.max(comment.createTime, ...replies.map(reply => reply.createTime))
    if (newest > previousReadTime) break
    if (newest < previousReadTime) read++
  }
  return Math.min(read, foldable)
}

/**
 * Returns the time after which comments are marked as new. If the user has read none of them, none are marked, since
 * marking all would be useless.
 */
export function newAfter(comments: CommentRecord[], previousReadTime: number | false = false): number {
  const read = comments.filter(comment => !previousReadTime || comment.createTime <= previousReadTime)
  return Math.max(0, ...(read.length ? read : comments).map(comment => comment.createTime))
}

export const isClosed = (thread: CommentThread | undefined) => Boolean(thread) && !hasValue(thread!.open)

export const isBy = (comment: CommentRecord, userID: Id | undefined) => sameId(comment.createrID || null, userID)
