import type {
  ReactAnswer,
  ReactedUsersAnswer,
  ReactionPool,
  ReactionSubject,
  ReactRequest,
} from '../../../api/entries/comments.ts'
import type { Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { quorlOptions } from '../../core/org/people.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import type { Entry, EntryRef } from '../entry.ts'
import type { EntryKind } from '../entryKind.ts'
import { entryKinds } from '../entryKinds.ts'
import { requireEntry, subjectRef, subjectKeys, type Subject } from '../requireEntry.ts'

interface ReactionRow {
  commentID: number
  userID: number
  reactionTypeID: number
}

/** Returns all reactions to an entry and its comments. `commentID` 0 stands for the entry itself. */
const reactionRows = (db: Database, { kind, ID, dayID }: EntryRef) =>
  db.all<ReactionRow>(
    'SELECT commentID, userID, reactionTypeID FROM reactions WHERE kind = ? AND entryID = ? AND dayID = ?',
    kind,
    ID,
    dayID,
  )

/** Returns the number of reactions by their type. */
function countByType(rows: ReactionRow[]): Record<string, number> {
  const counts: Record<string, number> = {}
  for (const { reactionTypeID } of rows) counts[reactionTypeID] = (counts[reactionTypeID] ?? 0) + 1
  return counts
}

export const noReactions: ReactionPool = { reactionPoolSummary: {}, reactionTypeID: null }

/** Returns the reactions for the record of each comment. Those to the entry itself have the key 0. */
export function commentReactions(db: Database, entryRef: EntryRef, readerID: number): Map<number, ReactionPool> {
  const reactions = new Map<number, ReactionPool>()
  for (const [commentID, rows] of Map.groupBy(reactionRows(db, entryRef), row => row.commentID)) {
    const ownReaction = rows.find(({ userID }) => userID === readerID)
    reactions.set(commentID, {
      reactionPoolSummary: countByType(rows),
      reactionTypeID: ownReaction?.reactionTypeID ?? null,
    })
  }
  return reactions
}

type Body = Subject & ReactionSubject

const hasComment = (db: Database, { kind, ID, dayID }: EntryRef, commentID: number) =>
  !!db.get(
    `SELECT 1 FROM comments JOIN commentThreads ON commentThreads.ID = threadID
     WHERE comments.ID = ? AND kind = ? AND entryID = ? AND dayID = ?`,
    commentID,
    kind,
    ID,
    dayID,
  )

/** Routes for the reactions to entries and to their comments. */
export function reactionRoutes(app: FastifyInstance) {
  const { db } = app

  /** Returns what a request is about: an entry, or one of its comments. `commentID` 0 stands for the entry itself. */
  function requireSubject(request: FastifyRequest, kind: EntryKind, subject: Body, isAboutComment: boolean) {
    const entry = requireEntry(request, subjectRef(kind, subject))
    if (!isAboutComment) return { entry, commentID: 0 }
    const commentID = Number(subject.commentID ?? 0)
    if (!hasComment(db, entry, commentID)) throw new HttpError(404, 'This no longer exists.')
    return { entry, commentID }
  }

  const rowsOf = (entry: Entry, commentID: number) => reactionRows(db, entry).filter(row => row.commentID === commentID)

  const deleteReaction = (entry: Entry, commentID: number, userID: number) =>
    db.run(
      'DELETE FROM reactions WHERE kind = ? AND entryID = ? AND dayID = ? AND commentID = ? AND userID = ?',
      entry.kind,
      entry.ID,
      entry.dayID,
      commentID,
      userID,
    )

  const keys = { ...subjectKeys, commentID: idSchema }
  for (const kind of entryKinds()) {
    if (!kind.reactionBase) continue
    for (const base of [kind.reactionBase, `${kind.reactionBase}/comments`]) {
      const isAboutComment = base !== kind.reactionBase

      app.post(
        `/${base}/react`,
        { schema: { body: objectSchema<ReactRequest & Subject>({ reactionTypeID: idSchema }, keys) } },
        (request): ReactAnswer => {
          const { entry, commentID } = requireSubject(request, kind, request.body, isAboutComment)
          const { userID } = sessionOf(request)
          const reactionTypeID = Number(request.body.reactionTypeID)
          const { reactionTypes } = quorlOptions(db, entry.quorlID).momentsData ?? {}
          if (!reactionTypes?.[reactionTypeID]) throw new HttpError(400, 'This no longer exists.')
          db.transaction(() => {
            // Each user has only one reaction.
            deleteReaction(entry, commentID, userID)
            db.run(
              'INSERT INTO reactions (kind, entryID, dayID, commentID, userID, reactionTypeID) VALUES (?, ?, ?, ?, ?, ?)',
              entry.kind,
              entry.ID,
              entry.dayID,
              commentID,
              userID,
              reactionTypeID,
            )
          })
          return { success: true, data: { reactionTypeID, reactionPoolSummary: countByType(rowsOf(entry, commentID)) } }
        },
      )

      app.post(`/${base}/unreact`, { schema: { body: objectSchema<Body>({}, keys) } }, (request): ReactAnswer => {
        const { entry, commentID } = requireSubject(request, kind, request.body, isAboutComment)
        deleteReaction(entry, commentID, sessionOf(request).userID)
        return { success: true, data: { reactionPoolSummary: countByType(rowsOf(entry, commentID)) } }
      })

      app.get<{ Params: { subjectID: Id }; Querystring: Body }>(
        `/${base}/users/:subjectID`,
        (request): ReactedUsersAnswer => {
          const subject = { ...request.query, ...request.params }
          const { entry, commentID } = requireSubject(request, kind, subject, isAboutComment)
          const data = rowsOf(entry, commentID).map(row => ({
            subjectID: row.userID,
            reactionType: { id: row.reactionTypeID },
          }))
          return { success: true, data }
        },
      )
    }
  }
}
