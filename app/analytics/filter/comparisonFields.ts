/*
 * Builds the fields for comparing metrics: a radio choice, a pair of custom dates and a list of
 * other hotels. The last two appear only while the parsed filter has the matching comparison.
 * Choosing an option writes URL parameters, which parseFilter turns back into the selection that
 * the fields read, so the URL holds the state.
 */
import { lang } from '@/i18n/lang.ts'
import type { FilterField, FilterParams } from '@/ui/list/filterFields.ts'
import { previousPeriod } from '@api/time/periods.ts'
import { comparisonParams, type AnalyticsFilter, type Comparison, type FilterOptions } from './analyticsFilter.ts'
import { describePeriod, comparisonLabel, comparisonText } from './periodTexts.ts'
import { viewParamOf, type HotelGroup } from './hotelGroups.ts'
import { customDates, dateRangeField, hotelGroupField, radioField, withFilter } from './inputs.ts'

const customDateParams: [start: string, end: string] = ['startCompare', 'endCompare']

/** Returns the URL parameters for the selected comparison. `otherHotels` are those that can be compared with. */
function toParams(comparison: Comparison, selection: AnalyticsFilter, otherHotels: HotelGroup[]): FilterParams {
  // Leaving a hotel comparison must reset `view`, because parseComparison takes "benchmark" with a
  // set `compareMode` to mean hotels, whatever `dateRangeCompare` says.
  const view = viewParamOf(selection.hotels)
  switch (comparison) {
    case '':
      return { compareMode: '', view }
    case 'hotels': {
      // The list has an entry, as this option is offered only if there are other hotels. If the
      // first is the group of all hotels, both parameters are empty, and findHotels then returns
      // the first group, which is the same one.
      const { quorlID, area } = otherHotels[0]!
      return { compareMode: 'true', view: 'benchmark', quorlIDCompare: quorlID, areaCompare: area }
    }
    case 'custom': {
      // Prefill the custom days with those of the current comparison, or else with the week before.
      const currentPeriod = selection.comparison === 'hotels' ? undefined : selection.compared?.period
      // With other hotels, `compared.period` is the selected period itself, so prefilling it would
      // compare the hotels with themselves.
      const period = currentPeriod ?? previousPeriod('weekBefore', selection.period)!
      return { compareMode: 'true', view, dateRangeCompare: comparison, ...customDates(period, customDateParams) }
    }
    default:
      return { compareMode: 'true', view, dateRangeCompare: comparison }
  }
}

/** Returns the filter fields that compare metrics with another period, or with other hotels. */
export const comparisonFields = (filterOptions: FilterOptions): FilterField[] => [
  comparisonField(filterOptions),
  dateRangeField(
    customDateParams,
    withFilter(filterOptions, ({ comparison }) => comparison === 'custom'),
  ),
  otherHotelsField(filterOptions),
]

/** The field that selects what to compare with. */
const comparisonField = (filterOptions: FilterOptions): FilterField => ({
  params: comparisonParams,
  input: withFilter(filterOptions, selection => {
    const { comparison, period, periodName } = selection
    const otherHotels = findOtherHotels(filterOptions, selection)
    const comparisons: Comparison[] =
      periodName === 'overall' ? ['', 'custom'] : ['', 'weekBefore', 'yearBefore', 'custom']
    if (otherHotels.length) comparisons.push('hotels')
    const field = {
      name: 'comparison',
      label: lang.t('Compare with', 'statistic'),
      options: comparisons.map(value => ({ value, label: comparisonLabel(value, period) })),
      hint: describePeriod(selection, filterOptions.today),
    }
    return radioField(field, comparison, next => toParams(next, selection, otherHotels))
  }),
  summary: withFilter(filterOptions, selection => comparisonText(selection, filterOptions.today)),
})

/** The field that selects the other hotels, if hotels are compared. */
const otherHotelsField = (filterOptions: FilterOptions): FilterField => ({
  params: {},
  input: withFilter(filterOptions, selection => {
    // parseFilter sets "hotels" only together with `compared`, so the assertion below holds.
    if (selection.comparison !== 'hotels') return undefined
    const field = { name: 'others', label: lang.t('Other hotels', 'statistic') }
    const otherHotels = findOtherHotels(filterOptions, selection)
    return hotelGroupField(field, otherHotels, selection.compared!.hotels, ({ quorlID, area }) => ({
      quorlIDCompare: quorlID,
      areaCompare: area,
    }))
  }),
})

/**
 * Compares by reference: parseFilter took `hotels` from the list that `groups(tool)` returns, so
 * copied groups would no longer be excluded.
 */
const findOtherHotels = (filterOptions: FilterOptions, { tool, hotels }: AnalyticsFilter) =>
  filterOptions.groups(tool).filter(group => group !== hotels)
