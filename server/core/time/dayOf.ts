import { defaultLanguage, tagOf } from '../../../api/texts/catalogIDs.ts'
import { readDay, type Day } from '../../../api/time/days.ts'

/** What comes first where people write a date in numbers. */
export type DateOrder = 'dmy' | 'mdy' | 'ymd'

/** TypeScript doesn't know yet that places have time zones. */
const placeWithZones = new Intl.Locale('en-US') as Intl.Locale & { getTimeZones(): string[] }
const inUnitedStates = (timezone: string) => placeWithZones.getTimeZones().includes(timezone)

/** How a hotel writes its dates, by its language. Of those that speak English, only some begin with the month. */
export function dateOrderOf(language: string, timezone: string): DateOrder {
  const tag = tagOf(language || defaultLanguage)
  if (tag.startsWith('en')) return inUnitedStates(timezone) ? 'mdy' : 'dmy'
  const parts = new Intl.DateTimeFormat(tag).formatToParts(0)
  return parts.find(({ type }) => type === 'day' || type === 'year')!.type === 'year' ? 'ymd' : 'dmy'
}

/** English and German, by their first three letters. */
const months = ['jan', 'feb', 'mar mär mrz', 'apr', 'may mai', 'jun', 'jul', 'aug', 'sep', 'oct okt', 'nov', 'dec dez']
const monthNamed = (name: string) =>
  months.findIndex(names => names.split(' ').includes(name.slice(0, 3).toLowerCase())) + 1

/**
 * The day that somebody has written: "2026-12-25", "25.12.2026", "25-Dec-26", "Fri, December 25, 2026", each also with a
 * time behind it. Which one "04/05/2027" is, the order tells. "98" is 1998 where 2098 comes after the latest year.
 */
export function dayOf(text: string, order: DateOrder, latestYear = 2099): Day | undefined {
  const numbers = text.replace(/^\s*(\d{4})(\d\d)(\d\d)\b/, '$1-$2-$3').match(/\d+/g) ?? []
  const named = (text.match(/\p{L}+/gu) ?? []).map(monthNamed).find(Boolean)
  const [first = '', second = '', third = ''] = named ? [numbers[0], String(named), numbers[1]] : numbers
  // "25-Dec-26" begins with the day everywhere.
  const beginsWithYear = first.length === 4 || (order === 'ymd' && !named && third.length < 4 && !text.includes('.'))
  const [year, month, day] = beginsWithYear ? [first, second, third] : [third, second, first]
  // With dots the day comes first everywhere, and there is no 25th month.
  const isMonthFirst = order === 'mdy' && !text.includes('.') && !named && !beginsWithYear
  const isSwapped = isMonthFirst ? Number(day) <= 12 : Number(month) > 12
  const wholeYear = year.length === 2 ? `${Number(`20${year}`) > latestYear ? 19 : 20}${year}` : year
  return readDay([wholeYear, ...(isSwapped ? [day, month] : [month, day])].join('-'))
}
