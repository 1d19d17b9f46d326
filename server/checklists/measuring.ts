import type { Database } from '../core/database.ts'

/** What somebody read at a measuring point. */
export interface PointRead {
  assetID: number
  /** The answer, by which a corrected reading takes the place of the first one. */
  responseID: number
  quorlID: number
  userID: number
  /** Nothing when the answer was taken back. */
  value?: number
  time: number
}

/** Who keeps the readings of machines. Gives what is odd about one, in words. */
export const measuring: { follow?: (db: Database, point: PointRead) => string | undefined } = {}
