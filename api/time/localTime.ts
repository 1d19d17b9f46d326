import type { Day } from './days.ts'

/** What clocks in some place show at a moment. */
export interface LocalTime {
  day: Day
  /** Since midnight. */
  seconds: number
}

const secondsOfDay = 86_400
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

/** The clock's reading as if it were UTC, in unix seconds. */
function clockAt(time: number, timeZone: string): number {
  // Where it exists: the first format of a page holds up an old phone's start.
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
  const day = Math.floor(clock / secondsOfDay)
  return { day, seconds: clock - day * secondsOfDay }
}

/** The moment at which clocks show this: the first one, where an hour comes twice. A skipped hour becomes the next. */
export function momentOf({ day, seconds }: LocalTime, timeZone: string): number {
  const clock = day * secondsOfDay + seconds
  /** Where clocks still went, or already go, as on the day before or after. */
  const asOn = (other: number) => clock - (clockAt(other, timeZone) - other)
  const [before, after] = [asOn(clock - secondsOfDay), asOn(clock + secondsOfDay)]
  if (before === after) return before
  return clockAt(before, timeZone) !== clock && clockAt(after, timeZone) === clock ? after : before
}
