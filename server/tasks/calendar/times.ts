import { momentOf, type Day } from '../../core/time/localTime.ts'
import { day as secondsOfDay, unixNow } from '../../core/time/time.ts'

/** By the clocks of the hotel, in seconds since midnight. */
export interface Times {
  isAllDay: 0 | 1
  startSeconds: number
  endSeconds: number
  /** It ends so many days after it begins. */
  laterDays: number
}

export const timesOf = ({ isAllDay, startSeconds, endSeconds, laterDays }: Times): Times => ({
  isAllDay,
  startSeconds,
  endSeconds,
  laterDays,
})

export interface Moments {
  /** In the hotel, also for what lasts all day. */
  begins: number
  startTime: number
  endTime: number
}

/** When an appointment is, if it begins on this day. All-day ones are dates, the same wherever somebody looks. */
export function momentsOn(date: Day, times: Times, timezone: string): Moments {
  const { isAllDay, startSeconds, endSeconds, laterDays } = times
  const begins = momentOf({ day: date, seconds: startSeconds }, timezone)
  if (isAllDay) {
    return { begins, startTime: date * secondsOfDay, endTime: (date + laterDays) * secondsOfDay + endSeconds }
  }
  const endTime = momentOf({ day: date + laterDays, seconds: endSeconds }, timezone)
  // The hour that is skipped in spring may have been all there was.
  return { begins, startTime: begins, endTime: Math.max(endTime, begins) }
}

export const isMoved = (before: Moments, { startTime, endTime }: Moments) =>
  before.startTime !== startTime || before.endTime !== endTime

export const isOver = ({ endTime }: Moments) => endTime <= unixNow()
