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

/** Two weeks of guests, one after the other, which come round again and again. */
const round = 14

/** Who sleeps in a room from one day on, up to another: the same guests whenever one asks. */
export function staysIn(room: number, from: Day, to: Day): DemoStay[] {
  const stays: DemoStay[] = []
  for (let start = Math.floor(from / round) * round - round; start <= to; start += round) {
    const random = createRandom(room * 31 + start)
    for (let night = 0; night < round;) {
      // Now and then a room stays empty for a night.
      if (random.once(14)) night++
      const nights = Math.min(1 + random.below(4), round - night)
      const half = () => 30 * random.below(9)
      const stay: DemoStay = {
        arrival: start + night,
        departure: start + night + nights,
        eta: 13 * 60 + half(),
        etd: 8 * 60 + half(),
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
