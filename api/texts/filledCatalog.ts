import type { CatalogFile, Section, Texts, TranslationCatalog } from './catalog.ts'
import { defaultLanguage } from './catalogIDs.ts'

/**
 * A catalog with all texts for its users, including those from its base and English ones. The plural rule follows from
 * the ID.
 */
export type FilledCatalog = Omit<TranslationCatalog, 'pluralCat'>

// These formats are the same in every language.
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
 * Returns the English texts that replace missing ones in another language. Texts with a count are left out, because
 * English has other plural forms: `tn()` then returns the text in the code. So are texts of a section, if the language
 * has one for all sections.
 */
function englishFallbacks(english: CatalogFile, { custom }: CatalogFile): Pick<CatalogFile, 'custom' | 'sections'> {
  const sections: CatalogFile['sections'] = {}
  for (const [name, texts] of sectionsOf(english)) {
    const missingTexts = Object.entries(withoutCounts(texts)).filter(([key]) => !(key in custom))
    sections[name] = Object.fromEntries(missingTexts)
  }
  return { custom: withoutCounts(english.custom), sections }
}

const withoutCounts = (texts: Texts): Texts =>
  Object.fromEntries(Object.entries(texts).filter(([, text]) => typeof text === 'string'))

/**
 * Whether a catalog file has any translations besides the names of days and months. Parsing all files to find out would
 * take ten times as long.
 */
export const hasTexts = (file: string) => /"(base|custom)": (?!\{\})/.test(file)

/**
 * French has a space before these characters, at which lines must not break. The files contain normal spaces, since
 * these are visible in an editor.
 */
const addFrenchSpaces = (text: string) => text.replace(/ (?=[:;?!»])/g, '\u00A0').replaceAll('« ', '«\u00A0')

/** Returns the texts as they are displayed in the language of this catalog. */
function typeset(texts: Texts, catalogID: string): Texts {
  if (!catalogID.startsWith('fr')) return texts
  const typesetTexts: Texts = {}
  for (const [key, text] of Object.entries(texts)) {
    typesetTexts[key] = Array.isArray(text) ? text.map(addFrenchSpaces) : addFrenchSpaces(text)
  }
  return typesetTexts
}

/** Loads a catalog and adds missing texts from its base and from English. */
export function filledCatalog(id: string, read: (id: string) => CatalogFile): FilledCatalog {
  const file = read(id)
  const base = file.base ? filledCatalog(file.base, read) : undefined
  // A base has English texts already.
  const fallbacks = base ?? fallbacksWithoutBase(file, id, read)
  const sections = { ...fallbacks.sections }
  for (const [name, texts] of sectionsOf(file)) sections[name] = { ...sections[name], ...typeset(texts, id) }
  return {
    id,
    DATETIME_FORMATS: { ...dateFormats, ...(file.DATETIME_FORMATS ?? base!.DATETIME_FORMATS) },
    NUMBER_FORMATS: numberFormats,
    TIME_SPANS: file.TIME_SPANS,
    custom: { ...fallbacks.custom, ...typeset(file.custom, id) },
    sections,
  }
}

function fallbacksWithoutBase(file: CatalogFile, id: string, read: (id: string) => CatalogFile) {
  if (id === defaultLanguage) return { custom: {}, sections: {} }
  return englishFallbacks(read(defaultLanguage), file)
}
