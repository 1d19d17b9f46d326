import type { LanguageGroupAnswer } from '../../../api/posts/articles.ts'
import { defaultLanguage } from '../../../api/texts/catalogIDs.ts'
import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { mainLanguages, nameOf } from '../../core/languages.ts'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record, text } from '../../core/requests/schemas.ts'
import { noteChange } from '../../entries/editing/edits.ts'
import { openToChange, openArticle, type One } from './openArticle.ts'
import { articleRights, mayRead, partIn } from './rights.ts'
import { articlePlace, type ArticleRow } from './rows.ts'

/** Articles are also written in languages that the app itself doesn't speak. */
const available = [...mainLanguages, ...['ar_EG.utf8', 'vi_VN.utf8'].map(ID => ({ ID, name: nameOf(ID) }))]

/** The quorl's own where nothing else was chosen. */
export const knownLanguage = (db: Database, quorlID: number, wish?: string | null): string =>
  available.find(({ ID }) => ID === wish)?.ID ??
  (db.get<{ language: string }>('SELECT language FROM quorls WHERE ID = ?', quorlID)!.language || defaultLanguage)

const membersOf = (db: Database, { quorlID }: ArticleRow, group: number) =>
  // An article without a group begins one by its own number.
  db.all<ArticleRow>(
    `SELECT * FROM articles
     WHERE (langGroup = ?1 AND langGroup > 0 OR ID = ?1 AND langGroup = 0) AND quorlID = ?2 AND isTemplate = 0 ORDER BY ID`,
    group,
    quorlID,
  )

/** Makes an article one more language of others. To be called in a transaction. */
export function joinGroup(request: FastifyRequest, article: ArticleRow, groupID: Id) {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const group = Number(groupID)
  if (article.langGroup === group) return
  const members = membersOf(db, article, group)
  // What it was translated from is gone.
  if (!members.length) return
  const mayAdd = members.some(one => mayRead(db, one.ID, userID) && articleRights(partIn(db, one, userID)).edit)
  if (!mayAdd) throw new Refusal(403, 'You are not allowed to do this.')
  for (const one of [...members, article]) {
    if (one.langGroup === group) continue
    noteChange(request, articlePlace(one))
    db.update('articles', one.ID, { langGroup: group })
  }
}

/** The same article in several languages. */
export function languageGroups(app: FastifyInstance) {
  const { db } = app

  app.post('/article/getAvailableLanguages', (): Answer & { languages: typeof available } => ({
    success: true,
    languages: available,
  }))

  app.post<One>('/article.json/:ID/langGroup', (request): LanguageGroupAnswer => {
    const { userID } = sessionOf(request)
    const article = openArticle(request, request.params.ID)
    const members = membersOf(db, article, article.langGroup || article.ID).map(one => ({
      one,
      read: mayRead(db, one.ID, userID),
    }))
    // Of what nobody has approved yet, others don't learn that it is there.
    const known = members.filter(({ one, read }) => read || one.isPublished)
    const inUse = known.map(({ one }) => one.lang)
    return {
      success: true,
      langGroup: known.map(({ one, read }) => ({
        ID: one.ID,
        lang: one.lang,
        categoryID: one.categoryID,
        langGroup: one.langGroup,
        currentUserRights: { read, delete: read && articleRights(partIn(db, one, userID)).delete },
        curentVersion: { title: read ? one.title : '' },
      })),
      languagesInUse: [...new Set(inUse)],
      languageDuplicates: [...new Set(inUse.filter((lang, at) => inUse.indexOf(lang) !== at))],
    }
  })

  app.post<One & { Body: { langGroup: Id } }>(
    '/article.json/:ID/langGroup/add',
    { schema: { body: record<{ langGroup: Id }>({ langGroup: id }) } },
    (request): Answer => {
      const article = openToChange(request, request.params.ID)
      db.transaction(() => joinGroup(request, article, request.body.langGroup))
      return { success: true }
    },
  )

  app.post<One>('/article.json/:ID/remove', (request): Answer => {
    const article = openToChange(request, request.params.ID)
    db.transaction(() => {
      noteChange(request, articlePlace(article))
      // Its own number may name the group that it leaves behind.
      db.run(
        `UPDATE articles SET langGroup = 1 + (SELECT max(langGroup, ${firstOwnGroup}) FROM articles ORDER BY langGroup DESC LIMIT 1)
         WHERE ID = ?`,
        article.ID,
      )
    })
    return { success: true }
  })

  app.post<One & { Body: { lang: string } }>(
    '/article.json/:ID/setLang',
    { schema: { body: record<{ lang: string }>({ lang: text(50, 1) }) } },
    (request): Answer => {
      const article = openToChange(request, request.params.ID)
      const { lang } = request.body
      if (!available.some(one => one.ID === lang)) throw new Refusal(400, 'This no longer exists.')
      db.transaction(() => {
        noteChange(request, articlePlace(article))
        db.update('articles', article.ID, { lang })
      })
      return { success: true }
    },
  )
}

/** Beyond the numbers of all articles. */
const firstOwnGroup = 1_000_000_000_000
