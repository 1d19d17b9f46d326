import type { CatalogFile } from '../../api/texts/catalog.ts'
import { isMain, tagOf } from '../../api/texts/catalogIDs.ts'
import { hasTexts } from '../../api/texts/filledCatalog.ts'
import { ucfirst } from '../../api/texts/words.ts'
import { readdirSync, readFileSync } from 'node:fs'

/** The app's own catalogs serve here too. */
const catalogFolder = new URL('../../app/i18n/catalogs/', import.meta.url)

export const catalogIDs = readdirSync(catalogFolder).map(file => file.slice(0, -'.json'.length))

const readFile = (id: string) => readFileSync(new URL(`${id}.json`, catalogFolder), 'utf8')
export const readCatalog = (id: string) => JSON.parse(readFile(id)) as CatalogFile

let spoken: string[] | undefined
/** Those in which there is something to read. */
export const spokenLanguages = () => (spoken ??= catalogIDs.filter(id => hasTexts(readFile(id))))

const medical: Record<string, string> = { de: 'Klinik' }

/** As its readers call it, or those of another one, and as it stands at the beginning of a line: "Français", "Deutsch (du)". */
export function nameOf(id: string, reader = tagOf(id)): string {
  const { language, script } = new Intl.Locale(tagOf(id))
  const shown = language === 'zh' ? `${language}-${script}` : language
  const name = new Intl.DisplayNames([reader], { type: 'language' }).of(shown) ?? language
  const kinds = [id.includes('.salvora') ? (medical[language] ?? 'medical') : [], id.endsWith('_du') ? 'du' : []].flat()
  const more = kinds.length ? ` (${kinds.join(', ')})` : ''
  return ucfirst(name, language) + more
}

/** All wordings, by name. To name one takes a while. */
export const languages = catalogIDs.map(ID => ({ ID, name: nameOf(ID) })).sort((a, b) => a.name.localeCompare(b.name))

/** One for each language. */
export const mainLanguages = languages.filter(({ ID }) => isMain(ID))
