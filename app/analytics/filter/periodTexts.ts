import { dateWords, dayWords } from '@/core/time/dayTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { periodText } from '@/ui/inputs/periodText.ts'
import { dateOf, type Day } from '@api/time/days.ts'
import type { Period } from '@api/time/periods.ts'
import type { AnalyticsFilter, Comparison } from './analyticsFilter.ts'
import { hotelNameInSentence } from './hotelGroups.ts'

/**
 * Formats a period: "Sunday, 20 December" or "21 November to 21 December", with the year unless it is the current one.
 * A period that ends today says so, because its last day isn't complete.
 */
export function formatPeriod({ first, last }: Period, today: Day): string {
  if (first === last) {
    const day = dayWords(first, today)
    return last === today ? lang.t('%day (so far)', 'statistic', { '%day': day }) : day
  }
  const isOther = [first, last].some(day => dateOf(day).year !== dateOf(today).year)
  const from = dateWords(first, isOther)
  if (last === today) return lang.t('%from until now', 'statistic', { '%from': from })
  return lang.t('%from to %to', 'statistic', { '%from': from, '%to': dateWords(last, isOther) })
}

export const periodLabel = (name: string) => (name === 'custom' ? lang.t('Custom', 'statistic') : periodText(name))

/** Label of an option in "Compare with". */
export function comparisonLabel(comparison: Comparison, { first, last }: Period): string {
  switch (comparison) {
    case '':
      return lang.t('Nothing', 'statistic')
    case 'weekBefore':
      if (last - first <= 7) return lang.t('The week before', 'statistic')
      return lang.t('The days before', 'statistic')
    case 'yearBefore':
      return lang.t('The year before', 'statistic')
    case 'custom':
      return lang.t('Other days', 'statistic')
    case 'hotels':
      return lang.t('Other hotels', 'statistic')
  }
}

/** The comparison as part of a sentence: "compared with the week before". */
export function comparisonText({ comparison, period, compared }: AnalyticsFilter, today: Day): string | undefined {
  if (!compared) return undefined
  if (comparison === 'yearBefore') return lang.t('compared with the year before', 'statistic')
  if (comparison === 'weekBefore') {
    if (period.last - period.first <= 7) return lang.t('compared with the week before', 'statistic')
    return lang.t('compared with the days before', 'statistic')
  }
  const other = comparison === 'hotels' ? hotelNameInSentence(compared.hotels) : formatPeriod(compared.period, today)
  return lang.t('compared with %other', 'statistic', { '%other': other })
}

/** Describes the period, and the comparison if there is one. */
export function describePeriod({ hotels, period, comparison, compared }: AnalyticsFilter, today: Day): string {
  const days = formatPeriod(period, today)
  if (!compared) return days
  const [current, other] =
    comparison === 'hotels'
      ? [lang.labelled(days, hotelNameInSentence(hotels)), hotelNameInSentence(compared.hotels)]
      : [days, formatPeriod(compared.period, today)]
  return lang.list([current, lang.t('compared with %other', 'statistic', { '%other': other })])
}
