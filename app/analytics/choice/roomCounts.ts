/*
 * Fetches the number of rooms of each hotel in the background and hands out what is known so far.
 * `roomCounts` never waits: it returns an empty record until `read` has filled `known`. As that is
 * a ref, a computed value that called `roomCounts` is worked out again once the numbers arrive.
 */
import { ajax } from '@/core/requests/ajax.ts'
import { today } from '@/core/timeZones/today.ts'
import { whenIdle } from '@/core/whenIdle.ts'
import type { Id } from '@api/common.ts'
import type { Figures, StatisticsAnswer, StatisticsQuery } from '@api/analytics/statistics.ts'
import { stretchOf } from '@api/analytics/stretches.ts'
import { shallowRef } from 'vue'
import { askedDays } from '../askedDays.ts'
import { figures } from '../openFigures.ts'

const known = shallowRef<Record<string, number>>({})
/**
 * Set before the request is even scheduled, so that repeated calls don't send another. A failure
 * resets it, and the next call tries again.
 */
let isAsked = false

async function read(quorls: Id[]) {
  const yesterday = stretchOf('day', today() - 1)
  const { minDate, maxDate } = askedDays(yesterday, yesterday)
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
  const rows = Object.entries(result as Record<string, Figures>)
  // The record is replaced as a whole, since a shallow ref doesn't notice changes inside it.
  known.value = Object.fromEntries(rows.map(([ID, { numTotalRooms }]) => [ID, Number(numTotalRooms)]))
}

/** How many rooms each hotel had yesterday, once that is known. Whoever chooses a hotel can do without. */
export function roomCounts(): Record<string, number> {
  const hotels = figures.hotels('housekeeping')
  if (!isAsked && hotels.length > 1) {
    isAsked = true
    void whenIdle(() => read(hotels.map(({ ID }) => ID)).catch(() => (isAsked = false)))
  }
  return known.value
}
