import { hasValue, sameId } from '@/core/text.ts'
import type { CommentPool, CommentRecord, CommentThread } from '@api/entries/comments.ts'
import type { Id } from '@api/common.ts'

/** A comment with its replies. */
export interface CommentRow {
  comment: CommentRecord
  replies: CommentRecord[]
}

/** As many of the newest comments are shown at first. */
const visibleAtFirst = 4

const byId = (a: CommentRecord, b: CommentRecord) => Number(a.ID) - Number(b.ID)

/** The last of its type: entries may carry older ones. */
export const threadOf = (pool: CommentPool | undefined, type: CommentThread['type']) =>
  pool?.threads.findLast(thread => thread.type === type)

/** Stands for a comment that was deleted while others had answered it. */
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

/** Where somebody writes among the comments: what she changes, or answers. */
export interface WritingPlace {
  edited?: CommentRecord
  reply?: Id
}

/** The oldest first, each with what was answered to it. One that somebody is just changing or answering keeps its place. */
export function commentRows(comments: CommentRecord[], { edited, reply: answered }: WritingPlace = {}): CommentRow[] {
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

/** Those that the entry doesn't show yet as the server has taken them. */
export const notYetIn = (stored: CommentRecord[], sent: CommentRecord[]) =>
  sent.filter(
    ({ ID, updateTime = 0 }) => !stored.some(one => sameId(one.ID, ID) && (one.updateTime ?? 0) >= updateTime),
  )

/** Each once: as she has sent it, or as the entry shows it. */
export const withSent = (stored: CommentRecord[], sent: CommentRecord[]) => [
  ...stored.filter(one => !sent.some(({ ID }) => sameId(one.ID, ID))),
  ...sent,
]

/**
 * How many of the oldest rows stay folded: those beyond the last four or, for someone who was here before, all that she
 * has read, but again not the last four, nor where she writes.
 */
export function hiddenCount(
  rows: CommentRow[],
  previousReadTime: number | false = false,
  { edited, reply: answered }: WritingPlace = {},
): number {
  const writtenAt = rows.findIndex(
    ({ comment, replies }) =>
      sameId(comment.ID, answered) || [comment, ...replies].some(({ ID }) => sameId(ID, edited?.ID)),
  )
  const foldable = Math.max(0, Math.min(rows.length - visibleAtFirst, writtenAt < 0 ? Infinity : writtenAt))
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

/** From when on comments are new to the reader. Where she has read none of them there is nothing to set them off from. */
export function newAfter(comments: CommentRecord[], previousReadTime: number | false = false): number {
  const read = comments.filter(comment => !previousReadTime || comment.createTime <= previousReadTime)
  return Math.max(0, ...(read.length ? read : comments).map(comment => comment.createTime))
}

export const isClosed = (thread: CommentThread | undefined) => Boolean(thread) && !hasValue(thread!.open)

export const isBy = (comment: CommentRecord, userID: Id | undefined) => sameId(comment.createrID || null, userID)
