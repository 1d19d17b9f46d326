import type { CatalogFile, Section, Texts } from '../../api/texts/catalog.ts'
import { defaultLanguage } from '../../api/texts/catalogIDs.ts'
import { filledCatalog } from '../../api/texts/filledCatalog.ts'
import { readCatalog } from './catalogFiles.ts'
import { keyOf, allLookedUpTexts, type LookedUpText } from './lookedUpTexts.ts'

/** Developers add new texts in these languages. Translators add the others later. */
export const developerLanguages = [defaultLanguage, 'de_DE.utf8.stavora']

/** A text that every catalog needs. `section` is set if a section of the app has its own wording for it. */
export interface CatalogEntry {
  key: string
  section?: Section
  uses: LookedUpText[]
}

/** Returns one entry per key, in the order of the code, so that related texts are listed together. */
export function requiredEntries(): CatalogEntry[] {
  const entries = new Map<string, CatalogEntry>()
  for (const use of allLookedUpTexts()) {
    const key = keyOf(use)
    const entry = entries.get(key)
    if (entry) entry.uses.push(use)
    else entries.set(key, { key, uses: [use] })
  }
  const sections = developerLanguages.flatMap(id => Object.entries(readCatalog(id).sections) as [Section, Texts][])
  for (const [section, texts] of sections)
    for (const key of Object.keys(texts)) {
      const uses = entries.get(key)?.uses.filter(use => use.section === section)
      if (uses?.length) entries.set(`${section} ${key}`, { key, section, uses })
    }
  return [...entries.values()]
}

export const catalogText = (
  { custom, sections }: Pick<CatalogFile, 'custom' | 'sections'>,
  { key, section }: CatalogEntry,
) => (section ? sections[section] : custom)?.[key]

const english = filledCatalog(defaultLanguage, readCatalog)

/** Returns the English text. For most entries that is the key. */
export function englishText(entry: CatalogEntry): string[] {
  const [one = '', many = ''] = entry.key.split('-|-')
  return [catalogText(english, entry) ?? english.custom[entry.key] ?? (many ? [one, many] : one)].flat()
}
