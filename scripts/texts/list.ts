import type { CatalogFile } from '../../api/texts/catalog.ts'
import { formCount, pluralRule } from '../../api/texts/plural.ts'
import { readCatalog } from '../../app/i18n/catalogFiles.ts'
import { englishOf, textIn, type Entry } from '../../app/i18n/neededEntries.ts'
import { numbered } from './numbers.ts'
import { styleOf } from './styles.ts'

const german = readCatalog('de_DE.utf8.stavora')
const joined = (text: string | string[] = '') => [text].flat().join(' | ')

/** Where the text is read: its sections, the code's own word for it, and the first of the places. */
function usesOf({ key, uses }: Entry, english: string): string {
  const sections = new Set(uses.flatMap(({ section }) => section ?? []))
  const places = new Set(uses.flatMap(({ place }) => place?.replace(/^app\/|\.(vue|ts)\b/g, '') ?? []))
  const word = key.endsWith('-|-') && key !== `${english}-|-` ? [key.slice(0, -'-|-'.length)] : []
  return [[...sections].join(', '), ...word, ...[...places].slice(0, 2)].join('; ')
}

/** "1, 21, 31 | 2, 3, 4 | 0, 5, 6" */
function countsOf(id: string): string {
  const rule = pluralRule(id)
  const numbers = Array.from({ length: 32 }, (_, number) => number)
  return Array.from({ length: formCount(id) }, (_, form) => numbers.filter(number => rule(number) === form))
    .flatMap(found => (found.length ? `${found.slice(0, 5).join(', ')}${found.length > 5 ? ' ...' : ''}` : []))
    .join(' | ')
}

/** What a translator needs to know of each text, in one line. */
export function listed(catalog: CatalogFile, entries: Entry[], isAll: boolean): string[] {
  const line = ([number, entry]: [string, Entry]) => [
    number,
    joined(englishOf(entry)),
    joined(textIn(german, entry) ?? german.custom[entry.key]),
    usesOf(entry, joined(englishOf(entry))),
    ...(isAll ? [joined(textIn(catalog, entry))] : []),
  ]
  return [
    `# ${catalog.id}: ${entries.length} texts. ${styleOf(catalog.id)}`,
    `# Counted texts have a form for each of these: ${countsOf(catalog.id)}`,
    `# ${['number', 'English', 'German', 'sections and places', ...(isAll ? ['now'] : [])].join('\t')}`,
    ...[...numbered(entries)].map(one => line(one).join('\t')),
  ]
}
