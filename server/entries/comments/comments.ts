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
  const writtenTime = tapTime(request)
  return wasQueuedOffline(writtenTime) ? writtenTime : undefined
}

const startOf = ({ text, contentType }: Pick<CommentRow, 'text' | 'contentType'>) =>
  contentType === 'text/html' ? beginning(text) : excerpt(text)

/** Returns the users whom `text` mentions and `previousText` didn't, including the members of groups. */
export function newlyMentioned(db: Database, text: string, previousText = ''): number[] {
  const previous = findMentions(previousText)
  const { userIDs, groupIDs } = findMentions(text)
  const newUserIDs = userIDs.filter(ID => !previous.userIDs.includes(ID))
  const newGroupIDs = groupIDs.filter(ID => !previous.groupIDs.includes(ID))
  const members = db.all<{ userID: number }>(
    'SELECT userID FROM groupMembers WHERE groupID IN (SELECT value FROM json_each(?))',
    JSON.stringify(newGroupIDs),
  )
  return [...newUserIDs, ...members.map(({ userID }) => userID)]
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
  const mentionedReaders = mentionedUsers.filter(ID => entry.mayRead(ID))
  requestAction(db, { entry, action: 'mention', userID, text, commentID }, mentionedReaders)
  // Users who are mentioned need no second notification of the same comment.
  const otherFollowers = followers.filter(ID => !mentionedReaders.includes(ID))
  notify(db, { entry, action: 'comment', userID, text, commentID }, otherFollowers)
}

const findCommentRow = (db: Database, ID: number) => db.get<CommentRow>('SELECT * FROM comments WHERE ID = ?', ID)

/** Returns a comment of this entry, or throws if it can't be changed any more. */
function requireComment(db: Database, entry: Entry, commentID: Id): CommentRow {
  const comment = findCommentRow(db, Number(commentID))
  const isOfEntry = comment && threadsOf(db, entry).some(({ ID }) => ID === comment.threadID)
  if (!isOfEntry) throw new HttpError(404, 'This no longer exists.')
  const { type } = openThread(db, entry, comment.threadID)
  if (type === 'BOT') throw new HttpError(403, 'Messages to guests can’t be changed')
  return comment
}

/**
 * Returns the comment to which a reply belongs. Replies are one level deep: a reply to a reply belongs to the same
 * parent. The parent may have just been deleted.
 */
function parentOf(db: Database, threadID: number, repliedID: Id | null | undefined): number | null {
  if (!repliedID) return null
  const repliedComment = findCommentRow(db, Number(repliedID))
  if (repliedComment && repliedComment.threadID !== threadID) throw new HttpError(400, 'This no longer exists.')
  return repliedComment?.isReplyTo ?? Number(repliedID)
}

/** Adds the uploaded files to a comment, and returns the ID of its files. Throws if it has neither a text nor files. */
function saveFiles(db: Database, entry: Entry, comment: CommentRow, userID: number, ticket?: string | null) {
  const { ID, text, contentType } = comment
  applyUploads(db, { ticket, userID }, entry, `comment/${ID}`)
  const pool = findPool(db, entry, `comment/${ID}`)
  const hasFiles = pool && db.get('SELECT 1 FROM attachments WHERE poolID = ?', pool.ID)
  const hasText = () => (contentType === 'text/html' ? hasContent(text) : text.trim() !== '')
  if (!hasFiles && !hasText()) throw new HttpError(400, 'Please write something first')
  return pool?.ID ?? noFiles.attachementPoolID
}

type SavedComment = CommentAnswer['comment']

