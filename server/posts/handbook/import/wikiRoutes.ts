import type {
  ImportAnswer,
  ImportedCountAnswer,
  ImportWikiRequest,
  InactiveArticlesAnswer,
} from '../../../../api/posts/articles.ts'
import type { Answer, Id } from '../../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../../core/data/database.ts'
import { requireRight } from '../../../core/org/rights.ts'
import { productsOf } from '../../../core/org/tools.ts'
import { sessionOf } from '../../../core/org/access.ts'
import { HttpError } from '../../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../../../core/requests/schemas.ts'
import { requireTargetCategory } from './import.ts'
import { listRecords } from '../records.ts'
import { mayRead, mayReadArticleSql, writesInCategory } from '../rights.ts'
import { articleRow, type ArticleRow } from '../rows.ts'
import { findPages, findWiki, type PageFilter, type Wiki, type WikiPage } from './wiki.ts'
import { importPages, mayEdit, pagesIn } from './wikiPages.ts'

interface InCategory {
  quorlID: Id
  category: Id
}

/** Marks articles as inactive whose pages the wiki no longer has, and returns how many there were. */
function deactivateMissing(db: Database, categoryID: number, foundPages: Map<string, WikiPage>, userID: number) {
  const missingPages = pagesIn(db, categoryID).filter(
    ({ pageID, isInactive }) => !isInactive && !foundPages.has(pageID),
  )
  const editablePages = missingPages.filter(({ articleID }) => mayEdit(db, articleRow(db, articleID)!, userID))
  for (const { articleID } of editablePages) {
    db.run('UPDATE wikiPages SET isInactive = 1 WHERE articleID = ?', articleID)
  }
  return editablePages.length
}

/** Routes for importing articles from an external wiki, by their tags. */
export function wikiImportRoutes(app: FastifyInstance) {
  const { db, settings } = app
  const inCategory = { schema: { body: objectSchema<InCategory>({ quorlID: idSchema, category: idSchema }) } }

  /** Returns the wiki, or throws if none is connected. */
  function requireWiki(quorlID: number): Wiki {
    const wiki = findWiki(settings)
    if (!wiki || !productsOf(db, quorlID).includes('confluenceArticlesImport')) {
      throw new HttpError(403, 'No wiki is connected here')
    }
    return wiki
  }
  const requireCategory = (request: FastifyRequest<{ Body: InCategory }>) =>
    requireTargetCategory(request, { quorlID: request.body.quorlID, categoryID: request.body.category })

  app.post(
    '/handbook/import/confluenceArticles',
    {
      schema: {
        body: objectSchema<ImportWikiRequest>({
          tag: stringSchema(200, 1),
          categoryID: idSchema,
          quorlID: idSchema,
          brand: stringSchema(200),
        }),
      },
    },
    async (request): Promise<ImportAnswer> => {
      const { userID } = sessionOf(request)
      const { ID: categoryID, quorlID } = requireTargetCategory(request, request.body)
      const wiki = requireWiki(quorlID)
      const filter = { tag: request.body.tag.trim(), brand: request.body.brand.trim() }
      const pages = await findPages(wiki, filter, request.log)
      if (!pages.size) return { success: false, error: 'notFound' } as ImportAnswer
      db.run('INSERT OR IGNORE INTO wikiTags VALUES (?, ?, ?)', categoryID, filter.tag, filter.brand)
      return { success: true, ...(await importPages(app, wiki, { quorlID, categoryID, userID }, [...pages.values()])) }
    },
  )

  app.post('/handbook/import/confluenceArticlesUpdate', inCategory, async (request): Promise<ImportAnswer> => {
    const { userID } = sessionOf(request)
    const { ID: categoryID, quorlID } = requireCategory(request)
    const wiki = requireWiki(quorlID)
    const pages = new Map<string, WikiPage>()
    for (const filter of db.all<PageFilter>('SELECT tag, brand FROM wikiTags WHERE categoryID = ?', categoryID)) {
      for (const [ID, page] of await findPages(wiki, filter, request.log)) pages.set(ID, page)
    }
    // Pages that users have deleted here aren't imported again.
    const importedPages = pagesIn(db, categoryID).map(({ pageID }) => pages.get(pageID))
    const pagesToUpdate = importedPages.filter(page => page !== undefined)
    const result = await importPages(app, wiki, { quorlID, categoryID, userID }, pagesToUpdate)
    const inactive = db.transaction(() => deactivateMissing(db, categoryID, pages, userID))
    return { success: true, ...result, inactive }
  })

  app.post(
    '/handbook/import/confluenceArticlesCountDetails',
    { schema: { body: objectSchema<{ quorlID: Id }>({ quorlID: idSchema }) } },
    (request): ImportedCountAnswer => {
      const { userID } = sessionOf(request)
      const quorlID = requireRight(request, request.body.quorlID, 'handbook', 'write')
      requireWiki(quorlID)
      const counts = db.find<{ categoryID: number; articles: number; inactive: number; tags: string }>(
        `SELECT wikiPages.categoryID, count(*) AS articles, sum(isInactive) AS inactive,
           (SELECT json_group_array(DISTINCT tag) FROM wikiTags WHERE categoryID = wikiPages.categoryID) AS tags
         FROM wikiPages JOIN articles ON articles.ID = articleID
         WHERE quorlID = $quorl AND ${mayReadArticleSql} GROUP BY wikiPages.categoryID`,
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

  // Shows or hides inactive articles from the wiki for all users, so it requires the right to edit categories.
  app.post(
    '/handbook/show/confluenceArticles',
    {
      schema: {
        body: objectSchema<{ quorlID: Id; showInactive: 'Y' | 'N' }>({
          quorlID: idSchema,
          showInactive: { enum: ['Y', 'N'] },
        }),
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
      requireCategory(request).ID,
    )
    const readable = inactive.filter(({ ID }) => mayRead(db, ID, userID))
    return { success: true, inactiveList: listRecords(db, readable, userID) }
  })
}
