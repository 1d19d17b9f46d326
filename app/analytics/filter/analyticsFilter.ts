import type { FilterParams } from '@/ui/list/filterFields.ts'
import { parseDay, type Day } from '@api/time/days.ts'
import { analyticsPeriod, previousPeriod, type Period } from '@api/time/periods.ts'
import type { MetricsTool } from './metricsTools.ts'
import { isCluster, type HotelGroup } from './hotelGroups.ts'

/** The options from which users can select in the analytics filter. */
export interface FilterOptions {
  tools: MetricsTool[]
  groups(tool: MetricsTool): HotelGroup[]
  today: Day
}

export type Comparison = '' | 'weekBefore' | 'yearBefore' | 'custom' | 'hotels'

/** The selected tool, hotels, period and comparison. */
export interface AnalyticsFilter {
  tool: MetricsTool
  hotels: HotelGroup
  periodName: string
  period: Period
  comparison: Comparison
  /** The values to compare with: other hotels in the same period, or the same hotels in another period. */
  compared?: { hotels: HotelGroup; period: Period }
  /** Show averages per day instead of totals. */
  showAverage: boolean
  perQuorl: boolean
}

/** URL parameters with their default values. */
export const hotelParams = { quorlID: '', area: '', view: '' }
export const periodParams = { dateRange: '', start: '', end: '' }
export const comparisonParams = {
  compareMode: '',
  dateRangeCompare: '',
  startCompare: '',
  endCompare: '',
  quorlIDCompare: '',
  areaCompare: '',
}

const defaultPeriod = 'lastDays_30'

/**
 * Returns the user's current hotel, or else the first one that is accessible. Single hotels are sorted in this order.
 */
export const defaultHotel = (groups: HotelGroup[]) => groups.find(group => group.quorlID)

/** Returns the hotels that the URL names, or by default the user's own. */
function findHotels(groups: HotelGroup[], { quorlID, area, view }: FilterParams): HotelGroup | undefined {
  if (quorlID && view !== 'area') return groups.find(group => group.quorlID === quorlID)
  // Some links have the ID of a hotel in `area`.
  if (area) return groups.find(group => group.area === area) ?? groups.find(group => group.quorlID === area)
  return view ? groups[0] : defaultHotel(groups)
}

/**
 * Parses a custom period. One end may be missing. It ends today at the latest, because future days would lower the
 * averages.
 */
function parseCustomPeriod(start = '', end = '', begin: Day, today: Day): Period | undefined {
  const [from, to] = [parseDay(start), parseDay(end)]
  if (from === undefined && to === undefined) return undefined
  const [first, last] = [from ?? Math.min(begin, to!), to ?? Math.max(from!, today)].sort((a, b) => a - b)
  return { first: first!, last: Math.max(first!, Math.min(last!, today)) }
}

function parseComparison({ compareMode, view, dateRangeCompare = '' }: FilterParams): Comparison {
  if (!compareMode) return ''
  if (view === 'benchmark') return 'hotels'
  return dateRangeCompare === 'yearBefore' || dateRangeCompare === 'custom' ? dateRangeCompare : 'weekBefore'
}

/** Parses the URL parameters. Returns undefined if the user has no access to the metrics of these hotels. */
export function parseFilter(texts: FilterParams, filterOptions: FilterOptions): AnalyticsFilter | undefined {
  const { tools, today } = filterOptions
  const tool = tools.find(tool => tool.type === texts.type) ?? tools.find(tool => tool.key === texts.type) ?? tools[0]
  const groups = tool ? filterOptions.groups(tool) : []
  const hotels = findHotels(groups, texts)
  if (!tool || !hotels) return undefined

  const { begin } = hotels
  const parsePeriod = (name = '', start?: string, end?: string) =>
    name === 'custom' ? parseCustomPeriod(start, end, begin, today) : analyticsPeriod(name, today, begin)
  const period = parsePeriod(texts.dateRange, texts.start, texts.end)
  const selection: AnalyticsFilter = {
    tool,
    hotels,
    periodName: period ? texts.dateRange! : defaultPeriod,
    period: period ?? analyticsPeriod(defaultPeriod, today, begin)!,
    comparison: '',
    showAverage: texts.showAverage === '1',
    perQuorl: texts.avgPerQuorl === '1' && isCluster(hotels),
  }

  const comparison = parseComparison(texts)
  if (comparison === 'hotels') {
    const others = findHotels(groups, { quorlID: texts.quorlIDCompare!, area: texts.areaCompare!, view: 'benchmark' })
    if (!others || others === hotels) return selection
    return { ...selection, comparison, compared: { hotels: others, period: selection.period } }
  }
  // There is nothing before "overall" to compare it with.
  const before =
    comparison === 'custom'
      ? parsePeriod(comparison, texts.startCompare, texts.endCompare)
      : selection.periodName !== 'overall' && previousPeriod(comparison, selection.period)
  return before ? { ...selection, comparison, compared: { hotels, period: before } } : selection
}

/** Writes all values into the URL, including defaults, so that a shared link shows the same to everybody. */
export function toUrlParams(
  { tool, hotels, periodName, comparison, compared }: AnalyticsFilter,
  texts: FilterParams,
): FilterParams {
  const isCustom = periodName === 'custom'
  const others = comparison === 'hotels' ? compared!.hotels : undefined
  const areOtherDays = comparison === 'custom'
  return {
    ...texts,
    type: tool.type,
    quorlID: hotels.quorlID,
    area: hotels.area,
    view: others ? 'benchmark' : hotels.quorlID ? '' : 'area',
    dateRange: periodName,
    start: isCustom ? texts.start! : '',
    end: isCustom ? texts.end! : '',
    compareMode: comparison && 'true',
    dateRangeCompare: others ? '' : comparison,
    startCompare: areOtherDays ? texts.startCompare! : '',
    endCompare: areOtherDays ? texts.endCompare! : '',
    quorlIDCompare: others?.quorlID ?? '',
    areaCompare: others?.area ?? '',
  }
}
