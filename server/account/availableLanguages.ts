import type { AvailableLanguages } from '../../api/account/session.ts'
import { isStandardCatalog } from '../../api/texts/catalogIDs.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/org/directory.ts'
import { languages, translatedLanguages } from '../core/languages.ts'

/** Returns the languages that these quorls and their users have selected. */
const languagesUsedIn = (db: Database, quorlIDs: number[]) =>
  db
    .all<{ language: string }>(
      `SELECT language FROM quorls WHERE ID IN (SELECT value FROM json_each(?1))
       UNION SELECT language FROM users WHERE language IS NOT NULL AND homequorlID IN (SELECT value FROM json_each(?1))`,
      JSON.stringify(quorlIDs),
    )
    .map(({ language }) => language)

export function languageRoutes(app: FastifyInstance) {
  /**
   * Informal and medical variants of a language are only offered to hotels that use them. Other users wouldn't know
   * which one to select.
   */
  app.get('/gettext/getAvailableLanguages', { config: { isPublic: true } }, ({ session }): AvailableLanguages => {
    const usedLanguages = session ? languagesUsedIn(app.db, visibleQuorls(app.db, session).accessibleIDs) : []
    const isOffered = (languageID: string) => isStandardCatalog(languageID) || usedLanguages.includes(languageID)
    const offered = languages.filter(({ ID }) => translatedLanguages().includes(ID) && isOffered(ID))
    return { languages: Object.fromEntries(offered.map(language => [language.ID, language])) }
  })
}
