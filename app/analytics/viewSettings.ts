import { lang } from '@/i18n/lang.ts'
import type { Day } from '@api/time/days.ts'
import type { Period } from '@api/time/periods.ts'
import { timeBucketOf } from '@api/analytics/timeBuckets.ts'
import type { ChartModule, StatModuleAttributes } from './charts/chartSettings.ts'
import type { AnalyticsFilter } from './filter/analyticsFilter.ts'
import { formatPeriod } from './filter/periodTexts.ts'
import type { MetricsTool } from './filter/metricsTools.ts'
import type { HotelGroup } from './filter/hotelGroups.ts'
import type { TableSettings } from '@api/analytics/tableSettings.ts'
import type { ViewChart } from './views.ts'

const moduleTypes = new Map([
  ['repairTool', 'repair'],
  ['guestRequest', 'guest'],
  ['tasks2', 'tasks'],
])

const datesOf = ({ first, last }: Period) => ({
  startDate: timeBucketOf('day', first),
  endDate: timeBucketOf('day', last),
})

/** Returns the settings for the requests of a table. */
export function tableSettings(selection: AnalyticsFilter): TableSettings {
  const { tool, hotels, period, comparison, compared, showAverage, perQuorl } = selection
  const group = ({ name, quorlIDs }: HotelGroup) => ({ name, quorlIDs })
  const before = compared && datesOf(compared.period)
  return {
    selectedTool: tool.key,
    type: moduleTypes.get(tool.key)?.toUpperCase() ?? tool.type,
    quorlIds: hotels.quorlIDs,
    ...datesOf(period),
    ...(comparison === 'hotels'
      ? { area: group(hotels), areaCompare: group(compared!.hotels) }
      : { startDateCompare: before?.startDate, endDateCompare: before?.endDate }),
    perQuorl,
    showAverage,
  }
}

const spanOf = ({ first, last }: Period) => last - first

/**
 * Adds the week before to a period of up to three days, and to its comparison, since a line needs more than three
 * points.
 */
function extendShortPeriod({ period, compared }: AnalyticsFilter): StatModuleAttributes {
  if (spanOf(period) > 2) return {}
  const first = period.first - 7
  const other = compared?.period
  const extended = { startDate: timeBucketOf('day', first), hideTotal: true }
  const isIncluded = other && other.first >= first && other.last <= period.last
  if (!other || isIncluded) return extended
  if (spanOf(other) !== spanOf(period)) return {}
  return { ...extended, startDateCompare: timeBucketOf('day', other.first - 7) }
}

const tmTypeOf = ({ key }: MetricsTool) => (key === 'housekeeping' ? undefined : (moduleTypes.get(key) ?? key))

export interface ChartWithSettings {
  title?: string
  module: ChartModule
  settings: StatModuleAttributes
}

/**
 * Returns the charts of a tab with their settings. If there is a comparison, charts that can't include it are shown
 * twice.
 */
export function chartsOfView(charts: ViewChart[], selection: AnalyticsFilter, today: Day): ChartWithSettings[] {
  const { tool, comparison, compared } = selection
  return charts.flatMap(
    ({ module, title, isOverTime, canSumHotels: _, includesComparison, isSplitIfCompared, ...chart }) => {
      const settingsFor = ({ hotels, period }: Pick<AnalyticsFilter, 'hotels' | 'period'>): StatModuleAttributes => ({
        ...chart,
        tmType: tmTypeOf(tool),
        quorlId: hotels.quorlIDs[0],
        quorlIds: hotels.quorlIDs,
        includeDone: true,
        ...datesOf(period),
      })
      const course = isOverTime && extendShortPeriod(selection)
      const settings = { ...settingsFor(selection), ...course }
      if (!compared) return { title, module, settings }
      const other = settingsFor(compared)
      if (includesComparison) {
        const { startDate: startDateCompare, endDate: endDateCompare, quorlId: quorlIdCompare } = other
        const both = { ...settings, startDateCompare, endDateCompare, quorlIdCompare, ...course }
        if (!isSplitIfCompared) return { title, module, settings: both }
        return [
          { title: lang.t('Done', 'statistic'), module, settings: { ...both, mode: 'done' } },
          { title: lang.t('Created', 'statistic'), module, settings: { ...both, mode: 'created' } },
        ]
      }
      const titleOf = ({ hotels, period }: Pick<AnalyticsFilter, 'hotels' | 'period'>) => {
        const distinction = comparison === 'hotels' ? hotels.name : formatPeriod(period, today)
        return lang.labelled(title ?? '', distinction)
      }
      return [
        { title: titleOf(selection), module, settings },
        { title: titleOf(compared), module, settings: other },
      ]
    },
  )
}
