import type { HandbookListAnswer, HandbookListRequest, ListedCategory } from '../../../api/posts/articles.ts'
import { hasValue } from '../../../api/common.ts'
import type { TagCloud } from '../../../api/account/settings.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/house/directory.ts'
import { letInto } from '../../core/house/rights.ts'
import { namedQuorl, sessionOf } from '../../core/house/access.ts'
import { idOrNothing, record, single, textOrNull } from '../../core/requests/schemas.ts'
import { tagCloud } from '../../entries/tagCloud.ts'
import { categoryRow, knownCategories, rootOf } from './categoryTree.ts'
import { listRecords } from './records.ts'
import { mayReadArticle } from './rights.ts'
import type { ArticleRow } from './rows.ts'
import { isListed } from './wikiRows.ts'

const pageSize = 50

const orders = {
  alphabetically: { articles: 'words, ID', categories: 'sortedBy(name), ID' },
  createTimeDesc: { articles: 'lastChange DESC, ID DESC', categories: 'createTime DESC, ID DESC' },
}

const listRequest = record<HandbookListRequest>(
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

const categoriesBelow = (
  db: Database,
  parentID: number,
  known: Set<number>,
  order = orders.alphabetically.categories,
) =>
  db
    .all<Node>(`SELECT ID, name FROM treeNodes WHERE parentID = ? ORDER BY ${order}`, parentID)
    .filter(({ ID }) => known.has(ID))

/** The main categories of several handbooks, by the names of their quorls; that of the quorl `first` leads. */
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

/** Rows of categories, with the names of those below them. */
const categoryRows = (db: Database, nodes: Node[], known: Set<number>) =>
  nodes.map(({ ID, name }): ListedCategory => ({
    ID,
    name,
    type: 'category',
    children: categoriesBelow(db, ID, known).map(child => child.name),
  }))

/** One category of the handbook: what is below it, and its articles. Whoever has several handbooks begins with those. */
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
    const handbooks = wished || wish.quorlID ? [] : handbooksIn(db, open, known, place)
    if (handbooks.length > 1)
      return { success: true, results: categoryRows(db, handbooks, known), showMore: false, ...info }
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
    const categories = hasCategories
      ? categoryRows(db, categoriesBelow(db, category.ID, known, order.categories), known)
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
       WHERE ID = $ID AND isTemplate = 0 AND quorlID IN (SELECT value FROM json_each($quorls)) AND ${mayReadArticle}`,
      { ID, reader, quorls: JSON.stringify(quorlIDs) },
    )[0]

  /** The tags of the articles that a person may read, with their numbers. */
  app.get('/handbook/getTagCloud', (request): TagCloud => {
    const { userID } = sessionOf(request)
    const open = letInto(db, userID, visibleQuorls(db, sessionOf(request)).open, 'noHandbook')
    const rows = db.find<{ tags: string }>(
      `SELECT (SELECT tags FROM articleVersions WHERE ID = currentID) AS tags FROM articles
       WHERE isPublished = 1 AND isTemplate = 0 AND quorlID IN (SELECT value FROM json_each($quorls)) AND ${isListed}
         AND currentID IN (SELECT ID FROM articleVersions WHERE tags != '') AND ${mayReadArticle}`,
      { reader: userID, quorls: JSON.stringify(open) },
    )
    return tagCloud(rows.map(({ tags }) => tags))
  })

  app.post('/handbook.json', { schema: { body: listRequest } }, request => list(request, request.body))
  app.get('/handbook.json', { schema: { querystring: listRequest } }, request => list(request, request.query))
}
