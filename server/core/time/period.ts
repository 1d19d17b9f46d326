import { parseDay } from '../../../api/time/days.ts'
import { toUnixTime } from './localTime.ts'

/** Parses a time of the API: "@" and unix seconds, or a day with an optional local time, "24.12.2026 18:00". */
export function parseTime(text: string | null | undefined, timezone: string): number | undefined {
  const [, seconds] = /^@(\d{1,12})$/.exec(text ?? '') ?? []
  if (seconds) return Number(seconds)
  const [, date, hours = 0, minutes = 0] = /^([\d.]+)(?: (\d\d?):(\d\d)\b.*)?$/.exec(text ?? '') ?? []
  const day = parseDay(date)
  return day === undefined
    ? undefined
    : toUnixTime({ day, seconds: Number(hours) * 3600 + Number(minutes) * 60 }, timezone)
}

interface Period {
  periodStart?: string | null
  periodEnd?: string | null
}

/** Converts a period to unix seconds, from the beginning of the first day to the end of the last one. */
export function periodOf(timezone: string, { periodStart, periodEnd }: Period) {
  const lastDay = parseDay(periodEnd)
  return {
    start: parseTime(periodStart, timezone),
    end:
      lastDay === undefined ? parseTime(periodEnd, timezone) : toUnixTime({ day: lastDay + 1, seconds: 0 }, timezone),
  }
}
