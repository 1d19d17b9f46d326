import { lang } from '@/i18n/lang.ts'
import { dateOf, weekdayOf, type Day } from '@api/days.ts'

/** "28 December", or "28 December 2026" */
export function dateWords(day: Day, withYear = false): string {
  const { year, month, dayOfMonth } = dateOf(day)
  const words = { '%day': dayOfMonth, '%month': lang.month(month - 1) ?? '', '%year': year }
  return withYear ? lang.t('%day %month %year', 'statistic', words) : lang.t('%day %month', 'statistic', words)
}

const weekday = (day: Day) => lang.day(weekdayOf(day) % 7) ?? ''

const daysAround: Record<number, () => string> = {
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

/** "Monday, 28 December": with the year only where it isn't the present one. */
export const dayWords = (day: Day, today: Day): string =>
  `${weekday(day)}, ${dateWords(day, dateOf(day).year !== dateOf(today).year)}`

/** "Today", "Monday, 28 December" */
export const longDay = (day: Day, today: Day): string => daysAround[day - today]?.() ?? dayWords(day, today)
