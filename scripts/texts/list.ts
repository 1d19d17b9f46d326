import type { CatalogFile } from '../../api/texts/catalog.ts'
import { pluralFormCount, pluralRule } from '../../api/texts/plural.ts'
import { readCatalog } from '../../app/i18n/catalogFiles.ts'
import { englishText, catalogText, type CatalogEntry } from '../../app/i18n/requiredEntries.ts'
import { entriesByNumber } from './numbers.ts'
import { styleOf } from './styles.ts'

const german = readCatalog('de_DE.utf8.stavora')
const joinForms = (text: string | string[] = '') => [text].flat().join(' | ')

/** Describes where a text is used: its sections, its key if that isn't the English text, and the first two files. */
function describeUses({ key, uses }: CatalogEntry, english: string): string {
  const sections = uses.map(({ section }) => section).filter(section => section !== undefined)
  const files = uses.map(({ place }) => place).filter(place => place !== undefined)
  const shortFiles = new Set(files.map(file => file.replace(/^app\/|\.(vue|ts)\b/g, '')))
  const description = [[...new Set(sections)].join(', ')]
  const hasOwnKey = key.endsWith('-|-') && key !== `${english}-|-`
  if (hasOwnKey) description.push(key.slice(0, -'-|-'.length))
  description.push(...[...shortFiles].slice(0, 2))
  return description.join('; ')
}

/** Returns example numbers for each plural form: "1, 21, 31 | 2, 3, 4 | 0, 5, 6". */
function pluralExamples(id: string): string {
  const formOf = pluralRule(id)
  const numbers = Array.from({ length: 32 }, (_, number) => number)
  const examples: string[] = []
  for (let form = 0; form < pluralFormCount(id); form++) {
    const numbersOfForm = numbers.filter(number => formOf(number) === form)
    if (!numbersOfForm.length) continue
    const firstNumbers = numbersOfForm.slice(0, 5).join(', ')
    examples.push(numbersOfForm.length > 5 ? `${firstNumbers} ...` : firstNumbers)
  }
  return examples.join(' | ')
}

/** Returns what a translator needs to know, with a line for each text. `isAll` adds the current translations. */
export function linesForTranslator(catalog: CatalogFile, entries: CatalogEntry[], isAll: boolean): string[] {
  const titles = ['number', 'English', 'German', 'sections and places']
  if (isAll) titles.push('now')
  const lines = [
    `# ${catalog.id}: ${entries.length} texts. ${styleOf(catalog.id)}`,
    `# Counted texts have a form for each of these: ${pluralExamples(catalog.id)}`,
    `# ${titles.join('\t')}`,
  ]
  for (const [number, entry] of entriesByNumber(entries)) {
    const english = joinForms(englishText(entry))
    const germanText = joinForms(catalogText(german, entry) ?? german.custom[entry.key])
    const cells = [number, english, germanText, describeUses(entry, english)]
    if (isAll) cells.push(joinForms(catalogText(catalog, entry)))
    lines.push(cells.join('\t'))
  }
  return lines
}
