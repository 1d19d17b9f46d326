import type { CatalogFile, Section, Texts, TranslationCatalog } from './catalog.ts'
import { defaultLanguage } from './catalogIDs.ts'

/** A catalog with every text that there is for its readers. How it counts follows from its id. */
export type FilledCatalog = Omit<TranslationCatalog, 'pluralCat'>

// The same in every language.
const dateFormats = {
  AMPMS: ['AM', 'PM'],
  medium: 'dd.MM.yyyy HH:mm:ss',
  short: 'dd.MM.yy HH:mm',
  fullDate: 'EEEE, d. MMMM y',
  longDate: 'd. MMMM y',
  mediumDate: 'dd.MM.yyyy',
  shortDate: 'dd.MM.yy',
  mediumTime: 'HH:mm:ss',
  shortTime: 'HH:mm',
}
const numbers = {
  minInt: 1,
  minFrac: 0,
  macFrac: 0,
  posPre: '',
  posSuf: '',
  negPre: '-',
  negSuf: '',
  gSize: 3,
  lgSize: 3,
}
const currency = '\u00A0¤'
const numberFormats = {
  DECIMAL_SEP: ',',
  GROUP_SEP: '.',
  PATTERNS: [
    { ...numbers, maxFrac: 3 },
    { ...numbers, minFrac: 2, posSuf: currency, negSuf: currency, maxFrac: 2 },
  ],
  CURRENCY_SYM: '€',
}

const sectionsOf = ({ sections }: Pick<CatalogFile, 'sections'>) => Object.entries(sections) as [Section, Texts][]

/**
 * What English can lend to another language. Of counted texts it has only the forms of its own: where one is missing, the
 * look-up shows the words of the code. Where the language has a text for all sections, English says no more.
 */
function lent(english: CatalogFile, { custom }: CatalogFile): Pick<CatalogFile, 'custom' | 'sections'> {
  const plain = (texts: Texts, isWanted = (_key: string) => true) =>
    Object.fromEntries(Object.entries(texts).filter(([key, text]) => typeof text === 'string' && isWanted(key)))
  return {
    custom: plain(english.custom),
    sections: Object.fromEntries(
      sectionsOf(english).map(([name, texts]) => [name, plain(texts, key => !(key in custom))]),
    ),
  }
}

/**
 * Whether the file of a catalog holds more than the names of days and months: nobody may have translated it yet. To parse
 * them all takes ten times as long.
 */
export const hasTexts = (file: string) => /"(base|custom)": (?!\{\})/.test(file)

/** French sets these signs apart with a blank, at which no line may end. Files hold plain ones, which one can see. */
const joinFrench = (text: string) => text.replace(/ (?=[:;?!»])/g, '\u00A0').replaceAll('« ', '«\u00A0')

const inFrench = (texts: Texts): Texts =>
  Object.fromEntries(
    Object.entries(texts).map(([key, text]) => [key, Array.isArray(text) ? text.map(joinFrench) : joinFrench(text)]),
  )

/** Reads a catalog, and fills it up with its base and with English. */
export function filledCatalog(id: string, read: (id: string) => CatalogFile): FilledCatalog {
  const own = read(id)
  const typeset = id.startsWith('fr') ? inFrench : (texts: Texts) => texts
  const base = own.base ? filledCatalog(own.base, read) : undefined
  const below = base ?? (id === defaultLanguage ? { custom: {}, sections: {} } : lent(read(defaultLanguage), own))
  const sections = { ...below.sections }
  for (const [name, texts] of sectionsOf(own)) sections[name] = { ...sections[name], ...typeset(texts) }
  return {
    id,
    DATETIME_FORMATS: { ...dateFormats, ...(own.DATETIME_FORMATS ?? base!.DATETIME_FORMATS) },
    NUMBER_FORMATS: numberFormats,
    TIME_SPANS: own.TIME_SPANS,
    custom: { ...below.custom, ...typeset(own.custom) },
    sections,
  }
}
