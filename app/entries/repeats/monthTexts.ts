import { lang } from '@/i18n/lang.ts'

const ordinal = new Intl.PluralRules('en', { type: 'ordinal' })

/** "on the 28th". English needs four endings for that; other languages may write the same one four times. */
export function dayInMonthText(day: number): string {
  // Shorter months have their last day then.
  if (day === 31) return lang.t('on the last day', 'tasks')
  switch (ordinal.select(day)) {
    case 'one':
      return lang.t('on the @{}@st', 'tasks', day)
    case 'two':
      return lang.t('on the @{}@nd', 'tasks', day)
    case 'few':
      return lang.t('on the @{}@rd', 'tasks', day)
    default:
      return lang.t('on the @{}@th', 'tasks', day)
  }
}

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
