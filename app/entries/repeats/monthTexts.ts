import { lang } from '@/i18n/lang.ts'
import { monthWeekdays } from '@api/time/monthWeekdays.ts'

/** "on day 28" */
export const dayInMonthText = (day: number): string =>
  // 31 also stands for the last day of shorter months.
  day === 31 ? lang.t('on the last day', 'tasks') : lang.t('on day %number', 'tasks', { '%number': day })

/**
 * "on the fourth Monday": which one is calculated from `day`, the day of the month. `weekday` is 0 for Sunday.
 * A fifth one means the last one in months that have only four.
 */
export const weekdayInMonthText = (day: number, weekday: number): string =>
  lang.t(monthWeekdays[Math.ceil(day / 7) - 1]![weekday]!, 'tasks')
