import { lang } from '@/i18n/lang.ts'
import type { FilterField, FilterParams } from '@/ui/list/filterFields.ts'
import { previousPeriod } from '@api/time/periods.ts'
import { comparisonParams, type AnalyticsFilter, type Comparison, type FilterOptions } from './analyticsFilter.ts'
import { describePeriod, comparisonLabel, comparisonText } from './periodTexts.ts'
import type { HotelGroup } from './hotelGroups.ts'
import { customDates, dateRangeField, hotelGroupField, radioField, withFilter } from './inputs.ts'

const bounds = ['startCompare', 'endCompare'] as const

function toParams(comparison: Comparison, selection: AnalyticsFilter, [other]: HotelGroup[]): FilterParams {
  const view = selection.hotels.quorlID ? '' : 'area'
  if (!comparison) return { compareMode: '', view }
  if (comparison === 'hotels') {
    return { compareMode: 'true', view: 'benchmark', quorlIDCompare: other!.quorlID, areaCompare: other!.area }
  }
  // Prefill custom dates with those of the current comparison, or else with the week before.
  const days = selection.comparison === 'hotels' ? undefined : selection.compared?.period
  return {
    compareMode: 'true',
    view,
    dateRangeCompare: comparison,
    ...(comparison === 'custom' && customDates(days ?? previousPeriod('weekBefore', selection.period)!, [...bounds])),
  }
}

/** Returns the filter fields that compare metrics with another period, or with other hotels. */
export function comparisonFields(filterOptions: FilterOptions): FilterField[] {
  const otherHotels = ({ tool, hotels }: AnalyticsFilter) =>
    filterOptions.groups(tool).filter(group => group !== hotels)
  return [
    {
      params: comparisonParams,
      input: withFilter(filterOptions, selection => {
        const others = otherHotels(selection)
        const comparisons: Comparison[] =
          selection.periodName === 'overall' ? ['', 'custom'] : ['', 'weekBefore', 'yearBefore', 'custom']
        if (others.length) comparisons.push('hotels')
        return radioField(
          {
            name: 'comparison',
            label: lang.t('Compare with', 'statistic'),
            options: comparisons.map(value => ({ value, label: comparisonLabel(value, selection.period) })),
            hint: describePeriod(selection, filterOptions.today),
          },
          selection.comparison,
          comparison => toParams(comparison, selection, others),
        )
      }),
      summary: withFilter(filterOptions, selection => comparisonText(selection, filterOptions.today)),
    },
    dateRangeField(
      [...bounds],
      withFilter(filterOptions, ({ comparison }) => comparison === 'custom'),
    ),
    {
      params: {},
      input: withFilter(filterOptions, selection =>
        selection.comparison === 'hotels'
          ? hotelGroupField(
              { name: 'others', label: lang.t('Other hotels', 'statistic') },
              otherHotels(selection),
              selection.compared!.hotels,
              ({ quorlID, area }) => ({ quorlIDCompare: quorlID, areaCompare: area }),
            )
          : undefined,
      ),
    },
  ]
}
