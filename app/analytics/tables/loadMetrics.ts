import { ajax } from '@/core/requests/ajax.ts'
import type { Id } from '@api/common.ts'
import type { RangeMetrics } from '@api/analytics/calculateTable.ts'
import type { MetricValues, StatisticsAnswer, StatisticsQuery } from '@api/analytics/statistics.ts'
import { toTimeRange } from '../toTimeRange.ts'
import { quorlIDsOf, type TableSettings } from '@api/analytics/tableSettings.ts'

/** Loads the metrics of each hotel, of each of two clusters, or of each user of a single hotel. */
export async function loadMetrics(types: string[], settings: TableSettings, byPerson?: boolean) {
  const { startDate, endDate, startDateCompare, endDateCompare, area, areaCompare } = settings
  if (area && areaCompare) {
    const [now, other] = await Promise.all([
      requestMetrics({ quorls: area.quorlIDs, types, groupQuorls: false }, startDate, endDate),
      requestMetrics({ quorls: areaCompare.quorlIDs, types, groupQuorls: false }, startDate, endDate),
    ])
    const metrics = { [area.name]: now.result as MetricValues, [areaCompare.name]: other.result as MetricValues }
    return { now: { days: now.days, metrics } }
  }

  const quorlIDs = quorlIDsOf(settings)
  const loadRows = (from: string, to: string) =>
    byPerson ? loadMetricsOfUsers(quorlIDs[0] ?? '', types, from, to) : loadMetricsOfHotels(quorlIDs, types, from, to)
  const [now, before] = await Promise.all([
    loadRows(startDate, endDate),
    startDateCompare && endDateCompare ? loadRows(startDateCompare, endDateCompare) : undefined,
  ])
  return { now, before, names: { ...before?.names, ...now.names } }
}

type LoadedMetrics = RangeMetrics & Pick<StatisticsAnswer, 'names'>

async function loadMetricsOfHotels(quorls: Id[], types: string[], from: string, to: string): Promise<LoadedMetrics> {
  const { days, result, names } = await requestMetrics({ quorls, types, groupQuorls: true }, from, to)
  return { days, metrics: (result ?? {}) as RangeMetrics['metrics'], names }
}

async function loadMetricsOfUsers(quorlID: Id, types: string[], from: string, to: string): Promise<LoadedMetrics> {
  // The ID of the hotel is sent twice: this requests its metrics by user.
  const query = { quorls: [quorlID, quorlID], types, groupQuorls: true }
  const { days, result, names } = await requestMetrics(query, from, to)
  const metrics = (result as Record<string, RangeMetrics['metrics']>)[quorlID] ?? {}
  return { days, metrics, names }
}

/** Requests the sum of the metrics from the first to the last day, and returns it with the number of days. */
async function requestMetrics(
  { quorls, types, groupQuorls }: Pick<StatisticsQuery, 'quorls' | 'types' | 'groupQuorls'>,
  from: string,
  to: string,
) {
  const { days, ...dates } = toTimeRange(from, to)
  const query: StatisticsQuery = { quorls, types, period: 'day', sumTypes: true, groupQuorls, ...dates }
  const { result, names } = await ajax('qvStatistic/getStatistics', { quiet: true }).post<StatisticsAnswer>(query)
  return { days, result, names }
}
