import { hotelTimezone } from '@/core/timeZones/timeZones.ts'
import { parseDay } from '@api/time/days.ts'
import { toUnixTime } from '@api/time/localTime.ts'

const lastSecond = 86_399

/**
 * Returns the time range of a request: from midnight of the first day to the end of the last, in the hotel's time zone.
 */
export function toTimeRange(startDate: string, endDate: string) {
  const [first = 0, last = 0] = [parseDay(startDate), parseDay(endDate)]
  const zone = hotelTimezone()
  return {
    days: last - first + 1,
    minDate: toUnixTime({ day: first, seconds: 0 }, zone),
    maxDate: toUnixTime({ day: last, seconds: lastSecond }, zone),
  }
}
