import type { Answer, Id } from '../../../api/common.ts'
import type { MomentAnswer, MomentsAnswer, MomentsRequest, SaveMomentRequest } from '../../../api/posts/moments.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/org/access.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import { readTime } from '../../core/requests/readTime.ts'
import { HttpError } from '../../core/httpError.ts'
import { requireRight } from '../../core/org/rights.ts'
import { idSchema, objectSchema, stringSchema, nullableStringSchema } from '../../core/requests/schemas.ts'
import { productsOf } from '../../core/org/tools.ts'
import { unixNow } from '../../core/time/time.ts'
import { recordEdit } from '../../entries/editing/edits.ts'
import type { Entry } from '../../entries/entry.ts'
import { findPool } from '../../entries/files/attachments.ts'
import { applyUploads } from '../../entries/files/applyUploads.ts'
import { requireSavedSession, sessionFiles } from '../../entries/files/uploadSessions.ts'
import { newlyMentioned } from '../../entries/comments/comments.ts'
import { recordActivity, requestAction, markNotificationsRead } from '../../entries/notifications/notify.ts'
import { requireEntry } from '../../entries/requireEntry.ts'
import { deleteEntryData, markEntryRead, setReaderFlag } from '../../entries/readers.ts'
import { beginning, cleanHtml, hasContent } from '../../entries/richText.ts'
import { maySeeMoments, momentEntry, momentRecord, momentRow, type MomentRow } from './momentKind.ts'

const pageSize = 10
const maxTextLength = 100_000

type ByID = { Params: { ID: Id } }

const requireMoment = (request: FastifyRequest, ID: Id) =>
  requireEntry(request, { kind: 'moment', ID: Number(ID), dayID: 0 })

function requireEditableMoment(request: FastifyRequest, ID: Id): Entry {
  const entry = requireMoment(request, ID)
  if (!entry.rights(sessionOf(request).userID).edit) throw new HttpError(403, 'You don’t have permission to do this.')
  return entry
}

function momentResponse(request: FastifyRequest, ID: number): MomentAnswer {
  const { db } = request.server
  return { success: true, moment: momentRecord(db, momentRow(db, ID)!, sessionOf(request).userID) }
}

/** Returns a page of moments, newest first, and marks them as read. */
function listMoments(db: Database, session: Session, { quorlID, createrID, first }: MomentsRequest): MomentsAnswer {
  const { userID } = session
  const { accessibleIDs } = visibleQuorls(db, session)
  const requestedQuorls = quorlID ? accessibleIDs.filter(ID => ID === Number(quorlID)) : accessibleIDs
  const quorlIDs = requestedQuorls.filter(ID => maySeeMoments(db, userID, ID))
  const rows = db.all<MomentRow>(
    `SELECT * FROM moments
     WHERE quorlID IN (SELECT value FROM json_each(?1)) AND (?2 IS NULL OR createrID = ?2) AND ID < ?3
     ORDER BY ID DESC LIMIT ${pageSize + 1}`,
    JSON.stringify(quorlIDs),
    createrID ? Number(createrID) : null,
    Number(first ?? Number.MAX_SAFE_INTEGER),
  )
  const page = rows.slice(0, pageSize)
  // The list shows moments in full, but their comments are collapsed, so mark only the moments as read.
  db.tryToWrite(() => {
    for (const row of page) markNotificationsRead(db, momentEntry(db, row), userID, { withComments: false })
  })
  return {
    success: true,
    moments: page.map(row => momentRecord(db, row, userID)),
    next: page.at(-1)?.ID,
    showMore: rows.length > pageSize,
  }
}

type SaveRequest = FastifyRequest<{ Body: SaveMomentRequest }>

/** Creates a moment, or changes the existing one that the request names. */
function saveMoment(request: SaveRequest): MomentAnswer {
  const { db } = request.server
  const { momentID, quorlID } = request.body
  const previous = momentID ? requireEditableMoment(request, momentID) : undefined
  const savedQuorlID = previous?.quorlID ?? requireRight(request, quorlID, 'moment', 'write')
  if (!productsOf(db, savedQuorlID).includes('moments')) throw new HttpError(403, 'This no longer exists.')
  requireContent(request, previous)

  const text = cleanHtml(request.body.text)
  const ID = db.transaction(() =>
    previous ? updateMoment(request, previous, text) : insertMoment(request, savedQuorlID, text),
  )
  return momentResponse(request, ID)
}

