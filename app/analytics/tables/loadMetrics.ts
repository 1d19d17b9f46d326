import { ajax } from '@/core/requests/ajax.ts'
import type { Id } from '@api/common.ts'
import type { RangeMetrics } from '@api/analytics/calculateTable.ts'
import type { MetricValues, StatisticsAnswer, StatisticsQuery } from '@api/analytics/statistics.ts'
import { toTimeRange } from '../toTimeRange.ts'
import { quorlIDsOf, type TableSettings } from '@api/analytics/tableSettings.ts'

/** Loads the metrics of each hotel, of each of two clusters, or of each user of a single hotel. */
export async function loadMetrics(types: string[], settings: TableSettings, byPerson?: boolean) {
  const { startDate, endDate, startDateCompare, endDateCompare, area, areaCompare } = settings

  async function request(quorls: Id[], from: string, to: string, groupQuorls = true) {
    const { days, ...dates } = toTimeRange(from, to)
    const query: StatisticsQuery = { quorls, types, period: 'day', sumTypes: true, groupQuorls, ...dates }
    const { result, names } = await ajax('qvStatistic/getStatistics', { quiet: true }).post<StatisticsAnswer>(query)
    return { days, result, names }
  }
  async function loadRows(from: string, to: string): Promise<RangeMetrics & Pick<StatisticsAnswer, 'names'>> {
    const hotels = quorlIDsOf(settings)
    const [hotel = ''] = hotels
    const { days, result, names } = await request(byPerson ? [hotel, hotel] : hotels, from, to)
    const rows = byPerson ? (result as Record<string, Record<string, MetricValues>>)[hotel] : result
    return { days, metrics: (rows ?? {}) as RangeMetrics['metrics'], names }
  }

  if (area && areaCompare) {
    const [now, other] = await Promise.all(
      [area, areaCompare].map(({ quorlIDs }) => request(quorlIDs, startDate, endDate, false)),
    )
    const metrics = { [area.name]: now!.result as MetricValues, [areaCompare.name]: other!.result as MetricValues }
    return { now: { days: now!.days, metrics } }
  }
  const [now, before] = await Promise.all([
    loadRows(startDate, endDate),
    startDateCompare && endDateCompare ? loadRows(startDateCompare, endDateCompare) : undefined,
  ])
  return { now, before, names: { ...before?.names, ...now.names } }
}
