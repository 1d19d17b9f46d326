import { lcfirst } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { selectFilterField, flagFilterField, type FilterField, type FilterParams } from '@/ui/list/filterFields.ts'
import { periodParams, defaultHotel, hotelParams, type AnalyticsFilter, type FilterOptions } from './analyticsFilter.ts'
import { comparisonFields } from './comparisonFields.ts'
import { periodLabel, formatPeriod } from './periodTexts.ts'
import { hasPeriod } from './metricsTools.ts'
import { hotelNameInSentence, isCluster } from './hotelGroups.ts'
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

const hotelField = (filterOptions: FilterOptions): FilterField => ({
  params: hotelParams,
  input: withFilter(filterOptions, ({ tool, hotels }, { view }) => {
    const groups = filterOptions.groups(tool)
    if (groups.length < 2) return undefined
    const field = { name: 'hotels', label: lang.t('Hotels', 'statistic') }
    return hotelGroupField(field, groups, hotels, ({ quorlID, area }) => ({
      quorlID,
      area,
      view: view === 'benchmark' ? view : quorlID ? '' : 'area',
    }))
  }),
  summary: withFilter(filterOptions, ({ tool, hotels }) =>
    hotels === defaultHotel(filterOptions.groups(tool)) ? undefined : hotelNameInSentence(hotels),
  ),
})

const periodField = (filterOptions: FilterOptions): FilterField => ({
  params: periodParams,
  input: withFilter(filterOptions, ({ periodName: name, period }) => {
    // A link may contain a period that isn't offered here.
    const names = periods.includes(name) ? periods : [name, ...periods]
    const options = names.map(value => ({ value, label: periodLabel(value) }))
    return radioField({ name: 'dateRange', label: lang.t('Period', 'statistic'), options }, name, dateRange => ({
      dateRange,
      ...(dateRange === 'custom' && customDates(period, ['start', 'end'])),
    }))
  }),
  summary: withFilter(filterOptions, ({ periodName: name, period }) =>
    name === 'custom' ? formatPeriod(period, filterOptions.today) : lcfirst(periodLabel(name)),
  ),
})

/** Shows the field and its summary only if `isShown` returns true. */
const showIf = (
  filterOptions: FilterOptions,
  isShown: (selection: AnalyticsFilter, texts: FilterParams) => boolean,
  field: FilterField,
): FilterField => ({
  ...field,
  input: withFilter(filterOptions, (selection, texts) =>
    isShown(selection, texts) ? field.input?.(texts) : undefined,
  ),
  summary: withFilter(filterOptions, (selection, texts) =>
    isShown(selection, texts) ? field.summary?.(texts) : undefined,
  ),
})

/** Whether the tab for the completion of checklists is open. It has no comparison and no averages. */
const isChecklistTab = ({ tool }: AnalyticsFilter, { tab }: FilterParams) =>
  tool.key === 'tasks2' && tab === 'checklists'

/** Returns the filters in the order in which the dialog shows them. */
export function analyticsFilterFields(filterOptions: FilterOptions): FilterField[] {
  const metricFields = [
    ...comparisonFields(filterOptions),
    flagFilterField({ name: 'showAverage', label: lang.t('Average per day', 'statistic') }),
    showIf(
      filterOptions,
      ({ hotels }) => isCluster(hotels),
      flagFilterField({ name: 'avgPerQuorl', label: lang.t('Average per hotel', 'statistic') }),
    ),
  ]
  const dailyFields = [
    periodField(filterOptions),
    dateRangeField(['start', 'end'], ({ dateRange }) => dateRange === 'custom'),
    ...metricFields.map(field => showIf(filterOptions, (...chosen) => !isChecklistTab(...chosen), field)),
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
    ...dailyFields.map(field => showIf(filterOptions, ({ tool }) => hasPeriod(tool), field)),
  ]
}
