import { lookUpIn } from '@api/texts/catalog.ts'
import { languageTag } from '@api/texts/catalogIDs.ts'
import { liveCatalog } from './catalog.ts'

/**
 * Replacements for locales that Chrome claims to support, but lacks. Bosnian and Serbian use the Serbian of Bosnia, so
 * the Serbian catalog says "prije", too, not "pre". Georgian borrows only number formats; its words for time are in its
 * catalog.
 */
const localeReplacements: Record<string, string> = {
  'bs-BA': 'sr-Latn-BA',
  'sr-Latn-RS': 'sr-Latn-BA',
  'ka-GE': 'bg-BG',
}

/** Language tag for dates, numbers and sorting, such as "de-DE". */
function locale(): string {
  const tag = languageTag(liveCatalog.value.id)
  return localeReplacements[tag] ?? (tag || 'en')
}

/**
 * Number formats by language and decimals. They are cached, since creating one takes longer than formatting a hundred
 * numbers.
 */
const formats = new Map<string, Intl.NumberFormat>()
function formatOf(decimals: number): Intl.NumberFormat {
  const key = `${locale()} ${decimals}`
  const cachedFormat = formats.get(key)
  if (cachedFormat) return cachedFormat
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: Math.max(decimals, 2) }
  const format = new Intl.NumberFormat(locale(), digits)
  formats.set(key, format)
  return format
}

const collators = new Map<string, Intl.Collator>()
function collatorOf(language: string): Intl.Collator {
  const cachedCollator = collators.get(language)
  if (cachedCollator) return cachedCollator
  const collator = new Intl.Collator(language, { numeric: true })
  collators.set(language, collator)
  return collator
}

/** Looks up every visible text by its English source text in the active catalog. */
export const lang = {
  ...lookUpIn(() => liveCatalog.value),
  locale,
  /** Uses the decimal separator of the language, without grouping digits. */
  number(value: number | string): string {
    return String(value).replace('.', (0.5).toLocaleString(locale()).charAt(1))
  },
  /** The sign between groups of three digits, such as the comma in 12,345. */
  groupingSign: () => (12_345).toLocaleString(locale()).charAt(2),
  /** Formats a number for display, with its digits in groups of three. */
  amount: (value: number, decimals = 0): string => formatOf(decimals).format(value),
  /** Sorts by the alphabet of the language, and numbers by their value: "Room 9", "Room 10". */
  compare: (one: string, other: string): number => collatorOf(locale()).compare(one, other),
  /** Joins the non-empty parts: "Anna, Ben". */
  list: (parts: (string | number | false | null | undefined)[]): string =>
    parts.filter(Boolean).join(/^(ja|zh)/.test(locale()) ? '、' : ', '),
  monthList: () => liveCatalog.value.DATETIME_FORMATS.MONTH,
  monthListShort: () => liveCatalog.value.DATETIME_FORMATS.SHORTMONTH,
  month: (index: number) => liveCatalog.value.DATETIME_FORMATS.MONTH[index],
  /** Sunday is 0. */
  day: (index: number) => liveCatalog.value.DATETIME_FORMATS.DAY[index],
  dayShort: (index: number) => liveCatalog.value.DATETIME_FORMATS.SHORTDAY[index],
  /** Words for relative times, in languages for which browsers have none. */
  timeSpans: () => liveCatalog.value.TIME_SPANS,
}
