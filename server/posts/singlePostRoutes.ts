import { hasValue, type Answer, type Id } from '../../api/common.ts'
import { postFormatOf, type PostAnswer } from '../../api/posts/posts.ts'
import type { RightsOverview } from '../../api/rights.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { sessionOf } from '../core/org/access.ts'
import { readTime } from '../core/requests/readTime.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, objectSchema } from '../core/requests/schemas.ts'
import { commentPool } from '../entries/comments/commentPool.ts'
import type { Entry } from '../entries/entry.ts'
import { editingOf } from '../entries/editing/editLocks.ts'
import { poolsOf } from '../entries/files/attachments.ts'
import { remindInBatches, resolveNotifications } from '../entries/notifications/notify.ts'
import { entryReader, requireEntry } from '../entries/requireEntry.ts'
import { markUnread, markEntryRead, findReader, setReaderFlag } from '../entries/readers.ts'
import { linkedFile } from '../tasks/reading/linkedEntries.ts'
import { pollOf } from './pollRecord.ts'
import type { PostDescription } from './postDescription.ts'
import { removePost } from './postKind.ts'
import { postRecord } from './records.ts'
import { rightsOn } from './rights.ts'
import { postRow } from './rows.ts'
import { notifyDeletion } from './notify.ts'
import { postPermissions } from './permissions.ts'

type ByID = { Params: { ID: Id } }

/** Routes for a single post. */
export function singlePostRoutes(app: FastifyInstance, description: PostDescription) {
  const { db } = app
  const { kind } = description
  const { path, hasLikes, hasArchive } = postFormatOf(kind)
  const [listField, idField] = [`${kind}List`, `${kind}ID`]
  const requirePost = (request: FastifyRequest, ID: Id) => requireEntry(request, { kind, ID: Number(ID), dayID: 0 })
  const rightsIn = (request: FastifyRequest, { ID }: Entry) => rightsOn(db, postRow(db, ID)!, sessionOf(request).userID)

  app.get<ByID & { Querystring: { background?: string } }>(`/${path}.json/:ID`, (request): PostAnswer => {
    const { userID } = sessionOf(request)
    const entry = requirePost(request, request.params.ID)
    const previousReadTime = request.query.background
      ? findReader(db, entry, userID)?.readTime || false
      : markEntryRead(db, entry, userID, readTime(request))
    const row = postRow(db, entry.ID)!
    const currentUserRights = rightsIn(request, entry)
    const post = postRecord(db, description, row, userID, currentUserRights.close)
    return {
      success: true,
      [kind]: {
        ...post,
        previousReadTime,
        commentPool: commentPool(db, entry, userID),
        poll: pollOf(db, entry.ID, userID),
      },
      attachements: (poolsOf(db, entry).get('')?.attachements ?? []).flatMap(file => linkedFile(db, userID, file)),
      currentUserRights,
      ...editingOf(db, entry, userID),
      updateHistory: db.all<{ userID: number; timestamp: number }>(
        `SELECT userID, timestamp FROM activities
         WHERE kind = ? AND entryID = ? AND dayID = 0 AND action = 'edit' ORDER BY ID DESC`,
        kind,
        entry.ID,
      ),
    }
  })

  app.get<ByID>(`/${path}.json/:ID/rights`, (request): RightsOverview => {
    const entry = requirePost(request, request.params.ID)
    if (!rightsIn(request, entry).close) throw new HttpError(403, 'You are not allowed to do this.')
    return postPermissions(db, postRow(db, entry.ID)!)
  })

  app.get<ByID>(`/${path}/delete/:ID`, { config: { changes: true } }, (request): Answer => {
    const entry = requirePost(request, request.params.ID)
    if (!rightsIn(request, entry).delete) throw new HttpError(403, 'You are not allowed to do this.')
    db.transaction(() => {
      notifyDeletion(db, postRow(db, entry.ID)!, sessionOf(request).userID)
      removePost(db, entry)
    })
    return { success: true }
  })

  /** Actions that change a post only for this user. GET changes one post, POST several. */
  const userChanges: Record<string, (entry: Entry, userID: number) => unknown> = {
    markUnread: (entry, userID) => markUnread(db, entry, userID),
    observe: (entry, userID) => setReaderFlag(db, entry, userID, 'isObserver', true),
    unarchive: (entry, userID) => setReaderFlag(db, entry, userID, 'hasArchived', false),
    ...(hasArchive && {
      archive: (entry, userID) =>
        db.transaction(() => {
          setReaderFlag(db, entry, userID, 'hasArchived', true)
          // Archiving a post doesn't resolve reminders and requests to vote.
          resolveNotifications(db, entry, { people: [userID], actions: ['create', 'edit'] })
        }),
    }),
  }
  for (const [word, mark] of Object.entries(userChanges)) {
    app.get<ByID>(`/${path}/${word}/:ID`, { config: { changes: true } }, (request): Answer => {
      mark(requirePost(request, request.params.ID), sessionOf(request).userID)
      return { success: true }
    })
    app.post<ByID & { Body: Record<string, Id[]> }>(
      `/${path}/${word}/:ID`,
      { schema: { body: objectSchema({}, { [listField]: { type: 'array', items: idSchema, maxItems: 1000 } }) } },
      (request): Answer => {
        const session = sessionOf(request)
        const { find } = entryReader(db, session)
        const IDs = request.body[listField] ?? [request.params.ID]
        // Skip posts that others have deleted since the user loaded the list.
        const entries = IDs.flatMap(ID => find({ kind, ID: Number(ID), dayID: 0 }) ?? [])
        if (!entries.length) throw new HttpError(403, 'Read accesss denied')
        db.transaction(() => entries.forEach(entry => mark(entry, session.userID)))
        return { success: true }
      },
    )
  }

  for (const word of ['ignore', 'unignore']) {
    app.post(
      `/${path}/${word}`,
      { schema: { body: objectSchema<{ id: Id }>({ id: idSchema }) } },
      (request): Answer => {
        setReaderFlag(
          db,
          requirePost(request, request.body.id),
          sessionOf(request).userID,
          'isIgnorer',
          word === 'ignore',
        )
        return { success: true }
      },
    )
  }

  if (hasLikes) {
    app.get<{ Querystring: Record<string, Id> }>(
      `/${path}/like`,
      { config: { changes: true }, schema: { querystring: objectSchema({ [idField]: idSchema }) } },
      (request): Answer => {
        const entry = requirePost(request, request.query[idField]!)
        const { userID } = sessionOf(request)
        const { likes } = request.query
        // Without `likes`, the state is toggled.
        const isLiker = likes === undefined ? !findReader(db, entry, userID)?.isLiker : hasValue(likes)
        setReaderFlag(db, entry, userID, 'isLiker', isLiker)
        return { success: true }
      },
    )
  }

  app.post<ByID & { Body: { unreadID: Id[] } }>(
    `/${path}/remind/:ID/`,
    {
      schema: {
        body: objectSchema<{ unreadID: Id[] }>({ unreadID: { type: 'array', items: idSchema, maxItems: 10_000 } }),
      },
    },
    async (request): Promise<Answer> => {
      const entry = requirePost(request, request.params.ID)
      if (!rightsIn(request, entry).close) throw new HttpError(403, 'You are not allowed to do this.')
      const { userID } = sessionOf(request)
      // Remind only users who still haven't read the post: some may have read it since the sender loaded the list.
      const isAsked = (ID: number) => !findReader(db, entry, ID)?.firstReadTime && entry.mayRead(ID)
      await remindInBatches(db, { entry, userID }, request.body.unreadID.map(Number), isAsked)
      return { success: true }
    },
  )
}
