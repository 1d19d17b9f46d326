/*
 * Connects the parsed filter with inputs that read and write URL parameters. An input function
 * receives the raw texts, can get the parsed selection through a wrapper, and returns the current
 * value with a `write` function that turns the user's choice back into parameters. It returns
 * undefined when the field doesn't apply.
 */
import { lazyComponent } from '@/core/pages/lazy.ts'
import { fixedDateText, getTimeStamp } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { FilterField, FilterParams } from '@/ui/list/filterFields.ts'
import type { Period } from '@api/time/periods.ts'
import { timeBucketOf } from '@api/analytics/timeBuckets.ts'
import { parseFilter, type AnalyticsFilter, type FilterOptions } from './analyticsFilter.ts'
import type { HotelGroup } from './hotelGroups.ts'

const TimespanInput = lazyComponent(() => import('@/ui/list/TimespanInput.vue'))

/** Lets a filter field read the complete filter, including defaults, since it may depend on all other fields. */
export const withFilter =
  <Result>(
    filterOptions: FilterOptions,
    getValue: (selection: AnalyticsFilter, texts: FilterParams) => Result | undefined,
  ) =>
  (texts: FilterParams): Result | undefined => {
    // Parses again on each call. If the user can't access the hotels, the result is undefined, so
    // `getValue` can rely on a complete filter.
    const selection = parseFilter(texts, filterOptions)
    return selection && getValue(selection, texts)
  }

export const radioField = <Value extends string>(
  field: { name: string; label: string; options: { value: Value; label: string }[]; hint?: string },
  value: Value,
  write: (value: Value) => FilterParams,
) => ({ field: { ...field, type: 'radio' as const }, value, write })

export const hotelGroupField = (
  field: { name: string; label: string },
  groups: HotelGroup[],
  chosen: HotelGroup,
  write: (group: HotelGroup) => FilterParams,
) => ({
  field: { ...field, type: 'choice' as const, options: groups.map(({ key, label }) => ({ value: key, label })) },
  value: chosen.key,
  // The input works with keys. Its options come from the same `groups`, so a chosen key is found
  // there.
  write: (key: string) => write(groups.find(group => group.key === key)!),
})

type DateParams = [start: string, end: string]
/**
 * Both ends are inclusive: a single day, with `first` equal to `last`, gives the same text twice.
 */
export const customDates = ({ first, last }: Period, [start, end]: DateParams): FilterParams => ({
  [start]: timeBucketOf('day', first),
  [end]: timeBucketOf('day', last),
})

/** A field for custom dates, with a URL parameter for each end. */
export const dateRangeField = (
  bounds: DateParams,
  isShown: (texts: FilterParams) => boolean | undefined,
): FilterField => ({
  params: {},
  input(texts) {
    if (!isShown(texts)) return undefined
    const [start, end] = bounds
    return {
      field: { name: start, type: 'own', label: lang.t('Days', 'statistic'), component: TimespanInput },
      value: bounds.map(name => getTimeStamp(texts[name]) || null),
      // Writes both ends together. A missing one becomes an empty text, as parseCustomPeriod needs
      // only one end.
      write: (days: (number | null)[]) => {
        const [from = '', to = ''] = days.map(fixedDateText)
        return { [start]: from, [end]: to }
      },
    }
  },
})
