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

  // If a section has its own wording in English or German, every language needs one.
  const sections = developerLanguages.flatMap(id => Object.entries(readCatalog(id).sections) as [Section, Texts][])
  for (const [section, texts] of sections) {
    for (const key of Object.keys(texts)) {
      const usesInSection = entries.get(key)?.uses.filter(use => use.section === section)
      if (usesInSection?.length) entries.set(`${section} ${key}`, { key, section, uses: usesInSection })
    }
  }
  return [...entries.values()]
}

/** Returns the translation of an entry. Undefined if the catalog lacks it. */
export function catalogText(
  { custom, sections }: Pick<CatalogFile, 'custom' | 'sections'>,
  { key, section }: CatalogEntry,
) {
  const texts = section ? sections[section] : custom
  return texts?.[key]
}

const english = filledCatalog(defaultLanguage, readCatalog)

/** Returns the English text. For most entries that is the key. */
export function englishText(entry: CatalogEntry): string[] {
  const [singular = '', plural = ''] = entry.key.split('-|-')
  const textInKey = plural ? [singular, plural] : singular
  return [catalogText(english, entry) ?? english.custom[entry.key] ?? textInKey].flat()
}
