import { lang } from '@/i18n/lang.ts'
import { dateOf, weekdayOf, type Day } from '@api/time/days.ts'

/** English browsers don't agree on the comma, and others lack a language: the catalog has the names of both. */
const isPutTogether = () => lang.locale().startsWith('en') || Boolean(lang.timeSpans())

/** Making one takes longer than writing many times with it. */
const formats = new Map<string, Intl.DateTimeFormat>()

/** Order, endings and signs are those of the language, which the names of months alone don't tell. */
function written(day: Day, parts: Intl.DateTimeFormatOptions): string {
  const { year, month, dayOfMonth } = dateOf(day)
  const locale = isPutTogether() ? 'en-GB' : lang.locale()
  const key = [locale, ...Object.entries(parts)].join()
  let format = formats.get(key)
  if (!format) {
    format = new Intl.DateTimeFormat(locale, { ...parts, timeZone: 'UTC' })
    formats.set(key, format)
  }
  const date = Date.UTC(year, month - 1, dayOfMonth)
  if (!isPutTogether()) return format.format(date)
  const names: Partial<Record<Intl.DateTimeFormatPartTypes, string>> = {
    month: lang.month(month - 1),
    weekday: lang.dayShort(weekdayOf(day) % 7),
  }
  return format
    .formatToParts(date)
    .map(({ type, value }) => names[type] ?? value)
    .join('')
}

const dayAndMonth = { day: 'numeric', month: 'long' } as const
const andYear = { ...dayAndMonth, year: 'numeric' } as const

/** "December 2026" */
export const monthAndYear = (day: Day): string => written(day, { month: 'long', year: 'numeric' })

/** "28 December", or "28 December 2026" */
export const dateWords = (day: Day, withYear = false): string => written(day, withYear ? andYear : dayAndMonth)

const someSunday: Day = 3

/** "Mon", where there is no room for more: the catalogs' own short names are whole words in some languages. */
export const narrowWeekday = (weekday: number): string =>
  written(someSunday + weekday, { weekday: 'short' })
    .slice(0, 3)
    .replace('.', '')

/** "lundi", as it stands in a sentence. Sunday is 0. */
export const weekdayInSentence = (weekday: number): string =>
  isPutTogether() ? (lang.day(weekday) ?? '') : written(someSunday + weekday, { weekday: 'long' })

const weekday = (day: Day) => lang.day(weekdayOf(day) % 7) ?? ''

export const daysAround: Record<number, () => string> = {
  [-1]: () => lang.t('Yesterday', 'dashboard'),
  0: () => lang.t('Today', 'dashboard'),
  1: () => lang.t('Tomorrow', 'report'),
}

/** As short as one still knows which day it is: "Tomorrow", "Friday", "28 December". */
export function shortDay(day: Day, today: Day): string {
  const around = daysAround[day - today]
  if (around) return around()
  const away = Math.abs(day - today)
  // Within some months nobody takes it for another year's.
  return away < 7 ? weekday(day) : dateWords(day, away > 300)
}

/** "Monday, 28 December", or "Mon, 28 December" */
export function weekdayAndDate(day: Day, { withYear = false, isShort = false } = {}): string {
  if (isPutTogether()) {
    return `${isShort ? lang.dayShort(weekdayOf(day) % 7) : weekday(day)}, ${dateWords(day, withYear)}`
  }
  return written(day, { ...(withYear ? andYear : dayAndMonth), weekday: isShort ? 'short' : 'long' })
}

/** With the year only where it isn't the present one. */
export const dayWords = (day: Day, today: Day): string =>
  weekdayAndDate(day, { withYear: dateOf(day).year !== dateOf(today).year })

/** "Today", "Monday, 28 December" */
export const longDay = (day: Day, today: Day): string => daysAround[day - today]?.() ?? dayWords(day, today)
