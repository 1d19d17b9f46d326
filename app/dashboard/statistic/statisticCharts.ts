import { periodWords } from '@/analytics/choice/dayWords.ts'
import type { ChartModule, StatModuleAttributes } from '@/analytics/charts/chartSettings.ts'
import { figureTool } from '@/analytics/choice/figureTools.ts'
import { viewOfChart } from '@/analytics/views.ts'
import { lang } from '@/i18n/lang.ts'
import { mayOverlook } from '@/operations/flavours.ts'
import { periodText } from '@/ui/inputs/periodText.ts'
import { countedTool } from '@api/dashboard/moduleTypes.ts'
import { rangeDays, rangeNames } from '@api/dashboard/ranges.ts'
import type { DashboardStatisticConfig, DashboardStatisticOptions, StatisticType } from '@api/dashboard/records.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import { stretchOf } from '@api/analytics/stretches.ts'
import { figurePeriod, type Period } from '@api/time/periods.ts'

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

/** It tells how things stand now, whatever days were chosen. */
export const isNow = (type: StatisticType) => type === 'housekeeping-work-statistic-module'
/** Whether it has days beside which others can stand. */
export const isComparison = ({ type, options }: DashboardStatisticConfig) =>
  type.startsWith('compare_') || Boolean(options.rangeCompare)

/** "Last 30 days", or the days themselves. */
export function rangeText(code: string | undefined, today: Day): string {
  if (code && rangeNames.includes(code)) return periodText(code)
  const { first, last } = rangeDays(code, today)
  return last === today && first < today ? periodText(`lastDays_${last - first}`) : periodWords({ first, last }, today)
}

export interface PlacedChart {
  module: ChartModule
  settings: StatModuleAttributes
  /** Where two stand side by side. */
  title?: string
}

const datesOf = ({ first, last }: Period) => ({ startDate: stretchOf('day', first), endDate: stretchOf('day', last) })

/** What a chart takes as it is stored. */
const plainOptions = ({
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

/** The charts of a statistic: two where days or hotels are compared, unless one shows both. */
export function statisticCharts(
  config: DashboardStatisticConfig,
  today: Day,
  hotels: { shown?: Id; compared?: Id },
): PlacedChart[] {
  const { type, options } = config
  const module = chartOf[type]
  const { range, rangeCompare, groupBy } = options
  const settings = (code: string | undefined, quorlId: Id | undefined): StatModuleAttributes => ({
    ...plainOptions(options),
    quorlId,
    ...(isNow(type) ? {} : datesOf(rangeDays(code, today))),
  })
  const own = settings(range, hotels.shown)
  if (!isComparison(config)) return [{ module, settings: own }]

  const other = settings(rangeCompare, hotels.compared)
  if (module === 'createHoursStatisticModule' || (module === 'createDoneStatisticModule' && groupBy)) {
    const { startDate: startDateCompare, endDate: endDateCompare, quorlId: quorlIdCompare } = other
    return [{ module, settings: { ...own, startDateCompare, endDateCompare, quorlIdCompare } }]
  }
  return [
    { module, settings: own, title: rangeText(range, today) },
    { module, settings: other, title: rangeText(rangeCompare, today) },
  ]
}

/** Where more is said about it: in analytics, or the rooms themselves. A head office may see the figures alone. */
export function statisticAddress({ type, options }: DashboardStatisticConfig, today: Day, quorlID: string) {
  if (isNow(type)) {
    const query = new URLSearchParams({ selectedQuorl: quorlID }).toString()
    return mayOverlook('housekeeping', quorlID) ? `/housekeeping/overview?${query}` : undefined
  }
  const period = rangeDays(options.range, today)
  const { first, last } = period
  const name = last === today ? `lastDays_${last - first}` : (options.range ?? '')
  const isNamed = last > first && figurePeriod(name, today, first)?.first === first
  const { startDate, endDate } = datesOf(period)
  const view = viewOfChart(chartOf[type], options.type)
  const query = {
    type: figureTool(countedTool(options.tmType)).type,
    tab: options.tmType ? view : options.routineType === 'inspection' ? 'inspectionTime' : 'cleaningTime',
    quorlID,
    ...(isNamed ? { dateRange: name } : { dateRange: 'custom', start: startDate, end: endDate }),
  }
  return `/analytics?${new URLSearchParams(query).toString()}`
}

/** What stands beside the heading. */
export const daysOfStatistic = (config: DashboardStatisticConfig, today: Day): string | undefined => {
  if (isNow(config.type)) return lang.t('Today', 'dashboard')
  return statisticCharts(config, today, {}).length > 1 ? undefined : rangeText(config.options.range, today)
}
