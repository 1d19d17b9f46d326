import { lang } from '@/i18n/lang.ts'
import { applyReplaces, type TimeSpanNames } from '@api/texts/catalog.ts'
import { daysAround } from './dayTexts.ts'

type Unit = keyof TimeSpanNames

/** Cached, since creating a format takes longer than using it many times. */
const relativeFormats = new Map<string, Intl.RelativeTimeFormat>()
const durationFormats = new Map<string, Intl.NumberFormat>()

/**
 * Returns a text such as "in 3 days", "yesterday" or "5 minutes ago", in the language of the app. A negative count is
 * in the past.
 */
export function relativeTime(count: number, unit: Unit): string {
  // Languages that browsers don't support have these names in their catalog.
  const names = lang.timeSpans()?.[unit]
  if (names) {
    const nearDay = unit === 'day' ? daysAround[count] : undefined
    if (nearDay) return nearDay()
    return applyReplaces(count < 0 ? names.ago : names.ahead, { '%count': Math.abs(count) })
  }
  const locale = lang.locale()
  let format = relativeFormats.get(locale)
  if (!format) {
    format = new Intl.RelativeTimeFormat(locale, { numeric: 'auto' })
    relativeFormats.set(locale, format)
  }
  return format.format(count, unit)
}

/** Returns a duration such as "8 hours", "1 day", or "8h". */
export function timeSpan(count: number, unit: Unit, unitDisplay: 'long' | 'narrow' = 'long'): string {
  const names = lang.timeSpans()?.[unit]
  if (names) return applyReplaces(names[unitDisplay], { '%count': lang.amount(count) })
  const key = [lang.locale(), unit, unitDisplay].join()
  let format = durationFormats.get(key)
  if (!format) {
    format = new Intl.NumberFormat(lang.locale(), { style: 'unit', unit, unitDisplay })
    durationFormats.set(key, format)
  }
  return format.format(count)
}
