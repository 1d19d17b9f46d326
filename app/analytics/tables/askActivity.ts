import { ajax } from '@/core/requests/ajax.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import type { ActivityAnswer, ActivityQuery } from '@api/analytics/activity.ts'
import { hotelsOf, type TableSettings } from '@api/analytics/tableSettings.ts'
import { asFigures } from './asFigures.ts'

/** The same time of day, whatever the clocks did in between. */
function daysAgo(days: number): number {
  const date = new Date()
  date.setDate(date.getDate() - days)
  return toSeconds(date)
}

/** How many people, or devices, each hotel reaches: now, and of late. */
export async function askActivity(path: string, settings: TableSettings, ...since: number[]) {
  const query: ActivityQuery = { quorls: hotelsOf(settings), minTime: [...since, daysAgo(30), daysAgo(7)] }
  const { result, all } = await ajax(`analytics/${path}`, { quiet: true }).post<ActivityAnswer>(query)
  return {
    now: asFigures(
      result.map(({ quorlID, ...counts }) => [quorlID, counts]),
      all,
    ),
  }
}
