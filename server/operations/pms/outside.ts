import type { Database } from '../../core/data/database.ts'
import { moveListedGuests } from './stayLists.ts'

/** A hotel's reservation system. Whoever connects one keeps its secrets to himself. */
export interface ReservationSystem {
  /**
   * Puts what is new into `stays`, and tells with `guestCame` and `guestLeft` who comes and goes, and when. It is called
   * until it has no more news, so that it can bring those of one hotel at a time.
   */
  bringNews(db: Database): boolean
}

export const outside: { systems: ReservationSystem[] } = { systems: [{ bringNews: moveListedGuests }] }
