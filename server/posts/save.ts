import type { SaveNewsAnswer, SaveNewsRequest } from '../../api/news.ts'
import type { Id } from '../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { sessionOf } from '../core/access.ts'
import { Refusal } from '../core/refusal.ts'
import { hasRight, requireRight } from '../core/rights.ts'
import { id, record, text } from '../core/schemas.ts'
import { unixNow } from '../core/time.ts'
import { findPool, sessionFiles, takeUploads, savedSession } from '../entries/files/attachments.ts'
import { activity, notify } from '../entries/happenings.ts'
import { openEntry } from '../entries/openEntry.ts'
import { readEntry } from '../entries/readers.ts'
import { cleanHtml, excerpt, hasContent, plainText } from '../entries/richText.ts'
import { newsEntry, newsRow } from './newsKind.ts'
import { newsRecord, recipientsOf } from './records.ts'

const longestText = 1_000_000
const longestTitle = 255

const schema = {
  body: record(
    { public: { enum: [-1, 0, 1, 2] }, title: text(10_000), text: text(longestText), quorlID: id },
    {
      groupRecipients: { type: 'array', items: id, maxItems: 1000 },
      ticket: { type: ['string', 'null'] },
      tags: text(5000),
    },
  ),
}

type Body = { Body: SaveNewsRequest }

/** What the form marks as wrong. */
function wrongFields({ title, text, tags = '' }: SaveNewsRequest, hasFiles: boolean) {
  const fields = [
    { name: 'title' as const, valid: !!title.trim() && title.length <= longestTitle },
    { name: 'text' as const, valid: hasFiles || hasContent(text) },
    { name: 'tags' as const, valid: tags.split(',').every(tag => tag.length <= 100) },
  ]
  return fields.filter(field => !field.valid)
}

export function saveNews(app: FastifyInstance) {
  const { db } = app

  /** `ID` 0 is a new post. */
  function save(request: FastifyRequest<Body>, ID: number): SaveNewsAnswer {
    const { body } = request
    const { userID } = sessionOf(request)
    const quorlID = Number(body.quorlID)
    const files = body.ticket ? sessionFiles(db, savedSession(db, body.ticket, userID)) : []
    const hasFiles = files.length > 0 || (ID > 0 && !!findPool(db, { kind: 'news', ID, dayID: 0 }))
    const fields = wrongFields(body, hasFiles)
    if (fields.length) return { success: false, error: 'validationFailure', dataValidation: { fields } }

    const groupIDs = db
      .all<{ ID: number }>(
        'SELECT ID FROM groups WHERE quorlID = ? AND ID IN (SELECT value FROM json_each(?))',
        quorlID,
        JSON.stringify((body.groupRecipients ?? []).map(Number)),
      )
      .map(group => group.ID)
    if (body.public !== 2 && !groupIDs.length) throw new Refusal(400, 'Please choose who may read this')
    const isPublic = body.public === 2 || hasRight(db, userID, quorlID, 'news', 'private') ? body.public : 1
    const row = {
      title: body.title.trim(),
      text: cleanHtml(body.text),
      readPublic: isPublic,
      tags: body.tags ?? '',
      recipientEdit: [1, '1', true].includes(body.recipientEdit as never) ? 1 : 0,
      lastAction: unixNow(),
    }

    return db.transaction(() => {
      const newsID = ID || Number(create(quorlID, userID))
      db.run(
        'UPDATE news SET title = ?, text = ?, readPublic = ?, tags = ?, recipientEdit = ?, lastAction = ? WHERE ID = ?',
        ...Object.values(row),
        newsID,
      )
      db.run('DELETE FROM newsRecipients WHERE newsID = ?', newsID)
      if (body.public !== 2) {
        db.run(
          'INSERT INTO newsRecipients (newsID, groupID) SELECT ?, value FROM json_each(?)',
          newsID,
          JSON.stringify(groupIDs),
        )
      }
      const news = newsRow(db, newsID)!
      const entry = newsEntry(db, news)
      takeUploads(db, { ticket: body.ticket, userID }, entry)
      const happening = {
        entry,
        userID,
        text: excerpt(plainText(news.text)),
        action: ID ? ('edit' as const) : ('create' as const),
      }
      activity(db, happening)
      if (!ID) {
        readEntry(db, entry, userID)
        if (![1, '1', true].includes(body.silent as never)) notify(db, happening, recipientsOf(db, news))
      }
      return { success: true, news: newsRecord(db, news, userID) }
    })
  }

  const create = (quorlID: number, userID: number) =>
    db.run(
      `INSERT INTO news (quorlID, title, text, readPublic, createrID, createTime, lastAction)
       VALUES (?, '', '', 0, ?, ?, 0)`,
      quorlID,
      userID,
      unixNow(),
    ).lastInsertRowid

  app.post<Body>('/news/create', { bodyLimit: 2 * longestText, schema }, request => {
    requireRight(request, request.body.quorlID, 'news', 'write')
    return save(request, 0)
  })

  app.post<Body & { Params: { ID: Id } }>('/news/change/:ID', { bodyLimit: 2 * longestText, schema }, request => {
    const entry = openEntry(request, { kind: 'news', ID: Number(request.params.ID), dayID: 0 })
    if (!entry.rights(sessionOf(request).userID).edit) throw new Refusal(403, 'You may not change this')
    // A post stays where its comments and readers are.
    request.body.quorlID = entry.quorlID
    return save(request, entry.ID)
  })
}
