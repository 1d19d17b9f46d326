import type { Answer, Id } from '../../api/common.ts'
import type { NewsAnswer } from '../../api/news.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { sessionOf } from '../core/access.ts'
import { Refusal } from '../core/refusal.ts'
import { id, record } from '../core/schemas.ts'
import { poolsOf } from '../entries/files/attachments.ts'
import { commentPool } from '../entries/commentPool.ts'
import type { Entry } from '../entries/entry.ts'
import { notify } from '../entries/happenings.ts'
import { openEntry } from '../entries/openEntry.ts'
import { forgetEntry, markUnread, readEntry, readerRow, setReader } from '../entries/readers.ts'
import { newsList } from './list.ts'
import { newsRow } from './newsKind.ts'
import { partners } from './partners.ts'
import { newsRecord } from './records.ts'
import { saveNews } from './save.ts'
import { tagCloud } from './tagCloud.ts'

type One = { Params: { ID: Id } }

/** Posts of a quorl to its people. */
export function posts(app: FastifyInstance) {
  const { db } = app
  newsList(app)
  saveNews(app)
  tagCloud(app)
  partners(app)

  const open = (request: FastifyRequest, ID: Id) => openEntry(request, { kind: 'news', ID: Number(ID), dayID: 0 })

  app.get<One & { Querystring: { background?: string } }>('/news.json/:ID', (request): NewsAnswer => {
    const { userID } = sessionOf(request)
    const entry = open(request, request.params.ID)
    const previousReadTime = request.query.background
      ? readerRow(db, entry, userID)?.readTime || false
      : readEntry(db, entry, userID)
    const record = newsRecord(db, newsRow(db, entry.ID)!, userID)
    const { comment, edit, close } = entry.rights(userID)
    const changes = db.all<{ userID: number; timestamp: number }>(
      `SELECT userID, timestamp FROM activities
       WHERE kind = 'news' AND entryID = ? AND dayID = 0 AND action = 'edit' ORDER BY ID DESC`,
      entry.ID,
    )
    return {
      success: true,
      news: { ...record, previousReadTime, commentPool: commentPool(db, entry, userID) },
      attachements: poolsOf(db, entry).get('')?.attachements ?? [],
      currentUserRights: { edit, delete: edit, ignore: true, extract: false, close, comment, prepare: false },
      updateHistory: changes,
    }
  })

  app.get<One>('/news/delete/:ID', { config: { changes: true } }, (request): Answer => {
    const entry = open(request, request.params.ID)
    if (!entry.rights(sessionOf(request).userID).edit) throw new Refusal(403, 'You may not delete this')
    db.transaction(() => {
      forgetEntry(db, entry)
      db.run('DELETE FROM news WHERE ID = ?', entry.ID)
    })
    return { success: true }
  })

  /** What people make of a post for themselves: for one by its address, for several by a list. */
  const ownMarks: Record<string, (entry: Entry, userID: number) => unknown> = {
    markUnread: (entry, userID) => markUnread(db, entry, userID),
    archive: (entry, userID) => setReader(db, entry, userID, 'hasArchived', true),
    unarchive: (entry, userID) => setReader(db, entry, userID, 'hasArchived', false),
    observe: (entry, userID) => setReader(db, entry, userID, 'isObserver', true),
  }
  for (const [word, mark] of Object.entries(ownMarks)) {
    app.get<One>(`/news/${word}/:ID`, { config: { changes: true } }, (request): Answer => {
      mark(open(request, request.params.ID), sessionOf(request).userID)
      return { success: true }
    })
    app.post<One & { Body: { newsList?: Id[] } }>(
      `/news/${word}/:ID`,
      { schema: { body: record({}, { newsList: { type: 'array', items: id, maxItems: 1000 } }) } },
      (request): Answer => {
        const entries = (request.body.newsList ?? [request.params.ID]).map(ID => open(request, ID))
        db.transaction(() => entries.forEach(entry => mark(entry, sessionOf(request).userID)))
        return { success: true }
      },
    )
  }

  for (const word of ['ignore', 'unignore']) {
    app.post<{ Body: { id: Id } }>(`/news/${word}`, { schema: { body: record({ id }) } }, (request): Answer => {
      setReader(db, open(request, request.body.id), sessionOf(request).userID, 'isIgnorer', word === 'ignore')
      return { success: true }
    })
  }

  app.get<{ Querystring: { newsID: Id } }>(
    '/news/like',
    { config: { changes: true }, schema: { querystring: record({ newsID: id }) } },
    (request): Answer => {
      const entry = open(request, request.query.newsID)
      const { userID } = sessionOf(request)
      setReader(db, entry, userID, 'isLiker', !readerRow(db, entry, userID)?.isLiker)
      return { success: true }
    },
  )

  app.post<One & { Body: { unreadID: Id[] } }>(
    '/news/remind/:ID/',
    { schema: { body: record({ unreadID: { type: 'array', items: id, maxItems: 10_000 } }) } },
    (request): Answer => {
      const entry = open(request, request.params.ID)
      const { userID } = sessionOf(request)
      if (!entry.rights(userID).edit) throw new Refusal(403, 'You may not remind anybody of this')
      const readers = request.body.unreadID.map(Number).filter(ID => entry.mayRead(ID))
      db.transaction(() => notify(db, { entry, action: 'remind', userID }, readers))
      return { success: true }
    },
  )
}
