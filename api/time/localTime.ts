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
  const cachedFormat = formats.get(timeZone)
  if (cachedFormat) return cachedFormat
  const format = new Intl.DateTimeFormat('en-US', {
    timeZone,
    hourCycle: 'h23',
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
    second: '2-digit',
  })
  formats.set(timeZone, format)
  return format
}

/** Returns the local time as if it were UTC, in Unix seconds. */
function clockAt(time: number, timeZone: string): number {
  // Prefer Temporal: creating the first `Intl.DateTimeFormat` delays the start of the app on old phones.
  if ('Temporal' in globalThis) {
    const utcSeconds = Math.floor(time)
    const local = Temporal.Instant.fromEpochMilliseconds(utcSeconds * 1000).toZonedDateTimeISO(timeZone)
    return utcSeconds + local.offsetNanoseconds / 1e9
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
  const offsetAt = (time: number) => clockAt(time, timeZone) - time
  const withPreviousOffset = clock - offsetAt(clock - secondsPerDay)
  const withNextOffset = clock - offsetAt(clock + secondsPerDay)
  if (withPreviousOffset === withNextOffset) return withPreviousOffset

  // The clocks change around this time. If neither offset leads to it, it is skipped.
  if (clockAt(withPreviousOffset, timeZone) === clock) return withPreviousOffset
  return clockAt(withNextOffset, timeZone) === clock ? withNextOffset : withPreviousOffset
}
