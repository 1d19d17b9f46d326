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
function parseTranslation(id: string, entry: CatalogEntry, translation: string): Text {
  const keepsEnglish = translation === '='
  const englishForms = englishText(entry)
  if (englishForms.length === 1) {
    const english = englishForms[0]!
    return keepsEnglish ? english : withSpacesOf(english, translation)
  }

  // A language can have more plural forms than English. The last English form serves for all of them.
  const englishForm = (form: number) => englishForms[Math.min(form, englishForms.length - 1)]!
  const allForms = Array.from({ length: pluralFormCount(id) }, (_, form) => form)
  if (keepsEnglish) return allForms.map(englishForm)
  const forms = translation.split('|').map((text, form) => withSpacesOf(englishForm(form), text))
  const isAlwaysTheSame = forms.length === 1 && pluralRule(id)(1) === 1
  return isAlwaysTheSame ? allForms.map(() => forms[0]!) : forms
}

function setText({ custom, sections }: CatalogFile, { key, section }: CatalogEntry, text: Text | undefined) {
  const texts = section ? (sections[section] ??= {}) : custom
  if (text === undefined) delete texts[key]
  else texts[key] = text
}

/** Adds lines of number, tab and translation to a copy of the catalog. Returns errors for those that it left out. */
export function applyTranslations(catalog: CatalogFile, entries: CatalogEntry[], lines: string[]) {
  const changedCatalog = structuredClone(catalog)
  const untranslatedKeys = new Set(catalog.unchanged)
  const numberedEntries = entriesByNumber(entries)
  const faults: string[] = []
  const translations = new Map<CatalogEntry, string>()

  for (const line of lines) {
    if (!line.trim() || line.startsWith('#')) continue
    const [number = '', translation = '', ...otherCells] = line.split('\t')
    const entry = numberedEntries.get(number.trim())
    if (!translation.trim() || otherCells.length) faults.push(`should be number, tab, translation: ${line}`)
    else if (!entry) faults.push(`no text has this number any more: ${line}`)
    else translations.set(entry, translation.trim())
  }
  for (const [entry, translation] of translations) {
    const keepsEnglish = translation === '='
    if (keepsEnglish) untranslatedKeys.add(entry.key)
    else untranslatedKeys.delete(entry.key)
    // A catalog with a base only contains the texts that differ from it.
    const isInherited = keepsEnglish && catalog.base
    setText(changedCatalog, entry, isInherited ? undefined : parseTranslation(catalog.id, entry, translation))
  }
  changedCatalog.unchanged = [...untranslatedKeys]
  for (const { entry, fault } of findCatalogErrors(changedCatalog, [...translations.keys()])) {
    setText(changedCatalog, entry, catalogText(catalog, entry))
    faults.push(`${fault} [${englishText(entry).join(' | ')}]`)
    translations.delete(entry)
  }
  return { changedCatalog, count: translations.size, faults }
}
