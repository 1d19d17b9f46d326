import { lcfirst } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { selectFilterField, flagFilterField, type FilterField, type FilterParams } from '@/ui/list/filterFields.ts'
import { periodParams, defaultHotel, hotelParams, type AnalyticsFilter, type FilterOptions } from './analyticsFilter.ts'
import { comparisonFields } from './comparisonFields.ts'
import { periodLabel, formatPeriod } from './periodTexts.ts'
import { hasPeriod } from './metricsTools.ts'
import { hotelNameInSentence, isCluster, viewParamOf } from './hotelGroups.ts'
import { customDates, dateRangeField, hotelGroupField, radioField, withFilter } from './inputs.ts'

export const periods = [
  'yesterday',
  'lastWeek',
  'lastMonth',
  'last7Days',
  'lastDays_30',
  'lastDays_60',
  'lastDays_90',
  'lastDays_180',
  'overall',
  'custom',
]

/** The filter by hotel or cluster. */
const hotelField = (filterOptions: FilterOptions): FilterField => ({
  params: hotelParams,
  input: withFilter(filterOptions, ({ tool, hotels }, { view }) => {
    const groups = filterOptions.groups(tool)
    if (groups.length < 2) return undefined
    const field = { name: 'hotels', label: lang.t('Hotels', 'statistic') }
    return hotelGroupField(field, groups, hotels, group => ({
      quorlID: group.quorlID,
      area: group.area,
      // Keep comparing with the same other hotels.
      view: view === 'benchmark' ? view : viewParamOf(group),
    }))
  }),
  summary: withFilter(filterOptions, ({ tool, hotels }) => {
    const isDefault = hotels === defaultHotel(filterOptions.groups(tool))
    return isDefault ? undefined : hotelNameInSentence(hotels)
  }),
})

/** The filter by a named period. With "custom", another field appears for the days. */
const periodField = (filterOptions: FilterOptions): FilterField => ({
  params: periodParams,
  input: withFilter(filterOptions, ({ periodName, period }) => {
    // A link may contain a period that isn't offered here.
    const names = periods.includes(periodName) ? periods : [periodName, ...periods]
    const options = names.map(value => ({ value, label: periodLabel(value) }))
    const field = { name: 'dateRange', label: lang.t('Period', 'statistic'), options }
    return radioField(field, periodName, dateRange => {
      if (dateRange !== 'custom') return { dateRange }
      // Prefill the custom days with the current period.
      return { dateRange, ...customDates(period, ['start', 'end']) }
    })
  }),
  summary: withFilter(filterOptions, ({ periodName, period }) => {
    if (periodName === 'custom') return formatPeriod(period, filterOptions.today)
    return lcfirst(periodLabel(periodName))
  }),
})

/** Shows the field and its summary only if `isShown` returns true. */
const showIf = (
  filterOptions: FilterOptions,
  isShown: (selection: AnalyticsFilter, texts: FilterParams) => boolean,
  field: FilterField,
): FilterField => ({
  ...field,
  input: withFilter(filterOptions, (selection, texts) => {
    if (!isShown(selection, texts)) return undefined
    return field.input?.(texts)
  }),
  summary: withFilter(filterOptions, (selection, texts) => {
    if (!isShown(selection, texts)) return undefined
    return field.summary?.(texts)
  }),
})

/** Whether the tab for the completion of checklists is open. It has no comparison and no averages. */
const isChecklistTab = ({ tool }: AnalyticsFilter, { tab }: FilterParams) =>
  tool.key === 'tasks2' && tab === 'checklists'

/** Returns the filters in the order in which the dialog shows them. */
export function analyticsFilterFields(filterOptions: FilterOptions): FilterField[] {
  const perHotelField = flagFilterField({ name: 'avgPerQuorl', label: lang.t('Average per hotel', 'statistic') })
  const metricFields = [
    ...comparisonFields(filterOptions),
    flagFilterField({ name: 'showAverage', label: lang.t('Average per day', 'statistic') }),
    showIf(filterOptions, ({ hotels }) => isCluster(hotels), perHotelField),
  ]
  const periodFields = [
    periodField(filterOptions),
    dateRangeField(['start', 'end'], ({ dateRange }) => dateRange === 'custom'),
    ...metricFields.map(field => showIf(filterOptions, (selection, texts) => !isChecklistTab(selection, texts), field)),
  ]
  return [
    selectFilterField({
      name: 'type',
      label: lang.t('What', 'statistic'),
      options: filterOptions.tools.map(({ type, name }) => ({ value: type, label: name })),
      inSummary: 'always',
    }),
    hotelField(filterOptions),
    { params: { tab: '' }, isSeparate: true },
    ...periodFields.map(field => showIf(filterOptions, ({ tool }) => hasPeriod(tool), field)),
  ]
}
