import { lang } from '@/i18n/lang.ts'
import { monthWeekdays } from '@api/time/monthWeekdays.ts'

/** Returns a text such as "on day 28". */
export const dayInMonthText = (day: number): string =>
  // 31 also stands for the last day of shorter months.
  day === 31 ? lang.t('on the last day', 'tasks') : lang.t('on day %number', 'tasks', { '%number': day })

/**
 * Returns a text such as "on the fourth Monday". `day` is the day of the month, from which the number is calculated;
 * `weekday` is 0 for Sunday. The fifth weekday stands for the last one, since some months have only four.
 */
export const weekdayInMonthText = (day: number, weekday: number): string =>
  lang.t(monthWeekdays[Math.ceil(day / 7) - 1]![weekday]!, 'tasks')
