import type { CatalogFile, Texts } from '../../api/texts/catalog.ts'
import { pluralFormCount, pluralRule } from '../../api/texts/plural.ts'
import { englishText, catalogText, type CatalogEntry } from '../../app/i18n/requiredEntries.ts'
import { findCatalogErrors } from '../../app/i18n/catalogErrors.ts'
import { entriesByNumber } from './numbers.ts'

type Text = Texts[string]

/** Restores spaces at the beginning and end. Translators lose them, but some texts are joined with others. */
const withSpacesOf = (english: string, text: string) =>
  `${/^\s*/.exec(english)![0]}${text.trim()}${/\s*$/.exec(english)![0]}`

/** Parses a translation. "Ein Ding | %count Dinge" has a text for each plural form, and "=" keeps the English text. */
function parseTranslation(id: string, entry: CatalogEntry, written: string): Text {
  const source = englishText(entry)
  const english = (form: number) => source[Math.min(form, source.length - 1)]!
  if (source.length === 1) return written === '=' ? english(0) : withSpacesOf(english(0), written)
  const forms = written.split('|').map((form, at) => withSpacesOf(english(at), form))
  const isAlwaysTheSame = forms.length === 1 && pluralRule(id)(1) === 1
  return written === '=' || isAlwaysTheSame
    ? Array.from({ length: pluralFormCount(id) }, (_, form) => (written === '=' ? english(form) : forms[0]!))
    : forms
}

function setText({ custom, sections }: CatalogFile, { key, section }: CatalogEntry, text: Text | undefined) {
  const texts = section ? (sections[section] ??= {}) : custom
  if (text === undefined) delete texts[key]
  else texts[key] = text
}

/** Adds lines of number, tab and translation to a copy of the catalog. Returns errors for those that it left out. */
export function applyTranslations(catalog: CatalogFile, entries: CatalogEntry[], lines: string[]) {
  const changedCatalog = structuredClone(catalog)
  const unchanged = new Set(catalog.unchanged)
  const byNumber = entriesByNumber(entries)
  const faults: string[] = []
  const translations = new Map<CatalogEntry, string>()

  for (const line of lines.filter(line => line.trim() && !line.startsWith('#'))) {
    const [number = '', written = '', ...rest] = line.split('\t')
    const entry = byNumber.get(number.trim())
    if (!written.trim() || rest.length) faults.push(`should be number, tab, translation: ${line}`)
    else if (!entry) faults.push(`no text has this number any more: ${line}`)
    else translations.set(entry, written.trim())
  }
  for (const [entry, written] of translations) {
    const isUntranslated = written === '='
    if (isUntranslated) unchanged.add(entry.key)
    else unchanged.delete(entry.key)
    setText(
      changedCatalog,
      entry,
      isUntranslated && catalog.base ? undefined : parseTranslation(catalog.id, entry, written),
    )
  }
  changedCatalog.unchanged = [...unchanged]
  for (const { entry, fault } of findCatalogErrors(changedCatalog, [...translations.keys()])) {
    setText(changedCatalog, entry, catalogText(catalog, entry))
    faults.push(`${fault} [${englishText(entry).join(' | ')}]`)
    translations.delete(entry)
  }
  return { taken: changedCatalog, count: translations.size, faults }
}
