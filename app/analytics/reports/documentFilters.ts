import { lcfirst } from '@/core/text.ts'
import { today } from '@/core/timeZones/today.ts'
import { lang } from '@/i18n/lang.ts'
import type { FieldOption } from '@/ui/forms/formFields.ts'
import { selectFilterField, type FilterField, type FilterParams } from '@/ui/list/filterFields.ts'
import { timeBucketOf } from '@api/analytics/timeBuckets.ts'
import { analyticsPeriod } from '@api/time/periods.ts'
import { periods } from '../filter/analyticsFilterFields.ts'
import { periodLabel } from '../filter/periodTexts.ts'
import { dateRangeField, radioField } from '../filter/inputs.ts'

const defaultRange = 'lastDays_30'

/**
 * Returns the dates to request. The URL parameters are the same as for metrics, so changing the tab keeps the period.
 */
export function requestedDates({ dateRange = defaultRange, start, end }: FilterParams) {
  if (dateRange === 'custom') return { reportDateFrom: start, reportDateTo: end }
  if (dateRange === 'overall') return {}
  const { first, last } = analyticsPeriod(dateRange, today(), 0) ?? analyticsPeriod(defaultRange, today(), 0)!
  return { reportDateFrom: timeBucketOf('day', first), reportDateTo: timeBucketOf('day', last) }
}

/** Filters for generated documents. `typesOf` returns the report types that have any. */
export const documentFilters = (typesOf: (texts: FilterParams) => FieldOption<string>[]): FilterField[] => [
  { params: { reportTool: '' }, isSeparate: true },
  {
    params: { dateRange: defaultRange },
    input({ dateRange = defaultRange }) {
      const options = periods.map(value => ({ value, label: periodLabel(value) }))
      const field = { name: 'dateRange', label: lang.t('Period', 'statistic'), options }
      return radioField(field, dateRange, next => ({ dateRange: next }))
    },
    summary: ({ dateRange = defaultRange, start, end }) =>
      dateRange === 'custom' ? [start, end].join(' – ') : lcfirst(periodLabel(dateRange)),
  },
  { ...dateRangeField(['start', 'end'], ({ dateRange }) => dateRange === 'custom'), params: { start: '', end: '' } },
  selectFilterField({
    name: 'reportType',
    label: lang.t('Type', 'report'),
    options: texts => [{ value: '', label: lang.t('All', 'tasks') }, ...typesOf(texts)],
  }),
]
