import { weekdayInSentence } from '@/core/time/dayTexts.ts'
import { lang } from '@/i18n/lang.ts'

/** One text for each unit, because languages inflect them differently. */
const countedTexts = {
  daily: (count: number) => lang.tn('Every %count day', 'Every %count days', count, 'tasks', { '%count': count }),
  weekly: (count: number) => lang.tn('Every %count week', 'Every %count weeks', count, 'tasks', { '%count': count }),
  monthly: (count: number) => lang.tn('Every %count month', 'Every %count months', count, 'tasks', { '%count': count }),
  annual: (count: number) => lang.tn('Every %count year', 'Every %count years', count, 'tasks', { '%count': count }),
  stayDays: (count: number) =>
    lang.tn('Every %count day of a stay', 'Every %count days of a stay', count, 'housekeeping', { '%count': count }),
}

/**
 * Texts for a count of one, without the number. `countedTexts` can't be used for them, since the singular form also
 * covers 21 in some languages.
 */
const singleTexts: Record<keyof typeof countedTexts, () => string> = {
  daily: () => lang.t('Every day', 'tasks'),
  weekly: () => lang.t('Every week', 'tasks'),
  monthly: () => lang.t('Every month', 'tasks'),
  annual: () => lang.t('Every year', 'tasks'),
  stayDays: () => lang.t('Every day of a stay', 'housekeeping'),
}

/** Returns a text such as "Every week" or "Every 3 weeks". */
export function everyText(unit: string, count: number): string {
  const isKnown = Object.hasOwn(countedTexts, unit)
  if (!isKnown) return ''
  const knownUnit = unit as keyof typeof countedTexts
  return count === 1 ? singleTexts[knownUnit]() : countedTexts[knownUnit](count)
}

/** Returns a text such as "Every week: Monday and Friday". Monday is 1, Sunday is 0 or 7, and always comes last. */
export function weeklyText(count: number, days: number[]): string {
  if (count === 1 && days.length === 7) return everyText('daily', 1)
  const sortedDays = days.map(day => day || 7).toSorted()
  const names = sortedDays.map(day => weekdayInSentence(day % 7))
  // A browser that doesn't support the language lacks its word for "and", so only commas separate the weekdays.
  const isSupported = !lang.timeSpans()
  const namesText = isSupported ? new Intl.ListFormat(lang.locale()).format(names) : lang.list(names)
  return lang.labelled(everyText('weekly', count), namesText)
}
