import {
  maxReaders,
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
import { isAdmin } from '../../core/org/rights.ts'
import { sessionOf } from '../../core/org/access.ts'
import { outdatedVersionError, HttpError } from '../../core/httpError.ts'
import {
  idSchema,
  optionalIdSchema,
  objectSchema,
  stringSchema,
  timeSchema,
  unused,
} from '../../core/requests/schemas.ts'
import { wasQueuedOffline, tapTime } from '../../core/requests/tapTime.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { threadsOf, type CommentRow, type ThreadRow } from '../commentRows.ts'
import { findPool, noFiles } from '../files/attachments.ts'
import { applyUploads } from '../files/applyUploads.ts'
import type { Entry, EntryRef } from '../entry.ts'
import type { EntryKind } from '../entryKind.ts'
import { entryKinds } from '../entryKinds.ts'
import {
  recordActivity,
  requestAction,
  notify,
  updateNotificationTexts,
  resolveNotifications,
} from '../notifications/notify.ts'
import { requireEntry, subjectRef, subjectKeys } from '../requireEntry.ts'
import { notifiedUsers } from '../readers.ts'
import { enforceTextLimit } from '../enforceTextLimit.ts'
import { beginning, cleanHtml, excerpt, hasContent, findMentions, withoutTokens } from '../richText.ts'

const maxCommentLength = 500_000
const nullableText = { type: 'string', nullable: true }
/** Fields that identify the entry in requests about its comments. */
const subject = { ...subjectKeys, quorlID: unused, previousReadTime: unused, poolID: unused }
const requiredFields = {
  text: stringSchema(maxCommentLength),
  contentType: { enum: ['text/html', 'text/plain'] },
}
const optionalFields = {
  ...subject,
  ticket: nullableText,
  reply: optionalIdSchema,
  threadID: optionalIdSchema,
}

/** Returns the requested thread, or else the standard one, which is created with the first comment. */
function threadFor(db: Database, entryRef: EntryRef, threadID?: Id | null): ThreadRow {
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

function openThread(db: Database, entryRef: EntryRef, threadID?: Id | null): ThreadRow {
  const thread = threadFor(db, entryRef, threadID)
  if (!thread.open) throw new HttpError(403, 'The comments have been closed.')
  return thread
}

const enforceCommentLimit = (db: Database, threadID: number, userID: number) =>
  enforceTextLimit(db, ['text'], 'comments WHERE threadID = ? AND createrID = ?', [threadID, userID])

const cleanText = ({ text, contentType }: Pick<CreateCommentRequest, 'text' | 'contentType'>) =>
  contentType === 'text/html' ? cleanHtml(text) : withoutTokens(text)

/** Returns when the comment was written, if it was queued offline. */
function queuedSince(request: Parameters<typeof tapTime>[0]): number | undefined {
  const tapped = tapTime(request)
  return wasQueuedOffline(tapped) ? tapped : undefined
}

const startOf = ({ text, contentType }: Pick<CommentRow, 'text' | 'contentType'>) =>
  contentType === 'text/html' ? beginning(text) : excerpt(text)

/** Returns the users whom `text` mentions and `before` didn't, including the members of groups. */
export function newlyMentioned(db: Database, text: string, before = ''): number[] {
  const previous = findMentions(before)
  const { userIDs, groupIDs } = findMentions(text)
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
  requestAction(db, { entry, action: 'mention', userID, text, commentID }, readers)
  // Users who are mentioned need no second notification of the same comment.
  notify(
    db,
    { entry, action: 'comment', userID, text, commentID },
    followers.filter(ID => !readers.includes(ID)),
  )
}

export function commentRoutes(app: FastifyInstance) {
  const { db } = app

  function requireSubject(request: FastifyRequest, kind: EntryKind, subject: CommentSubject) {
    const { userID } = sessionOf(request)
    const entry = requireEntry(request, subjectRef(kind, subject))
    const answer = (): CommentAnswer => ({ success: true, ...kind.commentResponseFields?.(db, entry, userID) })
    return { userID, entry, rights: entry.rights(userID), answer }
  }

  const findComment = (entry: Entry, commentID: Id) => {
    const comment = db.get<CommentRow>('SELECT * FROM comments WHERE ID = ?', Number(commentID))
    if (!comment || !threadsOf(db, entry).some(({ ID }) => ID === comment.threadID)) {
      throw new HttpError(404, 'This no longer exists.')
    }
    if (openThread(db, entry, comment.threadID).type === 'BOT') {
      throw new HttpError(403, 'What a guest has been told stays as it is')
    }
    return comment
  }

  /**
   * Replies are one level deep: a reply to a reply belongs to the same parent. The parent may have just been deleted.
   */
  function parentOf(threadID: number, reply: Id | null | undefined): number | null {
    if (!reply) return null
    const parent = db.get<CommentRow>('SELECT * FROM comments WHERE ID = ?', Number(reply))
    if (parent && parent.threadID !== threadID) throw new HttpError(400, 'This no longer exists.')
    return parent?.isReplyTo ?? Number(reply)
  }

  for (const kind of entryKinds()) {
    if (!kind.commentBase) continue
    const base = `/${kind.commentBase}`

    app.post(
      `${base}/create`,
      {
        bodyLimit: 4 * maxCommentLength,
        schema: {
          body: objectSchema<CreateCommentRequest>(requiredFields, { ...optionalFields, createTime: timeSchema }),
        },
      },
      (request): CommentAnswer => {
        const { body } = request
        const { userID, entry, rights, answer } = requireSubject(request, kind, body)
        if (!rights.comment) throw new HttpError(403, 'You are not allowed to do this.')
        const text = cleanText(body)
        const writtenTime = queuedSince(request)

        const saved = db.transaction(() => {
          const thread = openThread(db, entry, body.threadID)
          if (thread.type === 'BOT' && !entry.mayChat?.()) throw new HttpError(403, 'The guest cannot be reached now')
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
          recordActivity(db, {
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
          body: objectSchema<SaveCommentRequest>(
            { ...requiredFields, commentID: idSchema },
            { ...optionalFields, createTime: timeSchema },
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
          if (comment.createrID !== userID) throw new HttpError(403, 'You are not allowed to do this.')
          const last = comment.updateTime ?? 0
          // The user has changed the comment on another device while this one was offline. Shorter differences are no
          // conflict: a change that took less than a minute to arrive is stored with its arrival time, which may be
          // later than the next change of the same device.
          if (last - writtenTime >= secondsPerMinute) throw outdatedVersionError()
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
          const hadUnread = resolveNotifications(db, entry, { ...unnamed, commentID: comment.ID })
          const followers = notifiedUsers(db, entry).filter(ID => hadUnread.includes(ID))
          notifyOfComment(db, entry, userID, changed, newlyMentioned(db, text, comment.text), followers)
          return { ID: comment.ID, updateTime, attachementPoolID }
        })
        return { ...answer(), comment: saved }
      },
    )

    // Returns which of the mentioned users can't read the entry. The app warns the author, since these users aren't
    // notified.
    const people = { type: 'array', items: idSchema, maxItems: maxReaders }
    app.post(
      `${base}/cannotRead`,
      { schema: { body: objectSchema<CannotReadRequest>({ userIDs: people }, subject) } },
      (request): CannotReadAnswer => {
        const { entry } = requireSubject(request, kind, request.body)
        return { success: true, userIDs: request.body.userIDs.filter(userID => !entry.mayRead(Number(userID))) }
      },
    )

    app.post(
      `${base}/delete`,
      { schema: { body: objectSchema<DeleteCommentRequest>({ id: idSchema }, subject) } },
      (request): CommentAnswer => {
        const { userID, entry, answer } = requireSubject(request, kind, request.body)
        const comment = findComment(entry, request.body.id)
        if (comment.createrID !== userID && !isAdmin(db, userID, entry.quorlID)) {
          throw new HttpError(403, 'You are not allowed to do this.')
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
        { schema: { body: objectSchema<CommentSubject>({}, subject) } },
        (request): CommentAnswer => {
          const { userID, entry, rights, answer } = requireSubject(request, kind, request.body)
          if (!rights.close) throw new HttpError(403, 'You are not allowed to do this.')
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
    applyUploads(db, { ticket, userID }, entry, `comment/${ID}`)
    const pool = findPool(db, entry, `comment/${ID}`)
    const hasFiles = pool && db.get('SELECT 1 FROM attachments WHERE poolID = ?', pool.ID)
    if (!hasFiles && !(contentType === 'text/html' ? hasContent(text) : text.trim()))
      throw new HttpError(400, 'Please write something first')
    return pool?.ID ?? noFiles.attachementPoolID
  }
}
