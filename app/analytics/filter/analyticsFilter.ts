import type { FilterParams } from '@/ui/list/filterFields.ts'
import { parseDay, type Day } from '@api/time/days.ts'
import { analyticsPeriod, previousPeriod, type Period } from '@api/time/periods.ts'
import type { MetricsTool } from './metricsTools.ts'
import { isCluster, viewParamOf, type HotelGroup } from './hotelGroups.ts'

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
  if (area) {
    const cluster = groups.find(group => group.area === area)
    // With `view`, the link names a cluster, which may have been deleted.
    if (cluster || view) return cluster
    // Some links without `view` have the ID of a hotel in `area`.
    return groups.find(group => group.quorlID === area)
  }
  return view ? groups[0] : defaultHotel(groups)
}

/**
 * Parses a custom period. One end may be missing. It ends today at the latest, because future days would lower the
 * averages.
 */
function parseCustomPeriod(start = '', end = '', begin: Day, today: Day): Period | undefined {
  const startDay = parseDay(start)
  const endDay = parseDay(end)
  if (startDay === undefined && endDay === undefined) return undefined
  const from = startDay ?? Math.min(begin, endDay!)
  const to = endDay ?? Math.max(startDay!, today)
  // The two days may be in the wrong order.
  const first = Math.min(from, to)
  const last = Math.max(from, to)
  return { first, last: Math.max(first, Math.min(last, today)) }
}

/** Parses a named or custom period. `begin` is the first day of the selected hotels. */
function parsePeriod(name = '', start: string | undefined, end: string | undefined, begin: Day, today: Day) {
  if (name === 'custom') return parseCustomPeriod(start, end, begin, today)
  return analyticsPeriod(name, today, begin)
}

function parseComparison({ compareMode, view, dateRangeCompare = '' }: FilterParams): Comparison {
  if (!compareMode) return ''
  if (view === 'benchmark') return 'hotels'
  return dateRangeCompare === 'yearBefore' || dateRangeCompare === 'custom' ? dateRangeCompare : 'weekBefore'
}

/** Parses the URL parameters. Returns undefined if the user has no access to the metrics of these hotels. */
export function parseFilter(texts: FilterParams, filterOptions: FilterOptions): AnalyticsFilter | undefined {
  const { tools, today } = filterOptions
  const tool = tools.find(({ type }) => type === texts.type) ?? tools.find(({ key }) => key === texts.type) ?? tools[0]
  const groups = tool ? filterOptions.groups(tool) : []
  const hotels = findHotels(groups, texts)
  if (!tool || !hotels) return undefined

  const { begin } = hotels
  const period = parsePeriod(texts.dateRange, texts.start, texts.end, begin, today)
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
  const compared =
    comparison === 'hotels'
      ? findOtherHotels(groups, texts, selection)
      : findOtherPeriod(comparison, texts, selection, today)
  return compared ? { ...selection, comparison, compared } : selection
}

/** Returns the hotels to compare with, in the same period. */
function findOtherHotels(
  groups: HotelGroup[],
  { quorlIDCompare, areaCompare }: FilterParams,
  { hotels, period }: AnalyticsFilter,
): AnalyticsFilter['compared'] {
  const otherHotels = findHotels(groups, { quorlID: quorlIDCompare!, area: areaCompare!, view: 'benchmark' })
  if (!otherHotels || otherHotels === hotels) return undefined
  return { hotels: otherHotels, period }
}

/** Returns the period to compare with, for the same hotels. */
function findOtherPeriod(
  comparison: Comparison,
  { startCompare, endCompare }: FilterParams,
  { hotels, period, periodName }: AnalyticsFilter,
  today: Day,
): AnalyticsFilter['compared'] {
  if (comparison === 'custom') {
    const customPeriod = parseCustomPeriod(startCompare, endCompare, hotels.begin, today)
    return customPeriod && { hotels, period: customPeriod }
  }
  // There is nothing before "overall" to compare it with.
  if (periodName === 'overall') return undefined
  const periodBefore = previousPeriod(comparison, period)
  return periodBefore && { hotels, period: periodBefore }
}

/** Writes all values into the URL, including defaults, so that a shared link shows the same to everybody. */
export function toUrlParams(
  { tool, hotels, periodName, comparison, compared }: AnalyticsFilter,
  texts: FilterParams,
): FilterParams {
  const hasCustomPeriod = periodName === 'custom'
  const comparesCustomPeriod = comparison === 'custom'
  const otherHotels = comparison === 'hotels' ? compared!.hotels : undefined
  return {
    ...texts,
    type: tool.type,
    quorlID: hotels.quorlID,
    area: hotels.area,
    view: otherHotels ? 'benchmark' : viewParamOf(hotels),
    dateRange: periodName,
    start: hasCustomPeriod ? texts.start! : '',
    end: hasCustomPeriod ? texts.end! : '',
    compareMode: comparison ? 'true' : '',
    dateRangeCompare: otherHotels ? '' : comparison,
    startCompare: comparesCustomPeriod ? texts.startCompare! : '',
    endCompare: comparesCustomPeriod ? texts.endCompare! : '',
    quorlIDCompare: otherHotels?.quorlID ?? '',
    areaCompare: otherHotels?.area ?? '',
  }
}
