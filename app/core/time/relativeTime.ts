import { language } from '../session/language.ts'

/** Making one takes longer than writing many times with it. */
const formats = new Map<string, Intl.RelativeTimeFormat>()

/** "in 3 days", "yesterday", "5 minutes ago", as the language says it: what is over has a count below zero. */
export function relativeTime(count: number, unit: 'day' | 'hour' | 'minute' | 'second'): string {
  const locale = language.getLocale() || 'en'
  let format = formats.get(locale)
  if (!format) formats.set(locale, (format = new Intl.RelativeTimeFormat(locale, { numeric: 'auto' })))
  return format.format(count, unit)
}

/** "8 hours", "1 day" */
export const timeSpan = (count: number, unit: 'day' | 'hour'): string =>
  count.toLocaleString(language.getLocale() || 'en', { style: 'unit', unit, unitDisplay: 'long' })
