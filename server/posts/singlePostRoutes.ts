import { hasValue, type Answer, type Id } from '../../api/common.ts'
import { postFormatOf, type PostAnswer, type PostRight } from '../../api/posts/posts.ts'
import type { RightsOverview } from '../../api/rights.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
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

/** Returns a post with all that its page shows. */
function detailResponse(
  db: Database,
  description: PostDescription,
  entry: Entry,
  userID: number,
  previousReadTime: number | false,
): PostAnswer {
  const { kind } = description
  const row = postRow(db, entry.ID)!
  const currentUserRights = rightsOn(db, row, userID)
  const post = postRecord(db, description, row, userID, { isManager: currentUserRights.close })
  const files = poolsOf(db, entry).get('')?.attachements ?? []
  return {
    success: true,
    [kind]: {
      ...post,
      previousReadTime,
      commentPool: commentPool(db, entry, userID),
      poll: pollOf(db, entry.ID, userID),
    },
    attachements: files.flatMap(file => linkedFile(db, userID, file)),
    currentUserRights,
    ...editingOf(db, entry, userID),
    updateHistory: db.all<{ userID: number; timestamp: number }>(
      `SELECT userID, timestamp FROM activities
       WHERE kind = ? AND entryID = ? AND dayID = 0 AND action = 'edit' ORDER BY ID DESC`,
      kind,
      entry.ID,
    ),
  }
}

/** Changes of a post that only concern this user, by their name in the request path. */
const personalChanges: Record<string, (db: Database, entry: Entry, userID: number) => unknown> = {
  markUnread,
  observe: (db, entry, userID) => setReaderFlag(db, entry, userID, 'isObserver', true),
  archive: (db, entry, userID) =>
    db.transaction(() => {
      setReaderFlag(db, entry, userID, 'hasArchived', true)
      // Archiving a post doesn't resolve reminders and requests to vote.
      resolveNotifications(db, entry, { people: [userID], actions: ['create', 'edit'] })
    }),
  unarchive: (db, entry, userID) => setReaderFlag(db, entry, userID, 'hasArchived', false),
}

/** Routes for a single post. */
export function singlePostRoutes(app: FastifyInstance, description: PostDescription) {
  const { db } = app
  const { kind } = description
  const { path, hasLikes, hasArchive } = postFormatOf(kind)
  const requirePost = (request: FastifyRequest, ID: Id) => requireEntry(request, { kind, ID: Number(ID), dayID: 0 })

  /** Returns a post, or throws if the user doesn't have this right. */
  function requirePostRight(request: FastifyRequest, ID: Id, right: PostRight): Entry {
    const entry = requirePost(request, ID)
    const rights = rightsOn(db, postRow(db, entry.ID)!, sessionOf(request).userID)
    if (!rights[right]) throw new HttpError(403, 'You don’t have permission to do this.')
    return entry
  }

  app.get<ByID & { Querystring: { background?: string } }>(`/${path}.json/:ID`, (request): PostAnswer => {
    const { userID } = sessionOf(request)
    const entry = requirePost(request, request.params.ID)
    // A post that the app prefetches in the background doesn't count as read.
    const previousReadTime = request.query.background
      ? findReader(db, entry, userID)?.readTime || false
      : markEntryRead(db, entry, userID, readTime(request))
    return detailResponse(db, description, entry, userID, previousReadTime)
  })

  app.get<ByID>(`/${path}.json/:ID/rights`, (request): RightsOverview => {
    const { ID } = requirePostRight(request, request.params.ID, 'close')
    return postPermissions(db, postRow(db, ID)!)
  })

  app.get<ByID>(`/${path}/delete/:ID`, { config: { changes: true } }, (request): Answer => {
    const entry = requirePostRight(request, request.params.ID, 'delete')
    db.transaction(() => {
      notifyDeletion(db, postRow(db, entry.ID)!, sessionOf(request).userID)
      removePost(db, entry)
    })
    return { success: true }
  })

  const listField = `${kind}List`
  for (const [name, change] of Object.entries(personalChanges)) {
    if (name === 'archive' && !hasArchive) continue
    // GET changes one post, POST several.
    app.get<ByID>(`/${path}/${name}/:ID`, { config: { changes: true } }, (request): Answer => {
      change(db, requirePost(request, request.params.ID), sessionOf(request).userID)
      return { success: true }
    })
    app.post<ByID & { Body: Record<string, Id[]> }>(
      `/${path}/${name}/:ID`,
      { schema: { body: objectSchema({}, { [listField]: { type: 'array', items: idSchema, maxItems: 1000 } }) } },
      (request): Answer => {
        const session = sessionOf(request)
        const { findReadable } = entryReader(db, session)
        const IDs = request.body[listField] ?? [request.params.ID]
        // Skip posts that others have deleted since the user loaded the list.
        const entries = IDs.map(ID => findReadable({ kind, ID: Number(ID), dayID: 0 })).filter(
          entry => entry !== undefined,
        )
        if (!entries.length) throw new HttpError(403, 'Read accesss denied')
        db.transaction(() => {
          for (const entry of entries) change(db, entry, session.userID)
        })
        return { success: true }
      },
    )
  }

  for (const name of ['ignore', 'unignore']) {
    app.post(
      `/${path}/${name}`,
      { schema: { body: objectSchema<{ id: Id }>({ id: idSchema }) } },
      (request): Answer => {
        const entry = requirePost(request, request.body.id)
        setReaderFlag(db, entry, sessionOf(request).userID, 'isIgnorer', name === 'ignore')
        return { success: true }
      },
    )
  }

  if (hasLikes) {
    const idField = `${kind}ID`
    app.get<{ Querystring: Record<string, Id> }>(
      `/${path}/like`,
      { config: { changes: true }, schema: { querystring: objectSchema({ [idField]: idSchema }) } },
      (request): Answer => {
        const entry = requirePost(request, request.query[idField]!)
        const { userID } = sessionOf(request)
        const { likes } = request.query
        // Without `likes`, the state is toggled.
        const isLikedNow = likes === undefined ? !findReader(db, entry, userID)?.isLiker : hasValue(likes)
        setReaderFlag(db, entry, userID, 'isLiker', isLikedNow)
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
      const entry = requirePostRight(request, request.params.ID, 'close')
      const { userID } = sessionOf(request)
      // Remind only users who still haven't read the post: some may have read it since the sender loaded the list.
      const isUnread = (recipientID: number) =>
        !findReader(db, entry, recipientID)?.firstReadTime && entry.mayRead(recipientID)
      await remindInBatches(db, { entry, userID }, request.body.unreadID.map(Number), isUnread)
      return { success: true }
    },
  )
}