/** Stores a new comment, and notifies those who are mentioned or follow the entry. Call this inside a transaction. */
function addComment(
  request: FastifyRequest<{ Body: CreateCommentRequest }>,
  kind: EntryKind,
  entry: Entry,
  text: string,
): SavedComment {
  const { body, server } = request
  const { db } = server
  const { userID } = sessionOf(request)
  const writtenTime = queuedSince(request)
  const thread = openThread(db, entry, body.threadID)
  if (thread.type === 'BOT' && !entry.mayChat?.()) throw new HttpError(403, 'The guest can’t be reached right now')

  const { lastInsertRowid } = db.run(
    `INSERT INTO comments (threadID, createrID, text, contentType, isReplyTo, createTime, writtenTime)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
    thread.ID,
    userID,
    text,
    body.contentType,
    parentOf(db, thread.ID, body.reply),
    unixNow(),
    writtenTime ?? null,
  )
  enforceCommentLimit(db, thread.ID, userID)
  const comment = findCommentRow(db, Number(lastInsertRowid))!
  const attachementPoolID = saveFiles(db, entry, comment, userID, body.ticket)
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
}

/** Changes the text and files of a comment, and updates its notifications. Call this inside a transaction. */
function changeComment(
  request: FastifyRequest<{ Body: SaveCommentRequest }>,
  entry: Entry,
  text: string,
): SavedComment {
  const { body, server } = request
  const { db } = server
  const { userID } = sessionOf(request)
  const writtenTime = queuedSince(request) ?? unixNow()
  const previous = requireComment(db, entry, body.commentID)
  if (previous.createrID !== userID) throw new HttpError(403, 'You don’t have permission to do this.')
  const previousTime = previous.updateTime ?? 0
  // The user has changed the comment on another device while this one was offline. Shorter differences are no conflict:
  // a change that took less than a minute to arrive is stored with its arrival time, which may be later than the next
  // change of the same device.
  if (previousTime - writtenTime >= secondsPerMinute) throw outdatedVersionError()

  const updateTime = Math.max(writtenTime, previousTime)
  db.run(
    'UPDATE comments SET text = ?, contentType = ?, updateTime = ? WHERE ID = ?',
    text,
    body.contentType,
    updateTime,
    previous.ID,
  )
  enforceCommentLimit(db, previous.threadID, userID)
  const comment = { ...previous, text, contentType: body.contentType }
  const attachementPoolID = saveFiles(db, entry, comment, userID, body.ticket)
  updateNotificationTexts(db, entry, comment.ID, startOf(comment))

  // Remove the notifications of users who are no longer mentioned. Followers who hadn't read theirs get an ordinary one
  // instead.
  const noLongerMentioned = newlyMentioned(db, previous.text, text)
  const usersWithUnread = resolveNotifications(db, entry, {
    people: noLongerMentioned,
    actions: ['mention'],
    commentID: comment.ID,
  })
  const followers = notifiedUsers(db, entry).filter(ID => usersWithUnread.includes(ID))
  notifyOfComment(db, entry, userID, comment, newlyMentioned(db, text, previous.text), followers)
  return { ID: comment.ID, updateTime, attachementPoolID }
}

/** Routes for the comments of all kinds of entries. */
export function commentRoutes(app: FastifyInstance) {
  const { db } = app

  /** Returns the entry that a request is about, with the user's rights. Throws if the user may not read it. */
  function requireSubject(request: FastifyRequest, kind: EntryKind, subject: CommentSubject) {
    const { userID } = sessionOf(request)
    const entry = requireEntry(request, subjectRef(kind, subject))
    /** Creates the response. Call this after the change, since some kinds of entries return their new state. */
    const createResponse = (): CommentAnswer => ({ success: true, ...kind.commentResponseFields?.(db, entry, userID) })
    return { userID, entry, rights: entry.rights(userID), createResponse }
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
        const { entry, rights, createResponse } = requireSubject(request, kind, request.body)
        if (!rights.comment) throw new HttpError(403, 'You don’t have permission to do this.')
        const text = cleanText(request.body)
        const comment = db.transaction(() => addComment(request, kind, entry, text))
        return { ...createResponse(), comment }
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
        const { entry, createResponse } = requireSubject(request, kind, request.body)
        const text = cleanText(request.body)
        const comment = db.transaction(() => changeComment(request, entry, text))
        return { ...createResponse(), comment }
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
        const { userID, entry, createResponse } = requireSubject(request, kind, request.body)
        const comment = requireComment(db, entry, request.body.id)
        const mayDelete = comment.createrID === userID || isAdmin(db, userID, entry.quorlID)
        if (!mayDelete) throw new HttpError(403, 'You don’t have permission to do this.')
        db.transaction(() => {
          db.run('DELETE FROM comments WHERE ID = ?', comment.ID)
          updateNotificationTexts(db, entry, comment.ID)
        })
        return createResponse()
      },
    )

    for (const action of ['open', 'close']) {
      app.post(
        `${base}/${action}`,
        { schema: { body: objectSchema<CommentSubject>({}, subject) } },
        (request): CommentAnswer => {
          const { userID, entry, rights, createResponse } = requireSubject(request, kind, request.body)
          if (!rights.close) throw new HttpError(403, 'You don’t have permission to do this.')
          const isOpening = action === 'open'
          db.run(
            'UPDATE commentThreads SET open = ?, closerID = ?, closeTime = ? WHERE ID = ?',
            isOpening ? 1 : 0,
            isOpening ? null : userID,
            isOpening ? null : unixNow(),
            threadFor(db, entry).ID,
          )
          return createResponse()
        },
      )
    }
  }
}
