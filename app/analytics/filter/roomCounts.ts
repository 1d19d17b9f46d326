/*
 * Fetches room counts in the background and shares them through a module-level ref. The first call
 * with several hotels schedules the request and returns an empty record. Once the answer arrives,
 * replacing the ref's value makes computed values that read it run again.
 */
import { ajax } from '@/core/requests/ajax.ts'
import { today } from '@/core/timeZones/today.ts'
import { whenIdle } from '@/core/whenIdle.ts'
import type { Id } from '@api/common.ts'
import type { MetricValues, StatisticsAnswer, StatisticsQuery } from '@api/analytics/statistics.ts'
import { timeBucketOf } from '@api/analytics/timeBuckets.ts'
import { shallowRef } from 'vue'
import { toTimeRange } from '../toTimeRange.ts'
import { analyticsAccess } from '../analyticsAccess.ts'

const countsByHotel = shallowRef<Record<string, number>>({})
let isRequested = false

async function loadCounts(quorls: Id[]) {
  // The same day serves as both ends of the range.
  const yesterday = timeBucketOf('day', today() - 1)
  const { minDate, maxDate } = toTimeRange(yesterday, yesterday)
  const query: StatisticsQuery = {
    quorls,
    types: ['numTotalRooms'],
    period: 'day',
    sumTypes: true,
    groupQuorls: true,
    minDate,
    maxDate,
  }
  const { result } = await ajax('qvStatistic/getStatistics', { quiet: true }).post<StatisticsAnswer>(query)
  const rows = Object.entries(result as Record<string, MetricValues>)
  countsByHotel.value = Object.fromEntries(rows.map(([ID, { numTotalRooms }]) => [ID, Number(numTotalRooms)]))
}

/** Returns yesterday's number of rooms by hotel ID. Empty until loaded: at first, hotels are listed without it. */
export function roomCounts(): Record<string, number> {
  const hotels = analyticsAccess.hotels('housekeeping')
  if (!isRequested && hotels.length > 1) {
    isRequested = true
    // The flag is already set during the idle wait, so further calls start no second request. A
    // failure clears it, and the next call tries again.
    void whenIdle(() => loadCounts(hotels.map(({ ID }) => ID)).catch(() => (isRequested = false)))
  }
  return countsByHotel.value
}
