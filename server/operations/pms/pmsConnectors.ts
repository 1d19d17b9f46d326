import type { Database } from '../../core/data/database.ts'
import { moveListGuests } from './stayLists.ts'

/** Connection to a hotel's reservation system. Each implementation stores its credentials itself. */
export interface ReservationSystem {
  /**
   * Writes new data into `stays`, and reports arrivals and departures by `recordArrival()` and `recordDeparture()`. It
   * is called again as long as it returns true, so it can update one hotel at a time.
   */
  importChanges(db: Database): boolean
}

export const pmsConnections: { systems: ReservationSystem[] } = { systems: [{ importChanges: moveListGuests }] }
