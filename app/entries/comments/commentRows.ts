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
  { edited, reply: answeredID }: WritingPosition = {},
): CommentRow[] {
  const isEditedDeleted = edited && !comments.some(({ ID }) => sameId(ID, edited.ID))
  const visibleComments = isEditedDeleted ? [...comments, edited] : [...comments]
  visibleComments.sort(byId)

  const rows = new Map<string, CommentRow>()
  const addRow = (comment: CommentRecord) => rows.set(String(comment.ID), { comment, replies: [] })
  visibleComments.filter(({ isReplyTo }) => !isReplyTo).forEach(addRow)
  for (const reply of visibleComments) {
    if (!reply.isReplyTo) continue
    const parentID = String(reply.isReplyTo)
    if (!rows.has(parentID)) addRow(placeholder(reply.isReplyTo, reply))
    rows.get(parentID)!.replies.push(reply)
  }
  const isAnsweredDeleted = answeredID && !rows.has(String(answeredID))
  if (isAnsweredDeleted) addRow(placeholder(answeredID, { threadID: 0, createTime: 0 }))
  return [...rows.values()].sort((a, b) => byId(a.comment, b.comment))
}

/** Returns the sent comments that the entry doesn't contain yet, or only in an older version. */
export function missingIn(stored: CommentRecord[], sent: CommentRecord[]): CommentRecord[] {
  const isStored = ({ ID, updateTime: sentUpdateTime = 0 }: CommentRecord) =>
    stored.some(comment => sameId(comment.ID, ID) && (comment.updateTime ?? 0) >= sentUpdateTime)
  return sent.filter(comment => !isStored(comment))
}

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
  { edited, reply: answeredID }: WritingPosition = {},
): number {
  const isWritingIn = ({ comment, replies }: CommentRow) =>
    sameId(comment.ID, answeredID) || [comment, ...replies].some(({ ID }) => sameId(ID, edited?.ID))
  const writingIndex = rows.findIndex(isWritingIn)

  let collapsibleCount = Math.max(0, rows.length - minVisibleRows)
  if (writingIndex >= 0) collapsibleCount = Math.min(collapsibleCount, writingIndex)
  if (!previousReadTime) return collapsibleCount
  return Math.min(countReadRows(rows, previousReadTime), collapsibleCount)
}

/** Returns how many rows the user has read, up to the first one with a new comment. */
function countReadRows(rows: CommentRow[], previousReadTime: number): number {
  let readCount = 0
  for (const { comment, replies } of rows) {
    const isDeleted = comment.createrID === false
    if (isDeleted) continue
    const newestTime = Math.max(comment.createTime, ...replies.map(({ createTime }) => createTime))
    if (newestTime > previousReadTime) break
    // The user may not have read what was written in the same second.
    if (newestTime < previousReadTime) readCount++
  }
  return readCount
}

/**
 * Returns the time after which comments are marked as new. If the user has read none of them, none are marked, since
 * marking all would be useless.
 */
export function newAfter(comments: CommentRecord[], previousReadTime: number | false = false): number {
  const readComments = comments.filter(({ createTime }) => !previousReadTime || createTime <= previousReadTime)
  const unmarkedComments = readComments.length ? readComments : comments
  return Math.max(0, ...unmarkedComments.map(({ createTime }) => createTime))
}

export const isClosed = (thread: CommentThread | undefined) => Boolean(thread) && !hasValue(thread!.open)

export const isBy = (comment: CommentRecord, userID: Id | undefined) => sameId(comment.createrID || null, userID)
