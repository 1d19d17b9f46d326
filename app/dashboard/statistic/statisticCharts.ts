import { formatPeriod } from '@/analytics/filter/periodTexts.ts'
import type { ChartModule, StatModuleAttributes } from '@/analytics/charts/chartSettings.ts'
import { metricsTool } from '@/analytics/filter/metricsTools.ts'
import { viewOfChart } from '@/analytics/views.ts'
import { lang } from '@/i18n/lang.ts'
import { canSeeAllWork } from '@/operations/flavours.ts'
import { periodText } from '@/ui/inputs/periodText.ts'
import { countedTool } from '@api/dashboard/moduleTypes.ts'
import { rangeDays, rangeNames } from '@api/dashboard/ranges.ts'
import type { DashboardStatisticConfig, DashboardStatisticOptions, StatisticType } from '@api/dashboard/records.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import { timeBucketOf } from '@api/analytics/timeBuckets.ts'
import { analyticsPeriod, type Period } from '@api/time/periods.ts'

const chartOf: Record<StatisticType, ChartModule> = {
  'tm-states-statistic-module': 'tmStatesStatisticModule',
  'create-done-statistic-module': 'createDoneStatisticModule',
  'type-count-statistic-module': 'typeCountStatisticModule',
  'priority-count-statistic-module': 'priorityCountStatisticModule',
  'done-time-statistic-module': 'doneTimeStatisticModule',
  'create-hours-statistic-module': 'createHoursStatisticModule',
  'housekeeping-work-statistic-module': 'housekeepingWorkStatisticModule',
  'housekeeping-work-time-statistic-module': 'housekeepingWorkTimeStatisticModule',
  'compare_create-done-statistic-module': 'createDoneStatisticModule',
  'compare_priority-count-statistic-module': 'priorityCountStatisticModule',
  'compare_type-count-statistic-module': 'typeCountStatisticModule',
}

/** Whether a statistic shows the current state instead of a period. */
export const isLive = (type: StatisticType) => type === 'housekeeping-work-statistic-module'
/** Whether the statistic compares two periods. */
export const isComparison = ({ type, options }: DashboardStatisticConfig) =>
  type.startsWith('compare_') || Boolean(options.rangeCompare)

/** Returns "Last 30 days", for example, or the dates of the range. */
export function rangeText(code: string | undefined, today: Day): string {
  if (code && rangeNames.includes(code)) return periodText(code)
  const { first, last } = rangeDays(code, today)
  const endsToday = last === today && first < today
  return endsToday ? periodText(`lastDays_${last - first}`) : formatPeriod({ first, last }, today)
}

export interface ChartWithSettings {
  module: ChartModule
  settings: StatModuleAttributes
  /** Title above the chart. Only set if the module shows two charts. */
  title?: string
}

const datesOf = ({ first, last }: Period) => ({
  startDate: timeBucketOf('day', first),
  endDate: timeBucketOf('day', last),
})

/** Converts the stored options that don't depend on the date to chart settings. */
const chartOptions = ({
  range: _range,
  rangeCompare: _rangeCompare,
  quorlID: _quorlID,
  quorlIDCompare: _quorlIDCompare,
  includeDoneInTimespan: includeDone,
  routineType,
  ...options
}: DashboardStatisticOptions): StatModuleAttributes => ({
  ...options,
  includeDone,
  routineType: routineType === 'inspection' ? routineType : 'housekeeping',
  isBrief: true,
})

/** Returns the charts of a statistic: two for a comparison, unless one chart can show both. */
export function statisticCharts(
  config: DashboardStatisticConfig,
  today: Day,
  hotels: { shown?: Id; compared?: Id },
): ChartWithSettings[] {
  const { type, options } = config
  const module = chartOf[type]
  const { range, rangeCompare, groupBy } = options
  function settingsFor(rangeCode: string | undefined, quorlId: Id | undefined): StatModuleAttributes {
    const settings = { ...chartOptions(options), quorlId }
    return isLive(type) ? settings : { ...settings, ...datesOf(rangeDays(rangeCode, today)) }
  }
  const mainSettings = settingsFor(range, hotels.shown)
  if (!isComparison(config)) return [{ module, settings: mainSettings }]

  const comparedSettings = settingsFor(rangeCompare, hotels.compared)
  const showsBothInOneChart =
    module === 'createHoursStatisticModule' || (module === 'createDoneStatisticModule' && groupBy)
  if (showsBothInOneChart) {
    const { startDate: startDateCompare, endDate: endDateCompare, quorlId: quorlIdCompare } = comparedSettings
    return [{ module, settings: { ...mainSettings, startDateCompare, endDateCompare, quorlIdCompare } }]
  }
  return [
    { module, settings: mainSettings, title: rangeText(range, today) },
    { module, settings: comparedSettings, title: rangeText(rangeCompare, today) },
  ]
}

/**
 * Returns the URL of a page with more details: analytics, or the room overview. Undefined if the user may see only the
 * metrics, as in a head office.
 */
export function statisticUrl(config: DashboardStatisticConfig, today: Day, quorlID: string): string | undefined {
  const { type, options } = config
  if (isLive(type)) {
    if (!canSeeAllWork('housekeeping', quorlID)) return undefined
    return `/housekeeping/overview?${new URLSearchParams({ selectedQuorl: quorlID }).toString()}`
  }
  const query = new URLSearchParams({
    type: metricsTool(countedTool(options.tmType)).type,
    tab: analyticsView(config),
    quorlID,
    ...periodQuery(options.range, today),
  })
  return `/analytics?${query.toString()}`
}

/** Returns the name of the view in analytics that shows the same metrics. */
function analyticsView({ type, options }: DashboardStatisticConfig): string {
  if (options.tmType) return viewOfChart(chartOf[type], options.type)
  return options.routineType === 'inspection' ? 'inspectionTime' : 'cleaningTime'
}

/** Returns a range in the format of analytics: by its name if analytics has the same one, else by its dates. */
function periodQuery(rangeCode: string | undefined, today: Day): Record<string, string> {
  const period = rangeDays(rangeCode, today)
  const { first, last } = period
  const name = last === today ? `lastDays_${last - first}` : (rangeCode ?? '')
  const isKnownName = last > first && analyticsPeriod(name, today, first)?.first === first
  if (isKnownName) return { dateRange: name }
  const { startDate, endDate } = datesOf(period)
  return { dateRange: 'custom', start: startDate, end: endDate }
}

/** Returns the period for the heading of a statistic. Undefined if it has two charts, since each shows its own. */
export const periodOfStatistic = (config: DashboardStatisticConfig, today: Day): string | undefined => {
  if (isLive(config.type)) return lang.t('Today', 'dashboard')
  return statisticCharts(config, today, {}).length > 1 ? undefined : rangeText(config.options.range, today)
}
