import type { LanguageGroupAnswer } from '../../../api/posts/articles.ts'
import { defaultLanguage } from '../../../api/texts/catalogIDs.ts'
import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { mainLanguages, languageName } from '../../core/languages.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { recordChange } from '../../entries/editing/edits.ts'
import { requireEditableArticle, openArticle, type ByID } from './openArticle.ts'
import { articleRights, mayRead, relationTo } from './rights.ts'
import { articleRef, type ArticleRow } from './rows.ts'

/** Articles can also be written in languages that the app itself doesn't have. */
const articleLanguages = [...mainLanguages, ...['ar_EG.utf8', 'vi_VN.utf8'].map(ID => ({ ID, name: languageName(ID) }))]

/** Returns the selected language, or else that of the hotel. */
export function articleLanguage(db: Database, quorlID: number, selected?: string | null): string {
  if (selected && articleLanguages.some(({ ID }) => ID === selected)) return selected
  const { language } = db.get<{ language: string }>('SELECT language FROM quorls WHERE ID = ?', quorlID)!
  return language || defaultLanguage
}

/** Returns the articles of a language group in the hotel of this article. */
const articlesInGroup = (db: Database, { quorlID }: ArticleRow, groupID: number) =>
  // The ID of a group is that of its first article, whose `langGroup` stays 0 until there is a second one.
  db.all<ArticleRow>(
    `SELECT * FROM articles
     WHERE (langGroup = ?1 AND langGroup > 0 OR ID = ?1 AND langGroup = 0) AND quorlID = ?2 AND isTemplate = 0 ORDER BY ID`,
    groupID,
    quorlID,
  )

/**
 * Adds an article to a language group, whose articles have the same content in different languages. Call this inside a
 * transaction.
 */
export function joinGroup(request: FastifyRequest, newArticle: ArticleRow, groupID: Id) {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const langGroup = Number(groupID)
  if (newArticle.langGroup === langGroup) return
  const existingArticles = articlesInGroup(db, newArticle, langGroup)
  // All articles of the group have been deleted.
  if (!existingArticles.length) return

  const mayEdit = (article: ArticleRow) =>
    mayRead(db, article.ID, userID) && articleRights(relationTo(db, article, userID)).edit
  if (!existingArticles.some(mayEdit)) throw new HttpError(403, 'You don’t have permission to do this.')
  for (const article of [...existingArticles, newArticle]) {
    // The first article of the group may still have none, see `articlesInGroup`.
    if (article.langGroup === langGroup) continue
    recordChange(request, articleRef(article))
    db.update('articles', article.ID, { langGroup })
  }
}

/** Returns the articles with the same content in other languages, without those that the user must not know of. */
function languageGroupOf(db: Database, article: ArticleRow, userID: number): LanguageGroupAnswer {
  const articles = articlesInGroup(db, article, article.langGroup || article.ID)
  const readableIDs = new Set(articles.map(({ ID }) => ID).filter(ID => mayRead(db, ID, userID)))
  // Other users must not learn that an unpublished article exists.
  const shownArticles = articles.filter(({ ID, isPublished }) => readableIDs.has(ID) || isPublished)
  const languages = shownArticles.map(({ lang }) => lang)
  const duplicates = languages.filter((language, index) => languages.indexOf(language) !== index)
  return {
    success: true,
    langGroup: shownArticles.map(shownArticle => {
      const read = readableIDs.has(shownArticle.ID)
      return {
        ID: shownArticle.ID,
        lang: shownArticle.lang,
        categoryID: shownArticle.categoryID,
        langGroup: shownArticle.langGroup,
        currentUserRights: { read, delete: read && articleRights(relationTo(db, shownArticle, userID)).delete },
        curentVersion: { title: read ? shownArticle.title : '' },
      }
    }),
    languagesInUse: [...new Set(languages)],
    languageDuplicates: [...new Set(duplicates)],
  }
}

/** Routes for articles in several languages. */
export function languageGroupRoutes(app: FastifyInstance) {
  const { db } = app

  app.post('/article/getAvailableLanguages', (): Answer & { languages: typeof articleLanguages } => ({
    success: true,
    languages: articleLanguages,
  }))

  app.post<ByID>('/article.json/:ID/langGroup', (request): LanguageGroupAnswer => {
    const article = openArticle(request, request.params.ID)
    return languageGroupOf(db, article, sessionOf(request).userID)
  })

  app.post<ByID & { Body: { langGroup: Id } }>(
    '/article.json/:ID/langGroup/add',
    { schema: { body: objectSchema<{ langGroup: Id }>({ langGroup: idSchema }) } },
    (request): Answer => {
      const article = requireEditableArticle(request, request.params.ID)
      db.transaction(() => joinGroup(request, article, request.body.langGroup))
      return { success: true }
    },
  )

  app.post<ByID>('/article.json/:ID/remove', (request): Answer => {
    const article = requireEditableArticle(request, request.params.ID)
    db.transaction(() => {
      recordChange(request, articleRef(article))
      // The article needs a new group ID, since its own ID may belong to the group that it leaves.
      db.run(
        `UPDATE articles SET langGroup = 1 + (SELECT max(langGroup, ${minGroupID}) FROM articles ORDER BY langGroup DESC LIMIT 1)
         WHERE ID = ?`,
        article.ID,
      )
    })
    return { success: true }
  })

  app.post<ByID & { Body: { lang: string } }>(
    '/article.json/:ID/setLang',
    { schema: { body: objectSchema<{ lang: string }>({ lang: stringSchema(50, 1) }) } },
    (request): Answer => {
      const article = requireEditableArticle(request, request.params.ID)
      const { lang } = request.body
      if (!articleLanguages.some(({ ID }) => ID === lang)) throw new HttpError(400, 'This no longer exists.')
      db.transaction(() => {
        recordChange(request, articleRef(article))
        db.update('articles', article.ID, { lang })
      })
      return { success: true }
    },
  )
}

/** IDs for new language groups are above this number, which is higher than all article IDs. */
const minGroupID = 1_000_000_000_000
