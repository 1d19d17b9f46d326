import type { AvailableLanguages } from '../../api/session.ts'
import type { FastifyInstance } from 'fastify'

/** The languages that the app has texts in. */
export const languages = {
  english: { ID: 'en_US.utf8.stavora', name: 'English' },
  german: { ID: 'de_DE.utf8.stavora', name: 'Deutsch' },
}

export function languageRoutes(app: FastifyInstance) {
  app.get('/gettext/getAvailableLanguages', { config: { isPublic: true } }, (): AvailableLanguages => ({
    languages: Object.fromEntries(Object.values(languages).map(language => [language.ID, language])),
  }))
}
