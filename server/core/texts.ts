import { lookUpIn, type LookUp } from '../../api/texts/catalog.ts'
import { catalogFor, defaultLanguage, isMain, tagOf } from '../../api/texts/catalogIDs.ts'
import { filledCatalog } from '../../api/texts/filledCatalog.ts'
import { pluralRule } from '../../api/texts/plural.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from './data/database.ts'
import { catalogIDs, readCatalog, spokenLanguages } from './languages.ts'

/** The words of the app in one language. */
export interface Texts extends LookUp {
  /** For dates and numbers, such as "de-DE" with more behind it. */
  locale: string
}

const known = new Map<string, Texts>()

/** English where there is no such catalog. */
export function textsOf(wanted: string): Texts {
  const language = catalogIDs.includes(wanted) ? wanted : defaultLanguage
  let texts = known.get(language)
  if (!texts) known.set(language, (texts = readTexts(language)))
  return texts
}

function readTexts(language: string): Texts {
  const catalog = { ...filledCatalog(language, readCatalog), pluralCat: pluralRule(language) }
  // There is one English catalog, and most hotels that use it write days before months. Hours go to 23, as on the screens.
  const locale = `${tagOf(language).replace('en-US', 'en-GB')}-u-hc-h23`
  return { ...lookUpIn(() => catalog), locale }
}

/** What somebody may have written in any language. */
export const inEachLanguage = <Read>(read: (texts: LookUp) => Read): Read[] =>
  catalogIDs.filter(isMain).map(id => {
    const catalog = { ...readCatalog(id), pluralCat: pluralRule(id) }
    return read(lookUpIn(() => catalog))
  })

/** SQL for the language of a row of "users", at home in one of "quorls". Where nobody has chosen any, it is that of her browser. */
export const languageOfPerson = "coalesce(users.language, nullif(quorls.language, ''), browserLanguage, '')"

export const languageFor = (db: Database, userID: number): string =>
  db.get<{ language: string }>(
    `SELECT ${languageOfPerson} AS language
     FROM users JOIN quorls ON quorls.ID = homequorlID WHERE users.ID = ?`,
    userID,
  )!.language

/** The texts that this person reads the app in. */
export const textsFor = (db: Database, userID: number): Texts => textsOf(languageFor(db, userID))

/** The first language that the browser wants and that there is. */
export function languageOfBrowser({ headers }: Pick<FastifyRequest, 'headers'>): string {
  const wanted = (headers['accept-language'] ?? '').split(',').map(one => one.replace(/;.*/, '').trim())
  return catalogFor(wanted, spokenLanguages()) ?? defaultLanguage
}

/** The texts for whoever asks. */
export const textsForRequest = (request: FastifyRequest): Texts =>
  request.session ? textsFor(request.server.db, request.session.userID) : textsOf(languageOfBrowser(request))
