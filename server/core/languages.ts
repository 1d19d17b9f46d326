import type { AvailableLanguages } from '../../api/session.ts'
import type { FastifyInstance } from 'fastify'
import { readdirSync } from 'node:fs'

/** The app's own catalogs serve here too. */
export const catalogFolder = new URL('../../app/i18n/catalogs/', import.meta.url)

export const defaultLanguage = 'en_US.utf8.stavora'

/** "français" stands at the beginning of a line. */
export function nameOf(code: string): string {
  const name = new Intl.DisplayNames([code], { type: 'language' }).of(code) ?? code
  return name.charAt(0).toLocaleUpperCase(code) + name.slice(1)
}

/** The languages that there are texts in: one for each catalog. */
export const languages = readdirSync(catalogFolder)
  .filter(file => file.endsWith('.json'))
  .map(file => ({ ID: file.slice(0, -'.json'.length), name: nameOf(file.slice(0, 2)) }))

export function languageRoutes(app: FastifyInstance) {
  app.get('/gettext/getAvailableLanguages', { config: { isPublic: true } }, (): AvailableLanguages => ({
    languages: Object.fromEntries(languages.map(language => [language.ID, language])),
  }))
}
