import { lookUpIn, type LookUp } from '../../api/texts/catalog.ts'
import { findCatalog, defaultLanguage, isStandardCatalog, languageTag } from '../../api/texts/catalogIDs.ts'
import { filledCatalog } from '../../api/texts/filledCatalog.ts'
import { pluralRule } from '../../api/texts/plural.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from './data/database.ts'
import { catalogIDs, readCatalog, translatedLanguages } from './languages.ts'

/** The app's texts in one language. */
export interface Texts extends LookUp {
  /** Locale for dates and numbers, such as "de-DE-u-hc-h23". */
  locale: string
}

const cache = new Map<string, Texts>()

/** Returns the texts in this language, or the English ones if there is no such catalog. */
export function textsOf(requestedLanguage: string): Texts {
  const language = catalogIDs.includes(requestedLanguage) ? requestedLanguage : defaultLanguage
  const cachedTexts = cache.get(language)
  if (cachedTexts) return cachedTexts
  const texts = readTexts(language)
  cache.set(language, texts)
  return texts
}

function readTexts(language: string): Texts {
  const catalog = { ...filledCatalog(language, readCatalog), pluralCat: pluralRule(language) }
  // Most hotels that use English write the day before the month, hence "en-GB". Hours go from 0 to 23 (h23), as in the
  // app.
  const locale = `${languageTag(language).replace('en-US', 'en-GB')}-u-hc-h23`
  return { ...lookUpIn(() => catalog), locale }
}

/**
 * Calls `read` with the texts of each language, and returns the results. This recognises words that were typed in any
 * language.
 */
export const inEachLanguage = <Read>(read: (texts: LookUp) => Read): Read[] =>
  catalogIDs.filter(isStandardCatalog).map(id => {
    const catalog = { ...readCatalog(id), pluralCat: pluralRule(id) }
    return read(lookUpIn(() => catalog))
  })

/**
 * SQL expression for the language of a user: the one they have selected, else that of their home hotel, else that of
 * their browser. Needs `users` joined with `quorls`.
 */
export const userLanguageSql = "coalesce(users.language, nullif(quorls.language, ''), browserLanguage, '')"

export const languageFor = (db: Database, userID: number): string =>
  db.get<{ language: string }>(
    `SELECT ${userLanguageSql} AS language
     FROM users JOIN quorls ON quorls.ID = homequorlID WHERE users.ID = ?`,
    userID,
  )!.language

/** Texts in the user's language. */
export const textsFor = (db: Database, userID: number): Texts => textsOf(languageFor(db, userID))

/** Returns the first language in the `Accept-Language` header that has translations, or else English. */
export function languageOfBrowser({ headers }: Pick<FastifyRequest, 'headers'>): string {
  const wanted = (headers['accept-language'] ?? '').split(',').map(range => range.replace(/;.*/, '').trim())
  return findCatalog(wanted, translatedLanguages()) ?? defaultLanguage
}

/** Texts for the signed-in user, or in the browser's language for an unauthenticated client. */
export const textsForRequest = (request: FastifyRequest): Texts =>
  request.session ? textsFor(request.server.db, request.session.userID) : textsOf(languageOfBrowser(request))
