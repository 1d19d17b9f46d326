import { resumes } from '@/device/lifecycle.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import { localTime } from '@api/time/localTime.ts'
import { shallowRef, type ShallowRef } from 'vue'
import { quorls } from '../house/quorls.ts'
import { ajax } from '../requests/ajax.ts'
import { hotelTimezone } from './timeZones.ts'

/** By how many milliseconds this device's clock is slow: some are set by hand, and days off. */
let behind = 0
const minute = 60_000

const dayIn = (timezone: string): Day => localTime((Date.now() + behind) / 1000, timezone).day

/** By time zone: in each of them a new day begins at another moment. */
const lastSeen = new Map<string, ShallowRef<Day>>()

/** That of the person's hotel, or of the one named. */
export const timezoneIn = (quorlID?: Id) => quorls.get()?.[quorlID ?? '']?.timezone ?? hotelTimezone()

/** The day that it is in the person's hotel, or in the one named. What is drawn by it follows over midnight. */
export function today(quorlID?: Id): Day {
  const timezone = timezoneIn(quorlID)
  const day = dayIn(timezone)
  if (!lastSeen.has(timezone)) lastSeen.set(timezone, shallowRef(day))
  void lastSeen.get(timezone)!.value
  return day
}

/** Tells those who draw by the day when a new one begins. */
export function followToday() {
  const look = () => {
    for (const [timezone, seen] of lastSeen) seen.value = dayIn(timezone)
  }
  setInterval(look, minute)
  resumes(look)
  ajax.interceptors.push({
    /** Each answer tells the server's time; one that the browser may have kept tells an older one. */
    reply({ headers }) {
      const slow = Date.parse(headers.get('Date') ?? '') - Date.now()
      const isFresh = headers.get('Cache-Control') === 'no-store'
      // An answer takes a moment itself.
      if (!isFresh || !(Math.abs(slow - behind) > minute)) return
      behind = slow
      look()
    },
  })
}
