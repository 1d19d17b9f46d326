import { periodWords } from '@/analytics/choice/dayWords.ts'
import type { ChartModule, StatModuleAttributes } from '@/analytics/charts/chartSettings.ts'
import { figureTool } from '@/analytics/choice/figureTools.ts'
import { lang } from '@/i18n/lang.ts'
import { periodText } from '@/ui/inputs/periodText.ts'
import { countedTool } from '@api/board/moduleTypes.ts'
import { rangeDays, rangeNames } from '@api/board/ranges.ts'
import type { DashboardStatisticConfig, DashboardStatisticOptions, StatisticType } from '@api/board/records.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/days.ts'
import { stretchOf } from '@api/figures/stretches.ts'
import { figurePeriod, type Period } from '@api/periods.ts'

interface Shown {
  chart: ChartModule
  /** The view of analytics that says more. */
  view?: string
  /** It tells how things stand now, whatever days were chosen. */
  isNow?: true
}

const types: Record<StatisticType, Shown> = {
  'tm-states-statistic-module': { chart: 'tmStatesStatisticModule', view: 'states' },
  'create-done-statistic-module': { chart: 'createDoneStatisticModule', view: 'created' },
  'type-count-statistic-module': { chart: 'typeCountStatisticModule' },
  'priority-count-statistic-module': { chart: 'priorityCountStatisticModule', view: 'priorities' },
  'done-time-statistic-module': { chart: 'doneTimeStatisticModule', view: 'time' },
  'create-hours-statistic-module': { chart: 'createHoursStatisticModule', view: 'hours' },
  'housekeeping-work-statistic-module': { chart: 'housekeepingWorkStatisticModule', isNow: true },
  'housekeeping-work-time-statistic-module': { chart: 'housekeepingWorkTimeStatisticModule' },
  'compare_create-done-statistic-module': { chart: 'createDoneStatisticModule', view: 'created' },
  'compare_priority-count-statistic-module': { chart: 'priorityCountStatisticModule', view: 'priorities' },
  'compare_type-count-statistic-module': { chart: 'typeCountStatisticModule' },
}

export const isNow = (type: StatisticType) => Boolean(types[type].isNow)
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
  const { chart: module, isNow } = types[type]
  const { range, rangeCompare, groupBy } = options
  const settings = (code: string | undefined, quorlId: Id | undefined): StatModuleAttributes => ({
    ...plainOptions(options),
    quorlId,
    ...(isNow ? {} : datesOf(rangeDays(code, today))),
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

/** Where more is said about it: in analytics, or the rooms themselves. */
export function statisticAddress({ type, options }: DashboardStatisticConfig, today: Day, quorlID: string): string {
  const { view = options.type, isNow } = types[type]
  if (isNow) return `/housekeeping/overview?${new URLSearchParams({ selectedQuorl: quorlID }).toString()}`
  const period = rangeDays(options.range, today)
  const { first, last } = period
  const name = last === today ? `lastDays_${last - first}` : (options.range ?? '')
  const isNamed = last > first && figurePeriod(name, today, first)?.first === first
  const { startDate, endDate } = datesOf(period)
  const query = {
    type: figureTool(countedTool(options.tmType)).type,
    tab: options.tmType ? (view ?? '') : options.routineType === 'inspection' ? 'inspectionTime' : 'cleaningTime',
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
