import type { CatalogFile, Section, Texts } from '../../api/texts/catalog.ts'
import { defaultLanguage } from '../../api/texts/catalogIDs.ts'
import { filledCatalog } from '../../api/texts/filledCatalog.ts'
import { readCatalog } from './catalogFiles.ts'
import { keyOf, lookedUp, type LookedUp } from './lookedUp.ts'

/** Developers write these two with each text; translators follow with the others. */
export const ownLanguages = [defaultLanguage, 'de_DE.utf8.stavora']

/** A text that a catalog has to have: for all sections, or for one that words it in its own way. */
export interface Entry {
  key: string
  section?: Section
  uses: LookedUp[]
}

/** All that is looked up, once for each key, in the order of the code: what is read together stands together. */
export function neededEntries(): Entry[] {
  const entries = new Map<string, Entry>()
  for (const use of lookedUp()) {
    const key = keyOf(use)
    const entry = entries.get(key)
    if (entry) entry.uses.push(use)
    else entries.set(key, { key, uses: [use] })
  }
  const sections = ownLanguages.flatMap(id => Object.entries(readCatalog(id).sections) as [Section, Texts][])
  for (const [section, texts] of sections)
    for (const key of Object.keys(texts)) {
      const uses = entries.get(key)?.uses.filter(use => use.section === section)
      if (uses?.length) entries.set(`${section} ${key}`, { key, section, uses })
    }
  return [...entries.values()]
}

export const textIn = ({ custom, sections }: Pick<CatalogFile, 'custom' | 'sections'>, { key, section }: Entry) =>
  (section ? sections[section] : custom)?.[key]

const english = filledCatalog(defaultLanguage, readCatalog)

/** What an English reader sees: for most texts the key itself. */
export function englishOf(entry: Entry): string[] {
  const [one = '', many = ''] = entry.key.split('-|-')
  return [textIn(english, entry) ?? english.custom[entry.key] ?? (many ? [one, many] : one)].flat()
}
