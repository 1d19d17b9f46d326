import type {
  ImportAnswer,
  ImportedCountAnswer,
  ImportWikiRequest,
  InactiveArticlesAnswer,
} from '../../../../api/posts/articles.ts'
import type { Answer, Id } from '../../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { requireRight } from '../../../core/house/rights.ts'
import { productsOf } from '../../../core/house/tools.ts'
import { sessionOf } from '../../../core/house/access.ts'
import { Refusal } from '../../../core/refusal.ts'
import { id, record, text } from '../../../core/requests/schemas.ts'
import { openTarget } from './import.ts'
import { listRecords } from '../records.ts'
import { mayRead, mayReadArticle, writesInCategory } from '../rights.ts'
import { articleRow, type ArticleRow } from '../rows.ts'
import { findPages, findWiki, type Wanted, type Wiki, type WikiPage } from './wiki.ts'
import { bringPages, mayEdit, pagesIn } from './wikiPages.ts'

interface InCategory {
  quorlID: Id
  category: Id
}

/** Articles that come from an outside wiki, chosen by their tags. */
export function wikiImport(app: FastifyInstance) {
  const { db, settings } = app
  const inCategory = { schema: { body: record<InCategory>({ quorlID: id, category: id }) } }

  /** Refuses where there is none. */
  function openWiki(quorlID: number): Wiki {
    const wiki = findWiki(settings)
    if (!wiki || !productsOf(db, quorlID).includes('confluenceArticlesImport')) {
      throw new Refusal(403, 'No wiki is connected here')
    }
    return wiki
  }
  const openCategory = (request: FastifyRequest<{ Body: InCategory }>) =>
    openTarget(request, { quorlID: request.body.quorlID, categoryID: request.body.category })

  app.post(
    '/handbook/import/confluenceArticles',
    {
      schema: { body: record<ImportWikiRequest>({ tag: text(200, 1), categoryID: id, quorlID: id, brand: text(200) }) },
    },
    async (request): Promise<ImportAnswer> => {
      const { userID } = sessionOf(request)
      const { ID: categoryID, quorlID } = openTarget(request, request.body)
      const wiki = openWiki(quorlID)
      const wanted = { tag: request.body.tag.trim(), brand: request.body.brand.trim() }
      const pages = await findPages(wiki, wanted, request.log)
      if (!pages.size) return { success: false, error: 'notFound' } as ImportAnswer
      db.run('INSERT OR IGNORE INTO wikiTags VALUES (?, ?, ?)', categoryID, wanted.tag, wanted.brand)
      return { success: true, ...(await bringPages(app, wiki, { quorlID, categoryID, userID }, [...pages.values()])) }
    },
  )

  app.post('/handbook/import/confluenceArticlesUpdate', inCategory, async (request): Promise<ImportAnswer> => {
    const { userID } = sessionOf(request)
    const { ID: categoryID, quorlID } = openCategory(request)
    const wiki = openWiki(quorlID)
    const pages = new Map<string, WikiPage>()
    for (const wanted of db.all<Wanted>('SELECT tag, brand FROM wikiTags WHERE categoryID = ?', categoryID)) {
      for (const [ID, page] of await findPages(wiki, wanted, request.log)) pages.set(ID, page)
    }
    // What people have deleted here doesn't come back by itself.
    const still = pagesIn(db, categoryID).flatMap(({ pageID }) => pages.get(pageID) ?? [])
    const came = await bringPages(app, wiki, { quorlID, categoryID, userID }, still)
    const gone = db.transaction(() => {
      const left = pagesIn(db, categoryID).filter(
        ({ pageID, articleID, isInactive }) =>
          !isInactive && !pages.has(pageID) && mayEdit(db, articleRow(db, articleID)!, userID),
      )
      for (const { articleID } of left) db.run('UPDATE wikiPages SET isInactive = 1 WHERE articleID = ?', articleID)
      return left
    })
    return { success: true, ...came, inactive: gone.length }
  })

  app.post(
    '/handbook/import/confluenceArticlesCountDetails',
    { schema: { body: record<{ quorlID: Id }>({ quorlID: id }) } },
    (request): ImportedCountAnswer => {
      const { userID } = sessionOf(request)
      const quorlID = requireRight(request, request.body.quorlID, 'handbook', 'write')
      openWiki(quorlID)
      const counts = db.find<{ categoryID: number; articles: number; inactive: number; tags: string }>(
        `SELECT wikiPages.categoryID, count(*) AS articles, sum(isInactive) AS inactive,
           (SELECT json_group_array(DISTINCT tag) FROM wikiTags WHERE categoryID = wikiPages.categoryID) AS tags
         FROM wikiPages JOIN articles ON articles.ID = articleID
         WHERE quorlID = $quorl AND ${mayReadArticle} GROUP BY wikiPages.categoryID`,
        { quorl: quorlID, reader: userID },
      )
      return {
        success: true,
        importedDataCount: counts
          .filter(({ categoryID }) => writesInCategory(db, categoryID, userID))
          .map(count => ({ ...count, tags: JSON.parse(count.tags) })),
        showInactive: db.get('SELECT 1 FROM showsInactive WHERE quorlID = ?', quorlID) ? 'Y' : 'N',
      }
    },
  )

  // It concerns everybody, so it is up to those who arrange the handbook.
  app.post(
    '/handbook/show/confluenceArticles',
    {
      schema: {
        body: record<{ quorlID: Id; showInactive: 'Y' | 'N' }>({ quorlID: id, showInactive: { enum: ['Y', 'N'] } }),
      },
    },
    (request): Answer => {
      const quorlID = requireRight(request, request.body.quorlID, 'handbook', 'category')
      db.transaction(() => {
        if (request.body.showInactive === 'Y') db.run('INSERT OR IGNORE INTO showsInactive VALUES (?)', quorlID)
        else db.run('DELETE FROM showsInactive WHERE quorlID = ?', quorlID)
        db.run(
          `INSERT OR IGNORE INTO searchChanges (kind, entryID)
           SELECT 'article', articleID FROM wikiPages JOIN articles ON articles.ID = articleID
           WHERE isInactive = 1 AND quorlID = ?`,
          quorlID,
        )
      })
      return { success: true }
    },
  )

  app.post('/handbook/inactive/confluenceArticles', inCategory, (request): InactiveArticlesAnswer => {
    const { userID } = sessionOf(request)
    const inactive = db.all<ArticleRow>(
      `SELECT articles.* FROM wikiPages JOIN articles ON articles.ID = articleID
       WHERE wikiPages.categoryID = ? AND isInactive = 1 ORDER BY words, ID`,
      openCategory(request).ID,
    )
    const readable = inactive.filter(({ ID }) => mayRead(db, ID, userID))
    return { success: true, inactiveList: listRecords(db, readable, userID) }
  })
}