/** Throws if a moment would have neither a text nor files. */
function requireContent(request: SaveRequest, previous?: Entry) {
  const { db } = request.server
  const { text, ticket } = request.body
  // Without an upload session, the files stay as they are.
  const hasFiles = ticket
    ? sessionFiles(db, requireSavedSession(db, ticket, sessionOf(request).userID)).length > 0
    : previous !== undefined && findPool(db, previous) !== undefined
  if (!hasContent(text) && !hasFiles) throw new HttpError(400, 'Please fill in text or upload something')
}

/** Inserts a moment and returns its ID. Call this inside a transaction. */
function insertMoment(request: SaveRequest, quorlID: number, text: string): number {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const ID = db.insert('moments', { quorlID, text, createrID: userID, createTime: unixNow() })
  const entry = momentEntry(db, momentRow(db, ID)!)
  applyUploads(db, { ticket: request.body.ticket, userID }, entry)
  markEntryRead(db, entry, userID)
  // Record the activity without a text, since the title of a moment already contains it.
  recordActivity(db, { entry, userID, action: 'create' })
  notifyMentioned(db, entry, userID, text)
  return ID
}

/** Changes the text and the files of a moment, and returns its ID. Call this inside a transaction. */
function updateMoment(request: SaveRequest, previous: Entry, text: string): number {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const { ID } = previous
  recordEdit(request, previous)
  const previousText = momentRow(db, ID)!.text
  db.run('UPDATE moments SET text = ? WHERE ID = ?', text, ID)
  const entry = momentEntry(db, momentRow(db, ID)!)
  applyUploads(db, { ticket: request.body.ticket, userID }, entry)
  notifyMentioned(db, entry, userID, text, previousText)
  return ID
}

/** Notifies the users whom the text mentions, except for those whom the previous text has mentioned, too. */
function notifyMentioned(db: Database, entry: Entry, userID: number, text: string, previousText?: string) {
  const mentionedUsers = newlyMentioned(db, text, previousText).filter(ID => entry.mayRead(ID))
  requestAction(db, { entry, userID, action: 'mention', text: beginning(text) }, mentionedUsers)
}

/** Routes for moments: short posts with pictures, for all internal users. */
export function moments(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/moments.json',
    { schema: { body: objectSchema<MomentsRequest>({}, { quorlID: idSchema, createrID: idSchema, first: idSchema }) } },
    request => listMoments(db, sessionOf(request), request.body),
  )

  app.get<ByID & { Querystring: { background?: string } }>('/moments.json/:ID', (request): MomentAnswer => {
    const entry = requireMoment(request, request.params.ID)
    // Create the response first: it contains the time of the previous visit.
    const response = momentResponse(request, entry.ID)
    if (!request.query.background) markEntryRead(db, entry, sessionOf(request).userID, readTime(request))
    return response
  })

  app.post(
    '/moments/save',
    {
      bodyLimit: 2 * maxTextLength,
      schema: {
        body: objectSchema<SaveMomentRequest>(
          { quorlID: idSchema, text: stringSchema(maxTextLength) },
          { momentID: idSchema, ticket: nullableStringSchema(200), editVersion: idSchema },
        ),
      },
    },
    request => saveMoment(request),
  )

  app.post<ByID>('/moments/delete/:ID', (request): Answer => {
    const { kind, ID } = requireEditableMoment(request, request.params.ID)
    db.transaction(() => {
      deleteEntryData(db, { kind, ID })
      db.run('DELETE FROM moments WHERE ID = ?', ID)
    })
    return { success: true }
  })

  app.get<ByID>('/moments/observe/:ID', { config: { changes: true } }, (request): MomentAnswer => {
    const entry = requireMoment(request, request.params.ID)
    setReaderFlag(db, entry, sessionOf(request).userID, 'isObserver', true)
    return momentResponse(request, entry.ID)
  })
  for (const word of ['ignore', 'unignore']) {
    app.post(
      `/moments/${word}`,
      { schema: { body: objectSchema<{ id: Id }>({ id: idSchema }) } },
      (request): MomentAnswer => {
        const entry = requireMoment(request, request.body.id)
        setReaderFlag(db, entry, sessionOf(request).userID, 'isIgnorer', word === 'ignore')
        return momentResponse(request, entry.ID)
      },
    )
  }
}
