import { lang } from '@/i18n/lang.ts'
import { applyReplaces, type TimeSpanNames } from '@api/texts/catalog.ts'
import { daysAround } from './dayTexts.ts'

type Unit = keyof TimeSpanNames

/** Making one takes longer than writing many times with it. */
const ages = new Map<string, Intl.RelativeTimeFormat>()
const lengths = new Map<string, Intl.NumberFormat>()

/** "in 3 days", "yesterday", "5 minutes ago", as the language says it: what is over has a count below zero. */
export function relativeTime(count: number, unit: Unit): string {
  const names = lang.timeSpans()?.[unit]
  if (names) {
    const near = unit === 'day' && daysAround[count]
    return near ? near() : applyReplaces(names[count < 0 ? 'ago' : 'ahead'], { '%count': Math.abs(count) })
  }
  const locale = lang.locale()
  let format = ages.get(locale)
  if (!format) ages.set(locale, (format = new Intl.RelativeTimeFormat(locale, { numeric: 'auto' })))
  return format.format(count, unit)
}

/** "8 hours", "1 day", or "8h" */
export function timeSpan(count: number, unit: Unit, unitDisplay: 'long' | 'narrow' = 'long'): string {
  const names = lang.timeSpans()?.[unit]
  if (names) return applyReplaces(names[unitDisplay], { '%count': lang.amount(count) })
  const key = [lang.locale(), unit, unitDisplay].join()
  let format = lengths.get(key)
  if (!format) {
    format = new Intl.NumberFormat(lang.locale(), { style: 'unit', unit, unitDisplay })
    lengths.set(key, format)
  }
  return format.format(count)
}
