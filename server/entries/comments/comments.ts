import {
  mostReaders,
  type CannotReadAnswer,
  type CannotReadRequest,
  type CommentAnswer,
  type CommentSubject,
  type CreateCommentRequest,
  type DeleteCommentRequest,
  type SaveCommentRequest,
} from '../../../api/entries/comments.ts'
import type { Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { isAdmin } from '../../core/house/rights.ts'
import { sessionOf } from '../../core/house/access.ts'
import { outdated, Refusal } from '../../core/refusal.ts'
import { id, idOrNothing, record, text, time, unused } from '../../core/requests/schemas.ts'
import { hasWaited, tapTime } from '../../core/requests/tapTime.ts'
import { minute, unixNow } from '../../core/time/time.ts'
import { threadsOf, type CommentRow, type ThreadRow } from '../commentRows.ts'
import { findPool, noFiles } from '../files/attachments.ts'
import { takeUploads } from '../files/takeUploads.ts'
import type { Entry, EntryPlace } from '../entry.ts'
import type { EntryKind } from '../entryKind.ts'
import { entryKinds } from '../entryKinds.ts'
import { activity, ask, notify, updateNotificationTexts, tellNoLonger } from '../telling/happenings.ts'
import { openEntry, subjectRef, subjectKeys } from '../openEntry.ts'
import { notifiedUsers } from '../readers.ts'
import { requireRoom } from '../requireRoom.ts'
import { beginning, cleanHtml, excerpt, hasContent, mentioned, withoutTokens } from '../richText.ts'

const maxCommentLength = 500_000
const nullableText = { type: 'string', nullable: true }
/** The keys by which requests about comments identify the entry. */
const subject = { ...subjectKeys, quorlID: unused, previousReadTime: unused, poolID: unused }
const requiredFields = {
  text: text(maxCommentLength),
  contentType: { enum: ['text/html', 'text/plain'] },
}
const optionalFields = {
  ...subject,
  ticket: nullableText,
  reply: idOrNothing,
  threadID: idOrNothing,
}

/** Returns the requested thread, or else the standard one, which is created with the first comment. */
function threadFor(db: Database, entryRef: EntryPlace, threadID?: Id | null): ThreadRow {
  const threads = threadsOf(db, entryRef)
  const thread = threads.find(({ ID }) => ID === Number(threadID)) ?? threads.find(({ type }) => type === 'STANDARD')
  if (thread) return thread
  db.run(
    'INSERT INTO commentThreads (kind, entryID, dayID) VALUES (?, ?, ?)',
    entryRef.kind,
    entryRef.ID,
    entryRef.dayID,
  )
  return threadFor(db, entryRef)
}

function openThread(db: Database, entryRef: EntryPlace, threadID?: Id | null): ThreadRow {
  const thread = threadFor(db, entryRef, threadID)
  if (!thread.open) throw new Refusal(403, 'The comments have been closed.')
  return thread
}

const enforceCommentLimit = (db: Database, threadID: number, userID: number) =>
  requireRoom(db, ['text'], 'comments WHERE threadID = ? AND createrID = ?', [threadID, userID])

const cleanText = ({ text, contentType }: Pick<CreateCommentRequest, 'text' | 'contentType'>) =>
  contentType === 'text/html' ? cleanHtml(text) : withoutTokens(text)

/** Returns when the comment was written, if it was queued offline. */
function queuedSince(request: Parameters<typeof tapTime>[0]): number | undefined {
  const tapped = tapTime(request)
  return hasWaited(tapped) ? tapped : undefined
}

const startOf = ({ text, contentType }: Pick<CommentRow, 'text' | 'contentType'>) =>
  contentType === 'text/html' ? beginning(text) : excerpt(text)

/** Returns the users whom `text` mentions and `before` didn't, including the members of groups. */
export function newlyMentioned(db: Database, text: string, before = ''): number[] {
  const previous = mentioned(before)
  const { userIDs, groupIDs } = mentioned(text)
  const members = db.all<{ userID: number }>(
    'SELECT userID FROM groupMembers WHERE groupID IN (SELECT value FROM json_each(?))',
    JSON.stringify(groupIDs.filter(ID => !previous.groupIDs.includes(ID))),
  )
  return [...userIDs.filter(ID => !previous.userIDs.includes(ID)), ...members.map(({ userID }) => userID)]
}

function notifyOfComment(
  db: Database,
  entry: Entry,
  userID: number,
  comment: CommentRow,
  mentionedUsers: number[],
  followers: number[],
) {
  const { ID: commentID } = comment
  const text = startOf(comment)
  const readers = mentionedUsers.filter(ID => entry.mayRead(ID))
  ask(db, { entry, action: 'mention', userID, text, commentID }, readers)
  // Users who are mentioned need no second notification of the same comment.
  notify(
    db,
    { entry, action: 'comment', userID, text, commentID },
    followers.filter(ID => !readers.includes(ID)),
  )
}

export function comments(app: FastifyInstance) {
  const { db } = app

  function requireSubject(request: FastifyRequest, kind: EntryKind, subject: CommentSubject) {
    const { userID } = sessionOf(request)
    const entry = openEntry(request, subjectRef(kind, subject))
    const answer = (): CommentAnswer => ({ success: true, ...kind.commentResponseFields?.(db, entry, userID) })
    return { userID, entry, rights: entry.rights(userID), answer }
  }

  const findComment = (entry: Entry, commentID: Id) => {
    const comment = db.get<CommentRow>('SELECT * FROM comments WHERE ID = ?', Number(commentID))
    if (!comment || !threadsOf(db, entry).some(({ ID }) => ID === comment.threadID)) {
      throw new Refusal(404, 'This no longer exists.')
    }
    if (openThread(db, entry, comment.threadID).type === 'BOT') {
      throw new Refusal(403, 'What a guest has been told stays as it is')
    }
    return comment
  }

  /**
   * Replies are one level deep: a reply to a reply belongs to the same parent. The parent may have just been deleted.
   */
  function parentOf(threadID: number, reply: Id | null | undefined): number | null {
    if (!reply) return null
    const parent = db.get<CommentRow>('SELECT * FROM comments WHERE ID = ?', Number(reply))
    if (parent && parent.threadID !== threadID) throw new Refusal(400, 'This no longer exists.')
    return parent?.isReplyTo ?? Number(reply)
  }

  for (const kind of entryKinds()) {
    if (!kind.commentBase) continue
    const base = `/${kind.commentBase}`

    app.post(
      `${base}/create`,
      {
        bodyLimit: 4 * maxCommentLength,
        schema: { body: record<CreateCommentRequest>(requiredFields, { ...optionalFields, createTime: time }) },
      },
      (request): CommentAnswer => {
        const { body } = request
        const { userID, entry, rights, answer } = requireSubject(request, kind, body)
        if (!rights.comment) throw new Refusal(403, 'You are not allowed to do this.')
        const text = cleanText(body)
        const writtenTime = queuedSince(request)

        const saved = db.transaction(() => {
          const thread = openThread(db, entry, body.threadID)
          if (thread.type === 'BOT' && !entry.mayChat?.()) throw new Refusal(403, 'The guest cannot be reached now')
          const isReplyTo = parentOf(thread.ID, body.reply)
          const { lastInsertRowid } = db.run(
            `INSERT INTO comments (threadID, createrID, text, contentType, isReplyTo, createTime, writtenTime)
             VALUES (?, ?, ?, ?, ?, ?, ?)`,
            thread.ID,
            userID,
            text,
            body.contentType,
            isReplyTo,
            unixNow(),
            writtenTime ?? null,
          )
          enforceCommentLimit(db, thread.ID, userID)
          const comment = db.get<CommentRow>('SELECT * FROM comments WHERE ID = ?', lastInsertRowid)!
          const attachementPoolID = takeFiles(entry, comment, userID, body.ticket)
          notifyOfComment(db, entry, userID, comment, newlyMentioned(db, text), notifiedUsers(db, entry))
          activity(db, {
            entry,
            action: 'comment',
            userID,
            text: startOf(comment),
            commentID: comment.ID,
            hasWaited: writtenTime !== undefined,
          })
          kind.onComment?.(db, entry, comment)
          return { ID: comment.ID, attachementPoolID }
        })
        return { ...answer(), comment: saved }
      },
    )

    app.post(
      `${base}/saveComment`,
      {
        bodyLimit: 4 * maxCommentLength,
        schema: {
          body: record<SaveCommentRequest>(
            { ...requiredFields, commentID: id },
            { ...optionalFields, createTime: time },
          ),
        },
      },
      (request): CommentAnswer => {
        const { body } = request
        const { userID, entry, answer } = requireSubject(request, kind, body)
        const text = cleanText(body)
        const writtenTime = queuedSince(request) ?? unixNow()
        const saved = db.transaction(() => {
          const comment = findComment(entry, body.commentID)
          if (comment.createrID !== userID) throw new Refusal(403, 'You are not allowed to do this.')
          const last = comment.updateTime ?? 0
          // The user has changed the comment on another device while this one was offline. Shorter differences are no
          // conflict: a change that took less than a minute to arrive is stored with its arrival time, which may be
          // later than the next change of the same device.
          if (last - writtenTime >= minute) throw outdated()
          const updateTime = Math.max(writtenTime, last)
          db.run(
            'UPDATE comments SET text = ?, contentType = ?, updateTime = ? WHERE ID = ?',
            text,
            body.contentType,
            updateTime,
            comment.ID,
          )
          enforceCommentLimit(db, comment.threadID, userID)
          const changed = { ...comment, text, contentType: body.contentType }
          const attachementPoolID = takeFiles(entry, changed, userID, body.ticket)
          updateNotificationTexts(db, entry, comment.ID, startOf(changed))
          // Removes the notifications of users who are no longer mentioned. Followers who hadn't read theirs get an
          // ordinary one instead.
          const unnamed = { people: newlyMentioned(db, comment.text, text), actions: ['mention' as const] }
          const hadUnread = tellNoLonger(db, entry, { ...unnamed, commentID: comment.ID })
          const followers = notifiedUsers(db, entry).filter(ID => hadUnread.includes(ID))
          notifyOfComment(db, entry, userID, changed, newlyMentioned(db, text, comment.text), followers)
          return { ID: comment.ID, updateTime, attachementPoolID }
        })
        return { ...answer(), comment: saved }
      },
    )

    // Lets the author know which of the mentioned users can't read the entry, since they aren't notified.
    const people = { type: 'array', items: id, maxItems: mostReaders }
    app.post(
      `${base}/cannotRead`,
      { schema: { body: record<CannotReadRequest>({ userIDs: people }, subject) } },
      (request): CannotReadAnswer => {
        const { entry } = requireSubject(request, kind, request.body)
        return { success: true, userIDs: request.body.userIDs.filter(userID => !entry.mayRead(Number(userID))) }
      },
    )

    app.post(
      `${base}/delete`,
      { schema: { body: record<DeleteCommentRequest>({ id }, subject) } },
      (request): CommentAnswer => {
        const { userID, entry, answer } = requireSubject(request, kind, request.body)
        const comment = findComment(entry, request.body.id)
        if (comment.createrID !== userID && !isAdmin(db, userID, entry.quorlID)) {
          throw new Refusal(403, 'You are not allowed to do this.')
        }
        db.transaction(() => {
          db.run('DELETE FROM comments WHERE ID = ?', comment.ID)
          updateNotificationTexts(db, entry, comment.ID)
        })
        return answer()
      },
    )

    for (const open of [0, 1]) {
      app.post(
        `${base}/${open ? 'open' : 'close'}`,
        { schema: { body: record<CommentSubject>({}, subject) } },
        (request): CommentAnswer => {
          const { userID, entry, rights, answer } = requireSubject(request, kind, request.body)
          if (!rights.close) throw new Refusal(403, 'You are not allowed to do this.')
          db.run(
            'UPDATE commentThreads SET open = ?, closerID = ?, closeTime = ? WHERE ID = ?',
            ...(open ? [1, null, null] : [0, userID, unixNow()]),
            threadFor(db, entry).ID,
          )
          return answer()
        },
      )
    }
  }

  function takeFiles(entry: Entry, { ID, text, contentType }: CommentRow, userID: number, ticket?: string | null) {
    takeUploads(db, { ticket, userID }, entry, `comment/${ID}`)
    const pool = findPool(db, entry, `comment/${ID}`)
    const hasFiles = pool && db.get('SELECT 1 FROM attachments WHERE poolID = ?', pool.ID)
    if (!hasFiles && !(contentType === 'text/html' ? hasContent(text) : text.trim()))
      throw new Refusal(400, 'Please write something first')
    return pool?.ID ?? noFiles.attachementPoolID
  }
}
