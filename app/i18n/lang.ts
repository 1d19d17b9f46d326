import { lookUpIn } from '@api/texts/catalog.ts'
import { tagOf } from '@api/texts/catalogIDs.ts'
import { liveCatalog } from './catalog.ts'

/**
 * Chrome lacks these, though it says otherwise. Bosnian reads the same with the neighbours' dates and numbers; to Georgian
 * only numbers are lent, and its words for time stand in the catalog. That of Serbian says "prije", as they do, not "pre".
 */
const lent: Record<string, string> = { 'bs-BA': 'sr-Latn-BA', 'sr-Latn-RS': 'sr-Latn-BA', 'ka-GE': 'bg-BG' }

/** For dates, numbers and order: "de-DE". */
function locale(): string {
  const tag = tagOf(liveCatalog.value.id)
  return lent[tag] ?? (tag || 'en')
}

/** Making one takes longer than writing a hundred numbers with it. */
const formats = new Map<string, Intl.NumberFormat>()
function formatOf(decimals: number): Intl.NumberFormat {
  const key = `${locale()} ${decimals}`
  let format = formats.get(key)
  if (!format) {
    const digits = { minimumFractionDigits: decimals, maximumFractionDigits: Math.max(decimals, 2) }
    formats.set(key, (format = new Intl.NumberFormat(locale(), digits)))
  }
  return format
}

const orders = new Map<string, Intl.Collator>()
function orderOf(language: string): Intl.Collator {
  let order = orders.get(language)
  if (!order) orders.set(language, (order = new Intl.Collator(language, { numeric: true })))
  return order
}

/** Every visible text: looked up by its English source text in the catalog in force. */
export const lang = {
  ...lookUpIn(() => liveCatalog.value),
  locale,
  /** A number with the decimal mark of the language. */
  number(value: number | string): string {
    return String(value).replace('.', (0.5).toLocaleString(locale()).charAt(1))
  },
  /** Stands between groups of three digits. */
  groupingSign: () => (12_345).toLocaleString(locale()).charAt(2),
  /** The same for reading only: large ones in groups of three digits. */
  amount: (value: number, decimals = 0): string => formatOf(decimals).format(value),
  /** For sorting by the alphabet of the language, and numbers by their value: "Room 9", "Room 10". */
  compare: (one: string, other: string): number => orderOf(locale()).compare(one, other),
  /** "Anna, Ben": what people read, of what there is. */
  list: (parts: (string | number | false | null | undefined)[]): string =>
    parts.filter(Boolean).join(/^(ja|zh)/.test(locale()) ? '、' : ', '),
  monthList: () => liveCatalog.value.DATETIME_FORMATS.MONTH,
  monthListShort: () => liveCatalog.value.DATETIME_FORMATS.SHORTMONTH,
  month: (index: number) => liveCatalog.value.DATETIME_FORMATS.MONTH[index],
  /** Sunday is 0. */
  day: (index: number) => liveCatalog.value.DATETIME_FORMATS.DAY[index],
  dayShort: (index: number) => liveCatalog.value.DATETIME_FORMATS.SHORTDAY[index],
  /** Only where browsers have none. */
  timeSpans: () => liveCatalog.value.TIME_SPANS,
}
