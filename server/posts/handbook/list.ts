import type { HandbookListAnswer, HandbookListRequest, ListedCategory } from '../../../api/posts/articles.ts'
import { hasValue } from '../../../api/common.ts'
import type { TagCloud } from '../../../api/account/settings.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import { quorlsWithArea } from '../../core/org/rights.ts'
import { namedQuorl, sessionOf } from '../../core/org/access.ts'
import { optionalIdSchema, objectSchema, scalarSchema, nullableStringSchema } from '../../core/requests/schemas.ts'
import { tagCloud } from '../../entries/tagCloud.ts'
import { categoryRow, visibleCategories, rootOf } from './categoryTree.ts'
import { listRecords } from './records.ts'
import { mayReadArticleSql } from './rights.ts'
import type { ArticleRow } from './rows.ts'
import { isListedSql } from './wikiRows.ts'

const pageSize = 50

const orderSql = {
  alphabetically: { articles: 'words, ID', categories: 'sortedBy(name), ID' },
  createTimeDesc: { articles: 'lastChange DESC, ID DESC', categories: 'createTime DESC, ID DESC' },
}

const listRequest = objectSchema<HandbookListRequest>(
  {},
  {
    categoryID: optionalIdSchema,
    quorlID: optionalIdSchema,
    sort: nullableStringSchema(20),
    sortFirst: nullableStringSchema(20),
    ID: optionalIdSchema,
    singleItem: scalarSchema,
    first: optionalIdSchema,
  },
)

interface Node {
  ID: number
  name: string
}

const categoriesBelow = (
  db: Database,
  parentID: number,
  known: Set<number>,
  order = orderSql.alphabetically.categories,
) =>
  db
    .all<Node>(`SELECT ID, name FROM treeNodes WHERE parentID = ? ORDER BY ${order}`, parentID)
    .filter(({ ID }) => known.has(ID))

/**
 * Returns the main categories of several handbooks, sorted by the names of their hotels. That of the hotel `first`
 * comes first.
 */
const handbooksIn = (db: Database, quorlIDs: number[], known: Set<number>, first: number) =>
  db
    .all<Node>(
      `SELECT treeNodes.ID, quorls.name FROM treeNodes JOIN quorls ON quorls.ID = quorlID
       WHERE tree = 'handbookCats' AND parentID IS NULL AND quorlID IN (SELECT value FROM json_each(?))
         AND EXISTS (SELECT 1 FROM json_each(products) WHERE value = 'handbook')
       ORDER BY quorlID != ?, folded(quorls.name)`,
      JSON.stringify(quorlIDs),
      first,
    )
    .filter(({ ID }) => known.has(ID))

/** Returns categories as rows of the list, with the names of their subcategories. */
const categoryRows = (db: Database, nodes: Node[], known: Set<number>) =>
  nodes.map(({ ID, name }): ListedCategory => ({
    ID,
    name,
    type: 'category',
    children: categoriesBelow(db, ID, known).map(child => child.name),
  }))

/**
 * Routes for the contents of a category: its subcategories and articles. Users with several handbooks start with a list
 * of those.
 */
export function articleListRoutes(app: FastifyInstance) {
  const { db } = app

  function list(request: FastifyRequest, filters: HandbookListRequest): HandbookListAnswer {
    const { userID } = sessionOf(request)
    const open = quorlsWithArea(db, userID, visibleQuorls(db, sessionOf(request)).open, 'noHandbook')
    const isSingle = hasValue(filters.singleItem)
    const article = filters.ID ? readable(Number(filters.ID), userID, open) : undefined
    const info = filters.ID && !article ? ({ info: 'article_access_denied' } as const) : {}
    if (isSingle)
      return { success: true, results: listRecords(db, article ? [article] : [], userID), showMore: false, ...info }

    const visible = visibleCategories(db, userID, open)
    const quorlID = Number(filters.quorlID) || namedQuorl(request)
    const categoryID = Number(filters.categoryID) || article?.categoryID || 0
    const handbooks = categoryID || filters.quorlID ? [] : handbooksIn(db, open, visible, quorlID)
    if (handbooks.length > 1)
      return { success: true, results: categoryRows(db, handbooks, visible), showMore: false, ...info }
    const category = visible.has(categoryID)
      ? categoryRow(db, categoryID)
      : rootOf(db, open.includes(quorlID) ? quorlID : (open[0] ?? 0))
    if (!category || !visible.has(category.ID)) return { success: true, results: [], showMore: false, ...info }

    const order = filters.sort === 'createTimeDesc' ? orderSql.createTimeDesc : orderSql.alphabetically
    const offset = Number(filters.first) || 0
    const rows = db.find<ArticleRow>(
      `SELECT * FROM articles WHERE categoryID = $category AND isTemplate = 0 AND ${isListedSql} AND ${mayReadArticleSql}
       ORDER BY ${order.articles} LIMIT ${pageSize + 1} OFFSET $offset`,
      { reader: userID, category: category.ID, offset },
    )
    const showMore = rows.length > pageSize
    const articles = listRecords(db, rows.slice(0, pageSize), userID)
    const isArticlesFirst = filters.sortFirst === 'articlesFirst'
    // All categories come together, at the beginning or the end of the whole list.
    const hasCategories = isArticlesFirst ? !showMore : !offset
    const categories = hasCategories
      ? categoryRows(db, categoriesBelow(db, category.ID, visible, order.categories), visible)
      : []
    return {
      success: true,
      results: isArticlesFirst ? [...articles, ...categories] : [...categories, ...articles],
      current: { ID: category.ID, name: category.name },
      next: offset + pageSize,
      showMore,
      ...info,
    }
  }

  const readable = (ID: number, reader: number, quorlIDs: number[]) =>
    db.find<ArticleRow>(
      `SELECT * FROM articles
       WHERE ID = $ID AND isTemplate = 0 AND quorlID IN (SELECT value FROM json_each($quorls)) AND ${mayReadArticleSql}`,
      { ID, reader, quorls: JSON.stringify(quorlIDs) },
    )[0]

  /** Returns the tags of the articles that the user may read, with their frequency. */
  app.get('/handbook/getTagCloud', (request): TagCloud => {
    const { userID } = sessionOf(request)
    const open = quorlsWithArea(db, userID, visibleQuorls(db, sessionOf(request)).open, 'noHandbook')
    const rows = db.find<{ tags: string }>(
      `SELECT (SELECT tags FROM articleVersions WHERE ID = currentID) AS tags FROM articles
       WHERE isPublished = 1 AND isTemplate = 0 AND quorlID IN (SELECT value FROM json_each($quorls)) AND ${isListedSql}
         AND currentID IN (SELECT ID FROM articleVersions WHERE tags != '') AND ${mayReadArticleSql}`,
      { reader: userID, quorls: JSON.stringify(open) },
    )
    return tagCloud(rows.map(({ tags }) => tags))
  })

  app.post('/handbook.json', { schema: { body: listRequest } }, request => list(request, request.body))
  app.get('/handbook.json', { schema: { querystring: listRequest } }, request => list(request, request.query))
}
