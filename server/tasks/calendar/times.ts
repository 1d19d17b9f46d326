import { toUnixTime, type Day } from '../../core/time/localTime.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'

/** Start and end of an appointment as times of day in the hotel, in seconds since midnight. */
export interface Times {
  isAllDay: 0 | 1
  startSeconds: number
  endSeconds: number
  /** Number of days between the start and the end. */
  laterDays: number
}

export const timesOf = ({ isAllDay, startSeconds, endSeconds, laterDays }: Times): Times => ({
  isAllDay,
  startSeconds,
  endSeconds,
  laterDays,
})

export interface Moments {
  /** Start in the time zone of the hotel. For all-day appointments, only `startTime` and `endTime` are in UTC. */
  begins: number
  startTime: number
  endTime: number
}

/**
 * Returns the unix times of an appointment that begins on this date. All-day appointments use UTC, so that they have
 * the same date in every time zone.
 */
export function momentsOn(date: Day, times: Times, timezone: string): Moments {
  const { isAllDay, startSeconds, endSeconds, laterDays } = times
  const begins = toUnixTime({ day: date, seconds: startSeconds }, timezone)
  if (isAllDay) {
    return { begins, startTime: date * secondsPerDay, endTime: (date + laterDays) * secondsPerDay + endSeconds }
  }
  const endTime = toUnixTime({ day: date + laterDays, seconds: endSeconds }, timezone)
  // An appointment in the hour that daylight saving time skips would otherwise end before it begins.
  return { begins, startTime: begins, endTime: Math.max(endTime, begins) }
}

export const isMoved = (before: Moments, { startTime, endTime }: Moments) =>
  before.startTime !== startTime || before.endTime !== endTime

export const isOver = ({ endTime }: Moments) => endTime <= unixNow()
