import { onResume } from '@/device/lifecycle.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import { localTime } from '@api/time/localTime.ts'
import { shallowRef, type ShallowRef } from 'vue'
import { quorls } from '../org/quorls.ts'
import { ajax } from '../requests/ajax.ts'
import { hotelTimezone } from './timeZones.ts'

/** How far this device's clock is behind the server's, in milliseconds. Clocks that are set by hand may be days off. */
let clockLagMs = 0
const msPerMinute = 60_000

const dayIn = (timezone: string): Day => localTime((Date.now() + clockLagMs) / 1000, timezone).day

/** The current day, by time zone. These refs trigger updates at midnight. */
const currentDays = new Map<string, ShallowRef<Day>>()

/** Returns the time zone of a hotel, by default of the user's home hotel. */
export const timezoneIn = (quorlID?: Id) => quorls.get()?.[quorlID ?? '']?.timezone ?? hotelTimezone()

/** Returns the current day in a hotel, by default in the user's home hotel. Reactive: changes at midnight. */
export function today(quorlID?: Id): Day {
  const timezone = timezoneIn(quorlID)
  const day = dayIn(timezone)
  if (!currentDays.has(timezone)) currentDays.set(timezone, shallowRef(day))
  void currentDays.get(timezone)!.value
  return day
}

/** Keeps `today()` up to date. */
export function followToday() {
  const updateDays = () => {
    for (const [timezone, seen] of currentDays) seen.value = dayIn(timezone)
  }
  setInterval(updateDays, msPerMinute)
  onResume(updateDays)
  ajax.interceptors.push({
    /** Every response contains the server's time. It is outdated if the browser may have cached the response. */
    reply({ headers }) {
      const lagMs = Date.parse(headers.get('Date') ?? '') - Date.now()
      const isFresh = headers.get('Cache-Control') === 'no-store'
      // Ignore small differences, since the response itself takes a moment.
      if (!isFresh || !(Math.abs(lagMs - clockLagMs) > msPerMinute)) return
      clockLagMs = lagMs
      updateDays()
    },
  })
}
