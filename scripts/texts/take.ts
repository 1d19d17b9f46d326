import type { CatalogFile, Texts } from '../../api/texts/catalog.ts'
import { formCount, pluralRule } from '../../api/texts/plural.ts'
import { englishOf, textIn, type Entry } from '../../app/i18n/neededEntries.ts'
import { gapsIn } from '../../app/i18n/gaps.ts'
import { numbered } from './numbers.ts'

type Text = Texts[string]

/** Blanks at the ends get lost on the way, and some texts are put together with others. */
const withBlanksOf = (english: string, text: string) =>
  `${/^\s*/.exec(english)![0]}${text.trim()}${/\s*$/.exec(english)![0]}`

/** "Ein Ding | %count Dinge" has a form for each kind of number; "=" leaves the English as it is. */
function textOf(id: string, entry: Entry, written: string): Text {
  const source = englishOf(entry)
  const english = (form: number) => source[Math.min(form, source.length - 1)]!
  if (source.length === 1) return written === '=' ? english(0) : withBlanksOf(english(0), written)
  const forms = written.split('|').map((form, at) => withBlanksOf(english(at), form))
  const isAlwaysTheSame = forms.length === 1 && pluralRule(id)(1) === 1
  return written === '=' || isAlwaysTheSame
    ? Array.from({ length: formCount(id) }, (_, form) => (written === '=' ? english(form) : forms[0]!))
    : forms
}

function put({ custom, sections }: CatalogFile, { key, section }: Entry, text: Text | undefined) {
  const texts = section ? (sections[section] ??= {}) : custom
  if (text === undefined) delete texts[key]
  else texts[key] = text
}

/**
 * Puts lines of number, tab and translation into a copy of the catalog. What is wrong is left out, and told.
 */
export function take(catalog: CatalogFile, entries: Entry[], lines: string[]) {
  const taken = structuredClone(catalog)
  const unchanged = new Set(catalog.unchanged)
  const byNumber = numbered(entries)
  const faults: string[] = []
  const touched = new Map<Entry, string>()

  for (const line of lines.filter(one => one.trim() && !one.startsWith('#'))) {
    const [number = '', written = '', ...rest] = line.split('\t')
    const entry = byNumber.get(number.trim())
    if (!written.trim() || rest.length) faults.push(`should be number, tab, translation: ${line}`)
    else if (!entry) faults.push(`no text has this number any more: ${line}`)
    else touched.set(entry, written.trim())
  }
  for (const [entry, written] of touched) {
    const isLeft = written === '='
    if (isLeft) unchanged.add(entry.key)
    else unchanged.delete(entry.key)
    put(taken, entry, isLeft && catalog.base ? undefined : textOf(catalog.id, entry, written))
  }
  taken.unchanged = [...unchanged]
  for (const { entry, fault } of gapsIn(taken, [...touched.keys()])) {
    put(taken, entry, textIn(catalog, entry))
    faults.push(`${fault} [${englishOf(entry).join(' | ')}]`)
    touched.delete(entry)
  }
  return { taken, count: touched.size, faults }
}
