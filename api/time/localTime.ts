import type { Day } from './days.ts'

/** Date and time in a time zone. */
export interface LocalTime {
  day: Day
  /** Seconds since local midnight. */
  seconds: number
}

const secondsPerDay = 86_400
const formats = new Map<string, Intl.DateTimeFormat>()

function formatOf(timeZone: string): Intl.DateTimeFormat {
  let format = formats.get(timeZone)
  if (!format) {
    const parts = { year: 'numeric', month: '2-digit', day: '2-digit', hour: '2-digit', minute: '2-digit' } as const
    format = new Intl.DateTimeFormat('en-US', { timeZone, hourCycle: 'h23', ...parts, second: '2-digit' })
    formats.set(timeZone, format)
  }
  return format
}

/** Returns the local time as if it were UTC, in Unix seconds. */
function clockAt(time: number, timeZone: string): number {
  // Prefer Temporal: creating the first `Intl.DateTimeFormat` delays the start of the app on old phones.
  if ('Temporal' in globalThis) {
    const second = Math.floor(time)
    const there = Temporal.Instant.fromEpochMilliseconds(second * 1000).toZonedDateTimeISO(timeZone)
    return second + there.offsetNanoseconds / 1e9
  }
  const [month, day, year, hour, minute, second] = formatOf(timeZone)
    .format(time * 1000)
    .match(/\d+/g)!
    .map(Number) as [number, number, number, number, number, number]
  return Date.UTC(year, month - 1, day, hour, minute, second) / 1000
}

export function localTime(time: number, timeZone: string): LocalTime {
  const clock = clockAt(time, timeZone)
  const day = Math.floor(clock / secondsPerDay)
  return { day, seconds: clock - day * secondsPerDay }
}

/**
 * Converts a local time to Unix seconds. If it occurs twice, because clocks go back, the first one counts. If it is
 * skipped, it becomes the next hour.
 */
export function toUnixTime({ day, seconds }: LocalTime, timeZone: string): number {
  const clock = day * secondsPerDay + seconds
  /** Converts with the UTC offset that applies at another time. */
  const withOffsetAt = (other: number) => clock - (clockAt(other, timeZone) - other)
  const [before, after] = [withOffsetAt(clock - secondsPerDay), withOffsetAt(clock + secondsPerDay)]
  if (before === after) return before
  return clockAt(before, timeZone) !== clock && clockAt(after, timeZone) === clock ? after : before
}
