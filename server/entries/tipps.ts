import type { TippAnswer, TippEntry, TippListAnswer, TippListRequest } from '../../api/entries/activities.ts'
import type { Answer, Id } from '../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'
import { idSchema, objectSchema, scalarSchema, unused } from '../core/requests/schemas.ts'
import { unixNow } from '../core/time/time.ts'

interface TippRow {
  ID: number
  isUpdate: 0 | 1
  title: string
  content: string
  important: 0 | 1
  viewTime: number | null
  ignore: 0 | 1 | null
}

/** Routes for tips on using the app, and for news about it. */
export function tipRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/tipps/getList',
    {
      schema: {
        body: objectSchema<TippListRequest>(
          {},
          {
            type: { enum: ['update', 'tipps'] },
            onlyUnignored: scalarSchema,
            onlyStillValid: scalarSchema,
            availableFor: unused,
          },
        ),
      },
    },
    (request): TippListAnswer => {
      const { onlyUnignored, onlyStillValid, type } = request.body
      const rows = db.all<TippRow>(
        `SELECT tipps.ID, isUpdate, title, important, viewTime, ignore
         FROM tipps LEFT JOIN tippReaders ON tippID = tipps.ID AND userID = ?1
         WHERE createTime <= ?2 AND (?3 IS NULL OR isUpdate = ?3)
           AND (?4 = 0 OR coalesce(ignore, 0) = 0) AND (?5 = 0 OR coalesce(validUntil, ?2) >= ?2)
         ORDER BY createTime DESC LIMIT 100`,
        sessionOf(request).userID,
        unixNow(),
        type ? Number(type === 'update') : null,
        onlyUnignored ? 1 : 0,
        onlyStillValid ? 1 : 0,
      )
      const items = rows.map(({ ID, isUpdate, title, important, viewTime, ignore }): TippEntry => ({
        ID,
        important: !!important,
        viewTime: viewTime ?? '',
        ignore: ignore ?? 0,
        update: isUpdate || '',
        title,
      }))
      return { success: true, items }
    },
  )

  /** Records that a user has seen a tip. With `ignore`, it isn't shown again. */
  const markSeen = (tippID: number, userID: number, ignore: 0 | 1) =>
    db.run(
      `INSERT INTO tippReaders (tippID, userID, viewTime, ignore) VALUES (?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET ignore = max(ignore, excluded.ignore)`,
      tippID,
      userID,
      unixNow(),
      ignore,
    )

  function requireTip(ID: Id): TippRow {
    const tip = db.get<TippRow>('SELECT * FROM tipps WHERE ID = ?', Number(ID))
    if (!tip) throw new HttpError(404, 'This no longer exists.')
    return tip
  }

  app.post(
    '/tipps/getByID',
    { schema: { body: objectSchema<{ tippID: Id }>({ tippID: idSchema }) } },
    (request): TippAnswer => {
      const { ID, title, content, isUpdate } = requireTip(request.body.tippID)
      db.tryToWrite(() => markSeen(ID, sessionOf(request).userID, 0))
      return { success: true, currentTipp: { ID, title, content, update: isUpdate || '' } }
    },
  )

  app.post(
    '/tipps/noticed',
    { schema: { body: objectSchema<{ itemID: Id }>({ itemID: idSchema }) } },
    (request): Answer => {
      const { ID } = requireTip(request.body.itemID)
      markSeen(ID, sessionOf(request).userID, 1)
      return { success: true }
    },
  )
}
