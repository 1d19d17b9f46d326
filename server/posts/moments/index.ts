import type { Answer, Id } from '../../../api/common.ts'
import type { MomentAnswer, MomentsAnswer, MomentsRequest, SaveMomentRequest } from '../../../api/posts/moments.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { sessionOf } from '../../core/house/access.ts'
import { visibleQuorls } from '../../core/house/directory.ts'
import { readTime } from '../../core/requests/readTime.ts'
import { Refusal } from '../../core/refusal.ts'
import { requireRight } from '../../core/house/rights.ts'
import { id, record, text, textOrNull } from '../../core/requests/schemas.ts'
import { productsOf } from '../../core/house/tools.ts'
import { unixNow } from '../../core/time/time.ts'
import { noteEdit } from '../../entries/editing/edits.ts'
import type { Entry } from '../../entries/entry.ts'
import { findPool } from '../../entries/files/attachments.ts'
import { takeUploads } from '../../entries/files/takeUploads.ts'
import { savedSession, sessionFiles } from '../../entries/files/uploadSessions.ts'
import { newlyMentioned } from '../../entries/comments/comments.ts'
import { activity, ask, settle } from '../../entries/telling/happenings.ts'
import { openEntry } from '../../entries/openEntry.ts'
import { forgetEntry, readEntry, setReader } from '../../entries/readers.ts'
import { beginning, cleanHtml, hasContent } from '../../entries/richText.ts'
import { maySeeMoments, momentEntry, momentRecord, momentRow, type MomentRow } from './momentKind.ts'

const pageSize = 10
const maxTextLength = 100_000

type ByID = { Params: { ID: Id } }

/** Routes for moments: short posts with pictures, for all internal users. */
export function moments(app: FastifyInstance) {
  const { db } = app
  const requireMoment = (request: FastifyRequest, ID: Id) =>
    openEntry(request, { kind: 'moment', ID: Number(ID), dayID: 0 })
  const answer = (request: FastifyRequest, { ID }: Pick<Entry, 'ID'>): MomentAnswer => ({
    success: true,
    moment: momentRecord(db, momentRow(db, ID)!, sessionOf(request).userID),
  })
  function requireEditableMoment(request: FastifyRequest, ID: Id): Entry {
    const entry = requireMoment(request, ID)
    if (!entry.rights(sessionOf(request).userID).edit) throw new Refusal(403, 'You are not allowed to do this.')
    return entry
  }

  app.post(
    '/moments.json',
    { schema: { body: record<MomentsRequest>({}, { quorlID: id, createrID: id, first: id }) } },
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
      // The list shows moments in full, but their comments are collapsed.
      db.whenPossible(() => {
        for (const row of shown) settle(db, momentEntry(db, row), session.userID, { withComments: false })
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
    if (!request.query.background) readEntry(db, entry, sessionOf(request).userID, readTime(request))
    return found
  })

  app.post(
    '/moments/save',
    {
      bodyLimit: 2 * maxTextLength,
      schema: {
        body: record<SaveMomentRequest>(
          { quorlID: id, text: text(maxTextLength) },
          { momentID: id, ticket: textOrNull(200), editVersion: id },
        ),
      },
    },
    (request): MomentAnswer => {
      const { body } = request
      const { userID } = sessionOf(request)
      const previous = body.momentID ? requireEditableMoment(request, body.momentID) : undefined
      const quorlID = previous?.quorlID ?? requireRight(request, body.quorlID, 'moment', 'write')
      if (!productsOf(db, quorlID).includes('moments')) throw new Refusal(403, 'This no longer exists.')

      const session = body.ticket ? savedSession(db, body.ticket, userID) : undefined
      const hasFiles = session ? sessionFiles(db, session).length > 0 : !!previous && !!findPool(db, previous)
      if (!hasContent(body.text) && !hasFiles) throw new Refusal(400, 'Please fill in text or upload something')
      const cleaned = cleanHtml(body.text)

      const ID = db.transaction(() => {
        if (previous) noteEdit(request, previous)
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
        takeUploads(db, { ticket: body.ticket, userID }, entry)
        if (!previous) {
          readEntry(db, entry, userID)
          // Without a text, since its title has the same.
          activity(db, { entry, userID, action: 'create' })
        }
        const mentionedUsers = newlyMentioned(db, cleaned, before).filter(one => entry.mayRead(one))
        ask(db, { entry, userID, action: 'mention', text: beginning(cleaned) }, mentionedUsers)
        return ID
      })
      return answer(request, { ID })
    },
  )

  app.post<ByID>('/moments/delete/:ID', (request): Answer => {
    const { kind, ID } = requireEditableMoment(request, request.params.ID)
    db.transaction(() => {
      forgetEntry(db, { kind, ID })
      db.run('DELETE FROM moments WHERE ID = ?', ID)
    })
    return { success: true }
  })

  app.get<ByID>('/moments/observe/:ID', { config: { changes: true } }, (request): MomentAnswer => {
    const entry = requireMoment(request, request.params.ID)
    setReader(db, entry, sessionOf(request).userID, 'isObserver', true)
    return answer(request, entry)
  })
  for (const word of ['ignore', 'unignore']) {
    app.post(`/moments/${word}`, { schema: { body: record<{ id: Id }>({ id }) } }, (request): MomentAnswer => {
      const entry = requireMoment(request, request.body.id)
      setReader(db, entry, sessionOf(request).userID, 'isIgnorer', word === 'ignore')
      return answer(request, entry)
    })
  }
}
