import { lang } from '@/i18n/lang.ts'

/** "on day 28" */
export const dayInMonthText = (day: number): string =>
  // Shorter months have their last day then.
  day === 31 ? lang.t('on the last day', 'tasks') : lang.t('on day %number', 'tasks', { '%number': day })

/** "on the fourth Monday": of the month that has this day. `weekday` counts from Sunday, 0. */
export function weekdayInMonthText(day: number, weekday: number): string {
  const name = { '%day': lang.day(weekday) ?? '' }
  const texts = [
    () => lang.t('on the first %day', 'tasks', name),
    () => lang.t('on the second %day', 'tasks', name),
    () => lang.t('on the third %day', 'tasks', name),
    () => lang.t('on the fourth %day', 'tasks', name),
    // Months without a fifth one have their last one then.
    () => lang.t('on the last %day', 'tasks', name),
  ]
  return texts[Math.ceil(day / 7) - 1]!()
}
