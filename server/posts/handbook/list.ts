import type { HandbookListAnswer, HandbookListRequest, ListedCategory } from '../../../api/articles.ts'
import { hasValue } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { namedQuorl, sessionOf } from '../../core/access.ts'
import type { Database } from '../../core/database.ts'
import { visibleQuorls } from '../../core/directory.ts'
import { letInto } from '../../core/rights.ts'
import { idOrNothing, record, single, textOrNull } from '../../core/schemas.ts'
import { categoryRow, knownCategories, rootOf } from './categoryTree.ts'
import { listRecords } from './records.ts'
import { mayReadArticle } from './rights.ts'
import type { ArticleRow } from './rows.ts'
import { isListed } from './wiki/wikiRows.ts'

const pageSize = 50

const orders = {
  alphabetically: { articles: 'words, ID', categories: 'name COLLATE NOCASE, ID' },
  createTimeDesc: { articles: 'createTime DESC, ID DESC', categories: 'createTime DESC, ID DESC' },
}

const listRequest = record(
  {},
  {
    categoryID: idOrNothing,
    quorlID: idOrNothing,
    sort: textOrNull(20),
    sortFirst: textOrNull(20),
    ID: idOrNothing,
    singleItem: single,
    first: idOrNothing,
  },
)

interface Node {
  ID: number
  name: string
}

/** The categories right below one, with how many articles this person may read there and further down. */
function categoriesIn(db: Database, parentID: number, known: Set<number>, reader: number, order: string) {
  const below = (parentID: number, order: string) =>
    db
      .all<Node>(`SELECT ID, name FROM treeNodes WHERE parentID = ? ORDER BY ${order}`, parentID)
      .filter(({ ID }) => known.has(ID))
  const counts = new Map(
    db
      .find<{ topID: number; count: number }>(
        `WITH RECURSIVE below (topID, ID) AS (
           SELECT ID, ID FROM treeNodes WHERE parentID = $parent
           UNION ALL SELECT topID, treeNodes.ID FROM below JOIN treeNodes ON parentID = below.ID)
         SELECT topID, count(*) AS count FROM below JOIN articles ON categoryID = below.ID
         WHERE isTemplate = 0 AND ${isListed} AND ${mayReadArticle} GROUP BY topID`,
        { reader, parent: parentID },
      )
      .map(({ topID, count }) => [topID, count]),
  )
  return below(parentID, order).map(({ ID, name }): ListedCategory => ({
    ID,
    name,
    type: 'category',
    children: below(ID, orders.alphabetically.categories).map(child => child.name),
    articleCount: counts.get(ID) ?? 0,
  }))
}

/** One category of the handbook: what is below it, and its articles. */
export function articleList(app: FastifyInstance) {
  const { db } = app

  function list(request: FastifyRequest, wish: HandbookListRequest): HandbookListAnswer {
    const { userID } = sessionOf(request)
    const open = letInto(db, userID, visibleQuorls(db, sessionOf(request)).open, 'noHandbook')
    const isSingle = hasValue(wish.singleItem)
    const article = wish.ID ? readable(Number(wish.ID), userID, open) : undefined
    const info = wish.ID && !article ? ({ info: 'article_access_denied' } as const) : {}
    if (isSingle)
      return { success: true, results: listRecords(db, article ? [article] : [], userID), showMore: false, ...info }

    const known = knownCategories(db, userID, open)
    const place = Number(wish.quorlID) || namedQuorl(request)
    const wished = Number(wish.categoryID) || article?.categoryID || 0
    const category = known.has(wished)
      ? categoryRow(db, wished)
      : rootOf(db, open.includes(place) ? place : (open[0] ?? 0))
    if (!category || !known.has(category.ID)) return { success: true, results: [], showMore: false, ...info }

    const order = wish.sort === 'createTimeDesc' ? orders.createTimeDesc : orders.alphabetically
    const offset = Number(wish.first) || 0
    const rows = db.find<ArticleRow>(
      `SELECT * FROM articles WHERE categoryID = $category AND isTemplate = 0 AND ${isListed} AND ${mayReadArticle}
       ORDER BY ${order.articles} LIMIT ${pageSize + 1} OFFSET $offset`,
      { reader: userID, category: category.ID, offset },
    )
    const showMore = rows.length > pageSize
    const articles = listRecords(db, rows.slice(0, pageSize), userID)
    const isArticlesFirst = wish.sortFirst === 'articlesFirst'
    // They stand together, at one end of the whole list.
    const hasCategories = isArticlesFirst ? !showMore : !offset
    const categories = hasCategories ? categoriesIn(db, category.ID, known, userID, order.categories) : []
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
       WHERE ID = $ID AND isTemplate = 0 AND quorlID IN (SELECT value FROM json_each($quorls)) AND ${mayReadArticle}`,
      { ID, reader, quorls: JSON.stringify(quorlIDs) },
    )[0]

  app.post<{ Body: HandbookListRequest }>('/handbook.json', { schema: { body: listRequest } }, request =>
    list(request, request.body),
  )
  app.get<{ Querystring: HandbookListRequest }>('/handbook.json', { schema: { querystring: listRequest } }, request =>
    list(request, request.query),
  )
}
