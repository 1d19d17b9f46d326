import type { CatalogFile } from '../../api/texts/catalog.ts'
import { pluralFormCount, pluralRule } from '../../api/texts/plural.ts'
import { readCatalog } from '../../app/i18n/catalogFiles.ts'
import { englishText, catalogText, type CatalogEntry } from '../../app/i18n/requiredEntries.ts'
import { entriesByNumber } from './numbers.ts'
import { styleOf } from './styles.ts'

const german = readCatalog('de_DE.utf8.stavora')
const joined = (text: string | string[] = '') => [text].flat().join(' | ')

/** Describes where a text is used: its sections, its key if that isn't the English text, and the first two files. */
function describeUses({ key, uses }: CatalogEntry, english: string): string {
  const sections = new Set(uses.flatMap(({ section }) => section ?? []))
  const places = new Set(uses.flatMap(({ place }) => place?.replace(/^app\/|\.(vue|ts)\b/g, '') ?? []))
  const word = key.endsWith('-|-') && key !== `${english}-|-` ? [key.slice(0, -'-|-'.length)] : []
  return [[...sections].join(', '), ...word, ...[...places].slice(0, 2)].join('; ')
}

/** Returns example numbers for each plural form: "1, 21, 31 | 2, 3, 4 | 0, 5, 6". */
function pluralExamples(id: string): string {
  const rule = pluralRule(id)
  const numbers = Array.from({ length: 32 }, (_, number) => number)
  return Array.from({ length: pluralFormCount(id) }, (_, form) => numbers.filter(number => rule(number) === form))
    .flatMap(found => (found.length ? `${found.slice(0, 5).join(', ')}${found.length > 5 ? ' ...' : ''}` : []))
    .join(' | ')
}

/** Returns what a translator needs to know, with a line for each text. */
export function linesForTranslator(catalog: CatalogFile, entries: CatalogEntry[], isAll: boolean): string[] {
  const line = ([number, entry]: [string, CatalogEntry]) => [
    number,
    joined(englishText(entry)),
    joined(catalogText(german, entry) ?? german.custom[entry.key]),
    describeUses(entry, joined(englishText(entry))),
    ...(isAll ? [joined(catalogText(catalog, entry))] : []),
  ]
  return [
    `# ${catalog.id}: ${entries.length} texts. ${styleOf(catalog.id)}`,
    `# Counted texts have a form for each of these: ${pluralExamples(catalog.id)}`,
    `# ${['number', 'English', 'German', 'sections and places', ...(isAll ? ['now'] : [])].join('\t')}`,
    ...[...entriesByNumber(entries)].map(one => line(one).join('\t')),
  ]
}
