import type { Answer, Id } from '../../../api/common.ts'
import type {
  MinibarArticle,
  MinibarArticleRequest,
  MinibarType,
  SaveTypeRequest,
} from '../../../api/operations/minibar.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { hasRight, requireRight } from '../../core/org/rights.ts'
import { requireCurrentQuorl, sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { textsFor } from '../../core/texts.ts'
import { toHundredths } from './charging.ts'

type TypeRow = Pick<MinibarType, 'title' | 'description'> & { ID: number; useForRooms: 0 | 1 }

/** The number of commodities, which `listCommodities()` names. */
const commodityCount = 4

/** Returns the kinds of minibars in a hotel, with their products and rooms. */
function typeRecords(db: Database, quorlID: number): MinibarType[] {
  const types = db.all<TypeRow>(
    'SELECT ID, title, description, useForRooms FROM minibarTypes WHERE quorlID = ? ORDER BY ID',
    quorlID,
  )
  return types.map(type => ({
    ...type,
    articles: db.all(
      `SELECT minibarArticles.ID, title, count FROM minibarContents JOIN minibarArticles ON minibarArticles.ID = articleID
       WHERE typeID = ? AND isDeleted = 0 ORDER BY minibarArticles.ID`,
      type.ID,
    ),
    settingGroups: db.all('SELECT roomTypeID AS ID FROM minibarRooms WHERE typeID = ?', type.ID),
  }))
}

type List<Name extends 'articleListData' | 'settingGroupListData'> = NonNullable<SaveTypeRequest[Name]>

function writeContents(db: Database, typeID: number, quorlID: number, articles: List<'articleListData'>) {
  db.run('DELETE FROM minibarContents WHERE typeID = ?', typeID)
  for (const { articleID, count } of articles) {
    db.run(
      `INSERT INTO minibarContents (typeID, articleID, count)
       SELECT ?, ID, ? FROM minibarArticles WHERE ID = ? AND quorlID = ? AND isDeleted = 0
       ON CONFLICT DO UPDATE SET count = count + excluded.count`,
      typeID,
      count,
      Number(articleID),
      quorlID,
    )
  }
}

function writeRooms(db: Database, typeID: number, quorlID: number, roomTypes: List<'settingGroupListData'>) {
  db.run('DELETE FROM minibarRooms WHERE typeID = ?', typeID)
  for (const { settingGroupID } of roomTypes) {
    db.run(
      'INSERT OR IGNORE INTO minibarRooms (typeID, roomTypeID) SELECT ?, ID FROM roomTypes WHERE ID = ? AND quorlID = ?',
      typeID,
      Number(settingGroupID),
      quorlID,
    )
  }
}

/** Returns the hotel in the request, or else the current one. Throws if the user may not configure its minibars. */
const requireConfigurableQuorl = (request: FastifyRequest, { quorlID }: { quorlID?: Id } = {}): number =>
  requireRight(request, quorlID ?? requireCurrentQuorl(request), 'minibar', 'administrate')

/**
 * Returns the hotel in the request, or else the current one. Throws if the user may not see its prices: that is for
 * users who charge them or edit them.
 */
function requirePriceAccess(
  request: FastifyRequest,
  { quorlID = requireCurrentQuorl(request) }: { quorlID?: Id } = {},
): number {
  const mayUse = hasRight(request.server.db, sessionOf(request).userID, Number(quorlID), 'minibar', 'use')
  return requireRight(request, quorlID, 'minibar', mayUse ? 'use' : 'administrate')
}

/** Returns the row, or throws if the user may not administrate the minibars of its quorl. */
function requireRow(
  request: FastifyRequest,
  table: 'minibarArticles' | 'minibarTypes',
  ID: Id,
): { ID: number; quorlID: number } {
  const row = request.server.db.get<{ ID: number; quorlID: number }>(
    `SELECT ID, quorlID FROM ${table} WHERE ID = ?`,
    Number(ID),
  )
  if (!row) throw new HttpError(404, 'This no longer exists.')
  requireRight(request, row.quorlID, 'minibar', 'administrate')
  return row
}

/** Throws if another product has this name: staff couldn't tell the two apart. A product may keep its current name. */
function requireUniqueName(request: FastifyRequest, title: string, quorlID: number, ID = 0) {
  const { db } = request.server
  const duplicate = db.get(
    `SELECT 1 FROM minibarArticles WHERE quorlID = ?1 AND isDeleted = 0 AND folded(title) = folded(?2)
       AND folded(?2) IS NOT (SELECT folded(title) FROM minibarArticles WHERE ID = ?3)`,
    quorlID,
    title,
    ID,
  )
  if (!duplicate) return
  const { t } = textsFor(db, sessionOf(request).userID)
  throw new HttpError(400, t('There is already a product with this name', 'housekeeping'))
}

const articleColumns = ({ title, price, commodityID }: MinibarArticleRequest) => ({
  title,
  price: toHundredths(price),
  commodityID: Math.min(commodityCount, Number(commodityID ?? 0)),
})

function listCommodities(request: FastifyRequest): Answer & { listCommodities: { ID: Id; name: string }[] } {
  const { t } = textsFor(request.server.db, sessionOf(request).userID)
  const names = [
    t('Drinks', 'housekeeping'),
    t('Alcoholic drinks', 'housekeeping'),
    t('Snacks', 'housekeeping'),
    t('Other products', 'housekeeping'),
  ]
  return { success: true, listCommodities: names.map((name, index) => ({ ID: index + 1, name })) }
}

/** Creates or changes a kind of minibar, with its products and rooms. */
function saveType(request: FastifyRequest<{ Body: SaveTypeRequest }>): Answer & { typeID: Id } {
  const { db } = request.server
  const { typeID, title, description, useForRooms, articleListData, settingGroupListData } = request.body
  const quorlID = typeID
    ? requireRow(request, 'minibarTypes', typeID).quorlID
    : requireConfigurableQuorl(request, request.body)
  const columns = { title, description, useForRooms: useForRooms ? 1 : 0 }
  return db.transaction(() => {
    const ID = typeID ? Number(typeID) : db.insert('minibarTypes', { quorlID, ...columns })
    db.update('minibarTypes', ID, columns)
    writeContents(db, ID, quorlID, articleListData ?? [])
    writeRooms(db, ID, quorlID, settingGroupListData ?? [])
    return { success: true, typeID: ID }
  })
}

/** Routes for the products in minibars, and for the rooms that have one. */
export function minibarConfigurationRoutes(app: FastifyInstance) {
  const { db } = app

  const quorlSchema = { schema: { body: objectSchema<{ quorlID?: Id }>({}, { quorlID: idSchema }) } }

  app.post('/minibar/listTypes', quorlSchema, (request): Answer & { listTypes: MinibarType[] } => ({
    success: true,
    listTypes: typeRecords(db, requireConfigurableQuorl(request, request.body)),
  }))

  app.post('/minibar/listArticles', quorlSchema, (request): Answer & { listArticles: MinibarArticle[] } => ({
    success: true,
    listArticles: db.all(
      `SELECT ID, title, price / 100.0 AS price, commodityID FROM minibarArticles
       WHERE quorlID = ? AND isDeleted = 0 ORDER BY folded(title)`,
      requirePriceAccess(request, request.body),
    ),
  }))

  app.post('/minibar/listCommodities', quorlSchema, listCommodities)

  const articleSchema = objectSchema<MinibarArticleRequest>(
    { title: stringSchema(200, 1), price: { type: 'number', exclusiveMinimum: 0, maximum: 100_000 } },
    { commodityID: idSchema, quorlID: idSchema },
  )

  app.post(
    '/minibar/createArticle',
    { schema: { body: articleSchema } },
    (request): Answer & { newArticle: { ID: Id } } => {
      const quorlID = requireConfigurableQuorl(request, request.body)
      requireUniqueName(request, request.body.title, quorlID)
      const ID = db.insert('minibarArticles', { quorlID, ...articleColumns(request.body) })
      return { success: true, newArticle: { ID } }
    },
  )

  app.post<{ Body: MinibarArticleRequest; Params: { ID: string } }>(
    '/minibar/editArticle/:ID',
    { schema: { body: articleSchema } },
    (request): Answer & { modifyArticle: { ID: Id } } => {
      const { ID, quorlID } = requireRow(request, 'minibarArticles', request.params.ID)
      requireUniqueName(request, request.body.title, quorlID, ID)
      db.update('minibarArticles', ID, articleColumns(request.body))
      return { success: true, modifyArticle: { ID } }
    },
  )

  app.post<{ Params: { ID: string } }>('/minibar/deleteArticle/:ID', (request): Answer => {
    const { ID } = requireRow(request, 'minibarArticles', request.params.ID)
    db.transaction(() => {
      db.update('minibarArticles', ID, { isDeleted: 1 })
      db.run('DELETE FROM minibarContents WHERE articleID = ?', ID)
    })
    return { success: true }
  })

  app.post<{ Params: { ID: string } }>('/minibar/typeInfo/:ID', (request): Answer & { minibarType: MinibarType } => {
    const { ID, quorlID } = requireRow(request, 'minibarTypes', request.params.ID)
    return { success: true, minibarType: typeRecords(db, quorlID).find(type => type.ID === ID)! }
  })

  app.post<{ Params: { ID: string } }>('/minibar/deleteType/:ID', (request): Answer => {
    const { ID } = requireRow(request, 'minibarTypes', request.params.ID)
    db.run('DELETE FROM minibarTypes WHERE ID = ?', ID)
    return { success: true }
  })

  const listSchema = (items: object) => ({ type: 'array', items, maxItems: 500, nullable: true })
  app.post(
    '/minibar/saveMinibarType',
    {
      schema: {
        body: objectSchema<SaveTypeRequest>(
          {
            title: stringSchema(200, 1),
            description: stringSchema(10_000),
            useForRooms: { type: 'boolean' },
            articleListData: listSchema(
              objectSchema({ articleID: idSchema, count: { type: 'integer', minimum: 1, maximum: 1000 } }),
            ),
            settingGroupListData: listSchema(objectSchema({ settingGroupID: idSchema })),
          },
          { typeID: idSchema, quorlID: idSchema },
        ),
      },
    },
    saveType,
  )
}
