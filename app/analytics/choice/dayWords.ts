/*
 * Puts periods, and what they are compared with, into words for options, hints and summaries. The
 * longer texts are built from `periodWords` and `hotelWords`. Days are numbers here, which can be
 * compared and subtracted directly, and `today` is handed in by the caller.
 */
import { dateWords, dayWords } from '@/core/time/dayTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { periodText } from '@/ui/inputs/periodText.ts'
import { dateOf, type Day } from '@api/time/days.ts'
import type { Period } from '@api/time/periods.ts'
import type { Choice, Comparison } from './choice.ts'
import { hotelWords } from './hotelGroups.ts'

/**
 * "Sunday, 20 December", "21 November to 21 December": with the year only where it isn't the present one. Whoever
 * compares a day that isn't over has to know it.
 */
export function periodWords({ first, last }: Period, today: Day): string {
  if (first === last) {
    const day = dayWords(first, today)
    return last === today ? lang.t('%day (so far)', 'statistic', { '%day': day }) : day
  }
  // One end in another year is enough for both to get the flag: from 20 December 2023 to 5 January
  // 2024, it is set for both dates if today is in 2024.
  const isOther = [first, last].some(day => dateOf(day).year !== dateOf(today).year)
  const from = dateWords(first, isOther)
  if (last === today) return lang.t('%from until now', 'statistic', { '%from': from })
  return lang.t('%from to %to', 'statistic', { '%from': from, '%to': dateWords(last, isOther) })
}

export const periodName = (name: string) => (name === 'custom' ? lang.t('Custom', 'statistic') : periodText(name))

/** What some days can be compared with. */
export function comparisonName(comparison: Comparison, { first, last }: Period): string {
  // There is no default, so with strict null checks a new kind of comparison fails to compile
  // until it has a name here.
  switch (comparison) {
    case '':
      return lang.t('Nothing', 'statistic')
    case 'weekBefore':
      // The difference is one less than the number of days: 4 to 10 March gives 6 and counts as a
      // week, 1 to 30 March gives 29 and doesn't. `comparisonWords` has the same limit, and the
      // two must change together.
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

/** The same within a sentence. */
export function comparisonWords({ comparison, period, compared }: Choice, today: Day): string | undefined {
  if (!compared) return undefined
  if (comparison === 'yearBefore') return lang.t('compared with the year before', 'statistic')
  if (comparison === 'weekBefore') {
    if (period.last - period.first <= 7) return lang.t('compared with the week before', 'statistic')
    return lang.t('compared with the days before', 'statistic')
  }
  // Only other hotels or days picked by hand are left here, and neither has a fixed phrase.
  const other = comparison === 'hotels' ? hotelWords(compared.hotels) : periodWords(compared.period, today)
  return lang.t('compared with %other', 'statistic', { '%other': other })
}

/** Which days come of it all. */
export function choiceWords({ hotels, period, comparison, compared }: Choice, today: Day): string {
  const days = periodWords(period, today)
  if (!compared) return days
  // Compared hotels share their days, so these are told once, beside the first hotel. Otherwise
  // both periods are told by date, even for `weekBefore` and `yearBefore`, and the hotel isn't
  // mentioned.
  const [one, other] =
    comparison === 'hotels'
      ? [lang.labelled(days, hotelWords(hotels)), hotelWords(compared.hotels)]
      : [days, periodWords(compared.period, today)]
  return lang.list([one, lang.t('compared with %other', 'statistic', { '%other': other })])
}
