import type { HandbookListAnswer, HandbookListRequest, ListedCategory } from '../../../api/posts/articles.ts'
import { hasValue } from '../../../api/common.ts'
import type { TagCloud } from '../../../api/account/settings.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import { quorlsWithArea } from '../../core/org/rights.ts'
import { currentQuorl, sessionOf } from '../../core/org/access.ts'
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

/** Returns the subcategories of a category that the user may see. */
const categoriesBelow = (
  db: Database,
  parentID: number,
  visibleIDs: Set<number>,
  order = orderSql.alphabetically.categories,
) =>
  db
    .all<Node>(`SELECT ID, name FROM treeNodes WHERE parentID = ? ORDER BY ${order}`, parentID)
    .filter(({ ID }) => visibleIDs.has(ID))

/**
 * Returns the main categories of several handbooks, sorted by the names of their hotels. That of the hotel `first`
 * comes first.
 */
const handbooksIn = (db: Database, quorlIDs: number[], visibleIDs: Set<number>, first: number) =>
  db
    .all<Node>(
      `SELECT treeNodes.ID, quorls.name FROM treeNodes JOIN quorls ON quorls.ID = quorlID
       WHERE tree = 'handbookCats' AND parentID IS NULL AND quorlID IN (SELECT value FROM json_each(?))
         AND EXISTS (SELECT 1 FROM json_each(products) WHERE value = 'handbook')
       ORDER BY quorlID != ?, folded(quorls.name)`,
      JSON.stringify(quorlIDs),
      first,
    )
    .filter(({ ID }) => visibleIDs.has(ID))

/** Returns categories as rows of the list, with the names of their subcategories. */
const categoryRows = (db: Database, nodes: Node[], visibleIDs: Set<number>) =>
  nodes.map(({ ID, name }): ListedCategory => ({
    ID,
    name,
    type: 'category',
    children: categoriesBelow(db, ID, visibleIDs).map(child => child.name),
  }))

/** Returns the hotels whose handbook the user may open. */
function accessibleQuorls(request: FastifyRequest): number[] {
  const { db } = request.server
  const session = sessionOf(request)
  return quorlsWithArea(db, session.userID, visibleQuorls(db, session).accessibleIDs, 'noHandbook')
}

/** Returns an article, unless the user may not read it. */
function findReadable(db: Database, ID: number, reader: number, quorlIDs: number[]): ArticleRow | undefined {
  const [article] = db.find<ArticleRow>(
    `SELECT * FROM articles
     WHERE ID = $ID AND isTemplate = 0 AND quorlID IN (SELECT value FROM json_each($quorls)) AND ${mayReadArticleSql}`,
    { ID, reader, quorls: JSON.stringify(quorlIDs) },
  )
  return article
}

/** Returns one page of a category: its subcategories and articles. */
function listCategory(
  db: Database,
  userID: number,
  category: Node,
  visibleIDs: Set<number>,
  { sort, sortFirst, first }: HandbookListRequest,
): HandbookListAnswer {
  const order = sort === 'createTimeDesc' ? orderSql.createTimeDesc : orderSql.alphabetically
  const offset = Number(first) || 0
  const rows = db.find<ArticleRow>(
    `SELECT * FROM articles WHERE categoryID = $category AND isTemplate = 0 AND ${isListedSql} AND ${mayReadArticleSql}
     ORDER BY ${order.articles} LIMIT ${pageSize + 1} OFFSET $offset`,
    { reader: userID, category: category.ID, offset },
  )
  const isLastPage = rows.length <= pageSize
  const articles = listRecords(db, rows.slice(0, pageSize), userID)

  // All categories come together, at the beginning or the end of the whole list.
  const areArticlesFirst = sortFirst === 'articlesFirst'
  const hasCategories = areArticlesFirst ? isLastPage : offset === 0
  const subcategories = hasCategories ? categoriesBelow(db, category.ID, visibleIDs, order.categories) : []
  const categories = categoryRows(db, subcategories, visibleIDs)
  return {
    success: true,
    results: areArticlesFirst ? [...articles, ...categories] : [...categories, ...articles],
    current: { ID: category.ID, name: category.name },
    next: offset + pageSize,
    showMore: !isLastPage,
  }
}

/**
 * Returns the contents of the requested category, or of the one that contains the requested article. Users with several
 * handbooks start with a list of those.
 */
function listContents(
  request: FastifyRequest,
  filters: HandbookListRequest,
  quorlIDs: number[],
  article: ArticleRow | undefined,
): HandbookListAnswer {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const visibleIDs = visibleCategories(db, userID, quorlIDs)
  const quorlID = Number(filters.quorlID) || currentQuorl(request)
  const categoryID = Number(filters.categoryID) || article?.categoryID || 0
  if (!categoryID && !filters.quorlID) {
    const handbooks = handbooksIn(db, quorlIDs, visibleIDs, quorlID)
    if (handbooks.length > 1) {
      return { success: true, results: categoryRows(db, handbooks, visibleIDs), showMore: false }
    }
  }

  // Without a category that the user may see, open the main category of the hotel, or else of another one.
  const openQuorlID = quorlIDs.includes(quorlID) ? quorlID : (quorlIDs[0] ?? 0)
  const category = visibleIDs.has(categoryID) ? categoryRow(db, categoryID) : rootOf(db, openQuorlID)
  if (!category || !visibleIDs.has(category.ID)) return { success: true, results: [], showMore: false }
  return listCategory(db, userID, category, visibleIDs, filters)
}

/** Routes for the contents of the handbook. */
export function articleListRoutes(app: FastifyInstance) {
  const { db } = app

  function list(request: FastifyRequest, filters: HandbookListRequest): HandbookListAnswer {
    const { userID } = sessionOf(request)
    const quorlIDs = accessibleQuorls(request)
    const article = filters.ID ? findReadable(db, Number(filters.ID), userID, quorlIDs) : undefined
    const response: HandbookListAnswer = hasValue(filters.singleItem)
      ? { success: true, results: listRecords(db, article ? [article] : [], userID), showMore: false }
      : listContents(request, filters, quorlIDs, article)
    if (filters.ID && !article) response.info = 'article_access_denied'
    return response
  }

  /** Returns the tags of the articles that the user may read, with their frequency. */
  app.get('/handbook/getTagCloud', (request): TagCloud => {
    const rows = db.find<{ tags: string }>(
      `SELECT (SELECT tags FROM articleVersions WHERE ID = currentID) AS tags FROM articles
       WHERE isPublished = 1 AND isTemplate = 0 AND quorlID IN (SELECT value FROM json_each($quorls)) AND ${isListedSql}
         AND currentID IN (SELECT ID FROM articleVersions WHERE tags != '') AND ${mayReadArticleSql}`,
      { reader: sessionOf(request).userID, quorls: JSON.stringify(accessibleQuorls(request)) },
    )
    return tagCloud(rows.map(({ tags }) => tags))
  })

  app.post('/handbook.json', { schema: { body: listRequest } }, request => list(request, request.body))
  app.get('/handbook.json', { schema: { querystring: listRequest } }, request => list(request, request.query))
}
