import { defaultLanguage, languageTag } from '../../../api/texts/catalogIDs.ts'
import { parseDay, type Day } from '../../../api/time/days.ts'

/** The order of day, month and year in numeric dates. */
export type DateOrder = 'dmy' | 'mdy' | 'ymd'

/** TypeScript doesn't know `getTimeZones()` yet. */
const unitedStates = new Intl.Locale('en-US') as Intl.Locale & { getTimeZones(): string[] }
const inUnitedStates = (timezone: string) => unitedStates.getTimeZones().includes(timezone)

/** Default date order of a hotel. For English it depends on the country. */
export function dateOrderOf(language: string, timezone: string): DateOrder {
  const tag = languageTag(language || defaultLanguage)
  if (tag.startsWith('en')) return inUnitedStates(timezone) ? 'mdy' : 'dmy'
  const parts = new Intl.DateTimeFormat(tag).formatToParts(0)
  return parts.find(({ type }) => type === 'day' || type === 'year')!.type === 'year' ? 'ymd' : 'dmy'
}

/** Month names in English and German, by their first three letters. */
const months = ['jan', 'feb', 'mar mär mrz', 'apr', 'may mai', 'jun', 'jul', 'aug', 'sep', 'oct okt', 'nov', 'dec dez']
const monthNumber = (name: string) =>
  months.findIndex(names => names.split(' ').includes(name.slice(0, 3).toLowerCase())) + 1

/**
 * Parses a date as people type it: "2026-12-25", "25.12.2026", "25-Dec-26", "Fri, December 25, 2026", each optionally
 * with a time. `order` tells what "04/05/2027" means. A year such as "98" is in the 1900s if 2098 is after
 * `latestYear`.
 */
export function parseTypedDate(text: string, order: DateOrder, latestYear = 2099): Day | undefined {
  const numbers = text.replace(/^\s*(\d{4})(\d\d)(\d\d)\b/, '$1-$2-$3').match(/\d+/g) ?? []
  const monthInWords = (text.match(/\p{L}+/gu) ?? []).map(monthNumber).find(Boolean)
  const [first = '', second = '', third = ''] = monthInWords ? [numbers[0], String(monthInWords), numbers[1]] : numbers
  // "25-Dec-26" begins with the day in every country.
  const beginsWithYear =
    first.length === 4 || (order === 'ymd' && !monthInWords && third.length < 4 && !text.includes('.'))
  const [year, month, day] = beginsWithYear ? [first, second, third] : [third, second, first]
  // With dots, the day comes first in every country. A month above 12 must be the day.
  const isMonthFirst = order === 'mdy' && !text.includes('.') && !monthInWords && !beginsWithYear
  const isSwapped = isMonthFirst ? Number(day) <= 12 : Number(month) > 12
  const wholeYear = year.length === 2 ? `${Number(`20${year}`) > latestYear ? 19 : 20}${year}` : year
  return parseDay([wholeYear, ...(isSwapped ? [day, month] : [month, day])].join('-'))
}
