import { ajax } from '@/core/requests/ajax.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import type { ActivityAnswer, ActivityQuery } from '@api/analytics/activity.ts'
import { quorlIDsOf, type TableSettings } from '@api/analytics/tableSettings.ts'
import { countsToMetrics } from './countsToMetrics.ts'

/** Returns the same time of day some days ago, in Unix seconds, regardless of daylight saving time. */
function daysAgo(days: number): number {
  const date = new Date()
  date.setDate(date.getDate() - days)
  return toSeconds(date)
}

/** Loads how many users or devices each hotel has, and how many were active recently. */
export async function loadActivity(path: string, settings: TableSettings, ...since: number[]) {
  const query: ActivityQuery = { quorls: quorlIDsOf(settings), minTime: [...since, daysAgo(30), daysAgo(7)] }
  const { result, all } = await ajax(`analytics/${path}`, { quiet: true }).post<ActivityAnswer>(query)
  return {
    now: countsToMetrics(
      result.map(({ quorlID, ...counts }) => [quorlID, counts]),
      all,
    ),
  }
}
