import { readFileSync } from 'node:fs'
import type { Database } from './database.ts'

type Words = Record<string, string | string[]>

/** The words of the app in one language. */
export interface Texts {
  /** Looked up by its English text, as in the app. */
  t(text: string, section: string): string
  /** For dates and numbers: "de-DE". */
  locale: string
}

const known = new Map<string, Texts>()

export function textsOf(language: string): Texts {
  let texts = known.get(language)
  if (!texts) known.set(language, (texts = readTexts(language)))
  return texts
}

/** The app's own catalogs serve here too. One that does not exist leaves the English texts. */
function readTexts(language: string): Texts {
  // There is one English catalog, and most hotels that use it write days before months.
  const locale = language.slice(0, 5).replace('en_US', 'en_GB').replace('_', '-')
  let catalog: { custom?: Words; sections?: Record<string, Words> } = {}
  try {
    const file = new URL(`../../app/i18n/catalogs/${encodeURIComponent(language)}.json`, import.meta.url)
    catalog = JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    // English it is.
  }
  const t = (text: string, section: string) => {
    const entry = catalog.sections?.[section]?.[`${text}-|-`] ?? catalog.custom?.[`${text}-|-`]
    return typeof entry === 'string' ? entry : text
  }
  return { t, locale: /^[a-z]{2}-[A-Z]{2}$/.test(locale) ? locale : 'en-GB' }
}

/** The texts that this person reads the app in. */
export const textsFor = (db: Database, userID: number): Texts =>
  textsOf(
    db.get<{ language: string }>(
      `SELECT coalesce(users.language, quorls.language) AS language
       FROM users JOIN quorls ON quorls.ID = homequorlID WHERE users.ID = ?`,
      userID,
    )!.language,
  )
