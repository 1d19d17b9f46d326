import type { Day } from '../../../api/time/days.ts'
import { createRandom } from '../random.ts'

export interface DemoStay {
  arrival: Day
  departure: Day
  /** Minutes after midnight. */
  eta: number
  etd: number
  adults: number
  children: number
  babies: number
}

/** Guests are generated for this many days at a time. */
const blockDays = 14

/** Returns the guests of a room between two days. They are the same in every call. */
export function generateStays(room: number, from: Day, to: Day): DemoStay[] {
  const stays: DemoStay[] = []
  for (let start = Math.floor(from / blockDays) * blockDays - blockDays; start <= to; start += blockDays) {
    const random = createRandom(room * 31 + start)
    for (let night = 0; night < blockDays;) {
      // Now and then a room stays empty for a night.
      if (random.once(14)) night++
      const nights = Math.min(1 + random.below(4), blockDays - night)
      /** Returns up to four hours, in minutes. */
      const halfHours = () => 30 * random.below(9)
      const stay: DemoStay = {
        arrival: start + night,
        departure: start + night + nights,
        eta: 13 * 60 + halfHours(),
        etd: 8 * 60 + halfHours(),
        adults: random.once(4) ? 1 : 2,
        children: random.once(6) ? 1 + random.below(2) : 0,
        babies: random.once(12) ? 1 : 0,
      }
      if (nights > 0 && stay.departure >= from && stay.arrival <= to) stays.push(stay)
      night += nights
    }
  }
  return stays
}
