import type { AvailableLanguages } from '../../api/account/session.ts'
import { isMain } from '../../api/texts/catalogIDs.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/house/directory.ts'
import { languages, spokenLanguages } from '../core/languages.ts'

/** The languages that these hotels and their people have chosen. */
const chosenIn = (db: Database, quorlIDs: number[]) =>
  db
    .all<{ language: string }>(
      `SELECT language FROM quorls WHERE ID IN (SELECT value FROM json_each(?1))
       UNION SELECT language FROM users WHERE language IS NOT NULL AND homequorlID IN (SELECT value FROM json_each(?1))`,
      JSON.stringify(quorlIDs),
    )
    .map(({ language }) => language)

export function availableLanguages(app: FastifyInstance) {
  /** Familiar and medical wordings are for hotels that use them: elsewhere nobody would know which to take. */
  app.get('/gettext/getAvailableLanguages', { config: { isPublic: true } }, ({ session }): AvailableLanguages => {
    const chosen = session ? chosenIn(app.db, visibleQuorls(app.db, session).open) : []
    const offered = languages.filter(({ ID }) => spokenLanguages().includes(ID) && (isMain(ID) || chosen.includes(ID)))
    return { languages: Object.fromEntries(offered.map(language => [language.ID, language])) }
  })
}
