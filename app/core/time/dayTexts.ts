import { lang } from '@/i18n/lang.ts'
import { dateOf, weekdayOf, type Day } from '@api/time/days.ts'

/**
 * Whether the names of days and months come from the translation catalog instead of the browser: English browsers
 * disagree on the comma, and some browsers don't support all languages.
 */
const usesCatalogNames = () => lang.locale().startsWith('en') || Boolean(lang.timeSpans())

/** Cached, since creating a format takes longer than using it many times. */
const formats = new Map<string, Intl.DateTimeFormat>()

/** Formats a day with the word order, endings and punctuation of the language. */
function formatDay(day: Day, parts: Intl.DateTimeFormatOptions): string {
  const { year, month, dayOfMonth } = dateOf(day)
  const date = Date.UTC(year, month - 1, dayOfMonth)
  if (!usesCatalogNames()) return formatFor(lang.locale(), parts).format(date)

  // Use the English word order, with the names of the catalog.
  const names: Partial<Record<Intl.DateTimeFormatPartTypes, string>> = {
    month: lang.month(month - 1),
    weekday: lang.dayShort(weekdayOf(day) % 7),
  }
  const formattedParts = formatFor('en-GB', parts).formatToParts(date)
  return formattedParts.map(({ type, value }) => names[type] ?? value).join('')
}

function formatFor(locale: string, parts: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = [locale, ...Object.entries(parts)].join()
  let format = formats.get(key)
  if (!format) {
    format = new Intl.DateTimeFormat(locale, { ...parts, timeZone: 'UTC' })
    formats.set(key, format)
  }
  return format
}

const dayAndMonth = { day: 'numeric', month: 'long' } as const
const dayMonthAndYear = { ...dayAndMonth, year: 'numeric' } as const

/** "December 2026" */
export const monthAndYear = (day: Day): string => formatDay(day, { month: 'long', year: 'numeric' })

/** "28 December", or "28 December 2026" */
export const dateWords = (day: Day, withYear = false): string =>
  formatDay(day, withYear ? dayMonthAndYear : dayAndMonth)

const someSunday: Day = 3

/** "Mon", for narrow columns. The short names in the catalogs are whole words in some languages. */
export const narrowWeekday = (weekday: number): string =>
  formatDay(someSunday + weekday, { weekday: 'short' })
    .slice(0, 3)
    .replace('.', '')

/** Returns the name of a weekday as it is written within a sentence, such as "lundi" in French. Sunday is 0. */
export const weekdayInSentence = (weekday: number): string =>
  usesCatalogNames() ? (lang.day(weekday) ?? '') : formatDay(someSunday + weekday, { weekday: 'long' })

const weekday = (day: Day) => lang.day(weekdayOf(day) % 7) ?? ''

export const daysAround: Record<number, () => string> = {
  [-1]: () => lang.t('Yesterday', 'dashboard'),
  0: () => lang.t('Today', 'dashboard'),
  1: () => lang.t('Tomorrow', 'report'),
}

/** The shortest text that still identifies the day: "Tomorrow", "Friday", "28 December". */
export function shortDay(day: Day, today: Day): string {
  const nearDay = daysAround[day - today]
  if (nearDay) return nearDay()
  const distance = Math.abs(day - today)
  if (distance < 7) return weekday(day)
  // Add the year only to dates that are more than 300 days away. Closer ones can't be mistaken for another year.
  return dateWords(day, distance > 300)
}

/** "Monday, 28 December", or "Mon, 28 December" */
export function weekdayAndDate(day: Day, { withYear = false, isShort = false } = {}): string {
  if (!usesCatalogNames()) {
    const date = withYear ? dayMonthAndYear : dayAndMonth
    return formatDay(day, { ...date, weekday: isShort ? 'short' : 'long' })
  }
  const name = isShort ? lang.dayShort(weekdayOf(day) % 7) : weekday(day)
  return `${name}, ${dateWords(day, withYear)}`
}

/** Includes the year if it isn't the current one. */
export const dayWords = (day: Day, today: Day): string =>
  weekdayAndDate(day, { withYear: dateOf(day).year !== dateOf(today).year })

/** "Today", "Monday, 28 December" */
export const longDay = (day: Day, today: Day): string => daysAround[day - today]?.() ?? dayWords(day, today)
