import { resumes } from '@/device/lifecycle.ts'
import type { Day } from '@api/days.ts'
import { localTime } from '@api/localTime.ts'
import { shallowRef } from 'vue'
import { hotelTimezone } from './timeZones.ts'

const dayNow = (): Day => localTime(Date.now() / 1000, hotelTimezone()).day

const lastSeen = shallowRef<Day>()

/** The day that it is in the person's hotel. What is drawn by it follows over midnight. */
export function today(): Day {
  void lastSeen.value
  return dayNow()
}

/** Tells those who draw by the day when a new one begins. */
export function followToday() {
  const look = () => void (lastSeen.value = dayNow())
  setInterval(look, 60_000)
  resumes(look)
}
