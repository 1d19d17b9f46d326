import type { CatalogFile } from '../../api/texts/catalog.ts'
import { isStandardCatalog, languageTag } from '../../api/texts/catalogIDs.ts'
import { hasTexts } from '../../api/texts/filledCatalog.ts'
import { ucfirst } from '../../api/texts/words.ts'
import { readdirSync, readFileSync } from 'node:fs'

/** The server uses the text catalogs of the app. */
const catalogFolder = new URL('../../app/i18n/catalogs/', import.meta.url)

export const catalogIDs = readdirSync(catalogFolder).map(file => file.slice(0, -'.json'.length))

const readFile = (id: string) => readFileSync(new URL(`${id}.json`, catalogFolder), 'utf8')
export const readCatalog = (id: string) => JSON.parse(readFile(id)) as CatalogFile

let filledCatalogs: string[] | undefined
/** IDs of the catalogs that have translations. */
export const translatedLanguages = () => (filledCatalogs ??= catalogIDs.filter(id => hasTexts(readFile(id))))

/** Names of the medical variants, by language. */
const medicalNames: Record<string, string> = { de: 'Klinik' }

/**
 * Returns the display name of a catalog, such as "Français" or "Deutsch (du)", in the language `reader`. The default is
 * the catalog's own language. Capitalized, for lists.
 */
export function languageName(id: string, reader = languageTag(id)): string {
  const { language, script } = new Intl.Locale(languageTag(id))
  // Chinese has a catalog for each of its two scripts.
  const tag = language === 'zh' ? `${language}-${script}` : language
  const name = new Intl.DisplayNames([reader], { type: 'language' }).of(tag) ?? language
  const variants: string[] = []
  if (id.includes('.salvora')) variants.push(medicalNames[language] ?? 'medical')
  if (id.endsWith('_du')) variants.push('du')
  const suffix = variants.length ? ` (${variants.join(', ')})` : ''
  return ucfirst(name, language) + suffix
}

/** All text catalogs with the names of their languages. A constant, since building the names is slow. */
export const languages = catalogIDs
  .map(ID => ({ ID, name: languageName(ID) }))
  .sort((a, b) => a.name.localeCompare(b.name))

/** The main catalog of each language, without variants. */
export const mainLanguages = languages.filter(({ ID }) => isStandardCatalog(ID))
