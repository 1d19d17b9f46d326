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
  const settings: TableSettings = {
    selectedTool: tool.key,
    type: moduleTypes.get(tool.key)?.toUpperCase() ?? tool.type,
    quorlIds: hotels.quorlIDs,
    ...datesOf(period),
    perQuorl,
    showAverage,
  }
  if (comparison === 'hotels') {
    const clusterOf = ({ name, quorlIDs }: HotelGroup) => ({ name, quorlIDs })
    return { ...settings, area: clusterOf(hotels), areaCompare: clusterOf(compared!.hotels) }
  }
  const datesBefore = compared && datesOf(compared.period)
  return { ...settings, startDateCompare: datesBefore?.startDate, endDateCompare: datesBefore?.endDate }
}

const spanOf = ({ first, last }: Period) => last - first

/**
 * Adds the week before to a period of up to three days, and to its comparison, since a line needs more than three
 * points. Returns only the settings that change.
 */
function extendShortPeriod({ period, compared }: AnalyticsFilter): StatModuleAttributes {
  const isShort = spanOf(period) <= 2
  if (!isShort) return {}
  const first = period.first - 7
  const extension = { startDate: timeBucketOf('day', first), hideTotal: true }
  const otherPeriod = compared?.period
  if (!otherPeriod) return extension
  const isIncluded = otherPeriod.first >= first && otherPeriod.last <= period.last
  if (isIncluded) return extension
  // Periods of different lengths stay as they are.
  if (spanOf(otherPeriod) !== spanOf(period)) return {}
  return { ...extension, startDateCompare: timeBucketOf('day', otherPeriod.first - 7) }
}

/** Returns the tool as the settings of a chart name it. Charts about rooms don't need it. */
function tmTypeOf({ key }: MetricsTool): string | undefined {
  if (key === 'housekeeping') return undefined
  return moduleTypes.get(key) ?? key
}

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
  const { tool, compared } = selection
  return charts.flatMap(
    ({ module, title, isOverTime, canSumHotels: _, includesComparison, isSplitIfCompared, ...attributes }) => {
      const settingsFor = ({ hotels, period }: HotelsAndPeriod): StatModuleAttributes => ({
        ...attributes,
        tmType: tmTypeOf(tool),
        quorlId: hotels.quorlIDs[0],
        quorlIds: hotels.quorlIDs,
        includeDone: true,
        ...datesOf(period),
      })
      const extension = isOverTime ? extendShortPeriod(selection) : {}
      const settings = { ...settingsFor(selection), ...extension }
      if (!compared) return [{ title, module, settings }]

      const otherSettings = settingsFor(compared)
      if (!includesComparison) {
        return [
          { title: titleOf(title, selection, selection, today), module, settings },
          { title: titleOf(title, compared, selection, today), module, settings: otherSettings },
        ]
      }
      const comparingSettings = {
        ...settings,
        startDateCompare: otherSettings.startDate,
        endDateCompare: otherSettings.endDate,
        quorlIdCompare: otherSettings.quorlId,
        // This may also extend the other period, so it comes last.
        ...extension,
      }
      if (!isSplitIfCompared) return [{ title, module, settings: comparingSettings }]
      return [
        { title: lang.t('Done', 'statistic'), module, settings: { ...comparingSettings, mode: 'done' } },
        { title: lang.t('Created', 'statistic'), module, settings: { ...comparingSettings, mode: 'created' } },
      ]
    },
  )
}

type HotelsAndPeriod = Pick<AnalyticsFilter, 'hotels' | 'period'>

/** Returns the title of one of two charts, with the hotels or the period that it shows. */
function titleOf(title = '', { hotels, period }: HotelsAndPeriod, { comparison }: AnalyticsFilter, today: Day): string {
  const distinction = comparison === 'hotels' ? hotels.name : formatPeriod(period, today)
  return lang.labelled(title, distinction)
}
