import { lang } from '@/i18n/lang.ts'
import { monthWeekdays } from '@api/time/monthWeekdays.ts'

/** "on day 28" */
export const dayInMonthText = (day: number): string =>
  // Shorter months have their last day then.
  day === 31 ? lang.t('on the last day', 'tasks') : lang.t('on day %number', 'tasks', { '%number': day })

/**
 * "on the fourth Monday": of the month that has this day. `weekday` counts from Sunday, 0.
 * Months without a fifth one have their last one then.
 */
export const weekdayInMonthText = (day: number, weekday: number): string =>
  lang.t(monthWeekdays[Math.ceil(day / 7) - 1]![weekday]!, 'tasks')
