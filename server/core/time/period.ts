import { parseDay } from '../../../api/time/days.ts'
import { HttpError } from '../httpError.ts'
import { toUnixTime } from './localTime.ts'

/** Parses a time of the API: "@" and unix seconds, or a day with an optional local time, "24.12.2026 18:00". */
export function parseTime(text: string | null | undefined, timezone: string): number | undefined {
  const [, unixSeconds] = /^@(\d{1,12})$/.exec(text ?? '') ?? []
  if (unixSeconds) return Number(unixSeconds)
  const [, date, hours = 0, minutes = 0] = /^([\d.]+)(?: (\d\d?):(\d\d)\b.*)?$/.exec(text ?? '') ?? []
  const day = parseDay(date)
  if (day === undefined) return undefined
  const seconds = Number(hours) * 3600 + Number(minutes) * 60
  return toUnixTime({ day, seconds }, timezone)
}

/** Like `parseTime`, but throws if the text is missing or no valid time. */
export function requireTime(text: string | null | undefined, timezone: string): number {
  const time = parseTime(text, timezone)
  if (time === undefined) throw new HttpError(400, 'Please enter a valid date')
  return time
}

interface Period {
  periodStart?: string | null
  periodEnd?: string | null
}

/** Converts a period to unix seconds, from the beginning of the first day to the end of the last one. */
export function periodOf(timezone: string, { periodStart, periodEnd }: Period) {
  const start = parseTime(periodStart, timezone)
  const lastDay = parseDay(periodEnd)
  // The end may also be a time, such as "24.12.2026 18:00".
  if (lastDay === undefined) return { start, end: parseTime(periodEnd, timezone) }
  return { start, end: toUnixTime({ day: lastDay + 1, seconds: 0 }, timezone) }
}
