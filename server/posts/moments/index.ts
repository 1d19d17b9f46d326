import type { Answer, Id } from '../../../api/common.ts'
import type { MomentAnswer, MomentsAnswer, MomentsRequest, SaveMomentRequest } from '../../../api/posts/moments.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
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

/** Routes for moments: short posts with pictures, for all internal users. */
export function moments(app: FastifyInstance) {
  const { db } = app
  const requireMoment = (request: FastifyRequest, ID: Id) =>
    requireEntry(request, { kind: 'moment', ID: Number(ID), dayID: 0 })
  const answer = (request: FastifyRequest, { ID }: Pick<Entry, 'ID'>): MomentAnswer => ({
    success: true,
    moment: momentRecord(db, momentRow(db, ID)!, sessionOf(request).userID),
  })
  function requireEditableMoment(request: FastifyRequest, ID: Id): Entry {
    const entry = requireMoment(request, ID)
    if (!entry.rights(sessionOf(request).userID).edit) throw new HttpError(403, 'You are not allowed to do this.')
    return entry
  }

  app.post(
    '/moments.json',
    { schema: { body: objectSchema<MomentsRequest>({}, { quorlID: idSchema, createrID: idSchema, first: idSchema }) } },
    (request): MomentsAnswer => {
      const session = sessionOf(request)
      const { quorlID, createrID, first } = request.body
      const quorlIDs = visibleQuorls(db, session).open.filter(
        ID => (!quorlID || ID === Number(quorlID)) && maySeeMoments(db, session.userID, ID),
      )
      const rows = db.all<MomentRow>(
        `SELECT * FROM moments
         WHERE quorlID IN (SELECT value FROM json_each(?1)) AND (?2 IS NULL OR createrID = ?2) AND ID < ?3
         ORDER BY ID DESC LIMIT ${pageSize + 1}`,
        JSON.stringify(quorlIDs),
        createrID ? Number(createrID) : null,
        Number(first ?? Number.MAX_SAFE_INTEGER),
      )
      const shown = rows.slice(0, pageSize)
      // The list shows moments in full, but their comments are collapsed, so mark only the moments as read.
      db.tryToWrite(() => {
        for (const row of shown)
          markNotificationsRead(db, momentEntry(db, row), session.userID, { withComments: false })
      })
      return {
        success: true,
        moments: shown.map(row => momentRecord(db, row, session.userID)),
        next: shown.at(-1)?.ID,
        showMore: rows.length > pageSize,
      }
    },
  )

  app.get<ByID & { Querystring: { background?: string } }>('/moments.json/:ID', (request): MomentAnswer => {
    const entry = requireMoment(request, request.params.ID)
    const found = answer(request, entry)
    if (!request.query.background) markEntryRead(db, entry, sessionOf(request).userID, readTime(request))
    return found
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
    (request): MomentAnswer => {
      const { body } = request
      const { userID } = sessionOf(request)
      const previous = body.momentID ? requireEditableMoment(request, body.momentID) : undefined
      const quorlID = previous?.quorlID ?? requireRight(request, body.quorlID, 'moment', 'write')
      if (!productsOf(db, quorlID).includes('moments')) throw new HttpError(403, 'This no longer exists.')

      const session = body.ticket ? requireSavedSession(db, body.ticket, userID) : undefined
      const hasFiles = session ? sessionFiles(db, session).length > 0 : !!previous && !!findPool(db, previous)
      if (!hasContent(body.text) && !hasFiles) throw new HttpError(400, 'Please fill in text or upload something')
      const cleaned = cleanHtml(body.text)

      const ID = db.transaction(() => {
        if (previous) recordEdit(request, previous)
        const ID =
          previous?.ID ??
          db.insert('moments', {
            quorlID,
            text: cleaned,
            createrID: userID,
            createTime: unixNow(),
          })
        const before = previous && momentRow(db, ID)!.text
        if (previous) db.run('UPDATE moments SET text = ? WHERE ID = ?', cleaned, ID)
        const entry = momentEntry(db, momentRow(db, ID)!)
        applyUploads(db, { ticket: body.ticket, userID }, entry)
        if (!previous) {
          markEntryRead(db, entry, userID)
          // Record the activity without a text, since the title of a moment already contains it.
          recordActivity(db, { entry, userID, action: 'create' })
        }
        const mentionedUsers = newlyMentioned(db, cleaned, before).filter(one => entry.mayRead(one))
        requestAction(db, { entry, userID, action: 'mention', text: beginning(cleaned) }, mentionedUsers)
        return ID
      })
      return answer(request, { ID })
    },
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
    return answer(request, entry)
  })
  for (const word of ['ignore', 'unignore']) {
    app.post(
      `/moments/${word}`,
      { schema: { body: objectSchema<{ id: Id }>({ id: idSchema }) } },
      (request): MomentAnswer => {
        const entry = requireMoment(request, request.body.id)
        setReaderFlag(db, entry, sessionOf(request).userID, 'isIgnorer', word === 'ignore')
        return answer(request, entry)
      },
    )
  }
}
