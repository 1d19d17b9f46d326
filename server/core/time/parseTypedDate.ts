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
  const dayOrYear = parts.find(({ type }) => type === 'day' || type === 'year')!
  return dayOrYear.type === 'year' ? 'ymd' : 'dmy'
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
  // Also accept "20261225".
  const numbers = text.replace(/^\s*(\d{4})(\d\d)(\d\d)\b/, '$1-$2-$3').match(/\d+/g) ?? []
  const words = text.match(/\p{L}+/gu) ?? []
  const namedMonth = words.map(monthNumber).find(Boolean)
  // Treat "25-Dec-26" like "25-12-26".
  const parts = namedMonth ? [numbers[0], String(namedMonth), numbers[1]] : numbers
  const [first = '', second = '', third = ''] = parts

  // With dots, or with the month as a word, the day comes before the month in every country.
  const usesOrderOfCountry = !namedMonth && !text.includes('.')
  const beginsWithYear = first.length === 4 || (usesOrderOfCountry && order === 'ymd' && third.length < 4)
  let [year, month, day] = [third, second, first]
  if (beginsWithYear) [year, month, day] = [first, second, third]
  else if (usesOrderOfCountry && order === 'mdy') [month, day, year] = [first, second, third]
  // A month above 12 must be the day.
  if (Number(month) > 12) [month, day] = [day, month]

  if (year.length === 2) year = Number(`20${year}`) > latestYear ? `19${year}` : `20${year}`
  return parseDay(`${year}-${month}-${day}`)
}
