import { ajax } from '@/core/requests/ajax.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { onDay } from '@/core/time/dates.ts'
import { today } from '@/core/time/today.ts'
import type { Id } from '@api/common.ts'
import type { Figures, StatisticsAnswer, StatisticsQuery } from '@api/figures/statistics.ts'
import { shallowRef } from 'vue'

/** How many rooms each hotel had yesterday. Whoever chooses a hotel can do without. */
export const roomCounts = shallowRef<Record<string, number>>({})

export async function readRoomCounts(quorls: Id[]) {
  const query: StatisticsQuery = {
    quorls,
    types: ['numTotalRooms'],
    period: 'day',
    sumTypes: true,
    groupQuorls: true,
    minDate: toSeconds(onDay(today() - 1)),
    maxDate: toSeconds(onDay(today())) - 1,
  }
  const { result } = await ajax('qvStatistic/getStatistics').post<StatisticsAnswer>(query, false)
  roomCounts.value = Object.fromEntries(
    Object.entries(result as Record<string, Figures>).map(([ID, { numTotalRooms }]) => [ID, Number(numTotalRooms)]),
  )
}
