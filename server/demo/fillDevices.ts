import type { Database } from '../core/data/database.ts'
import { secondsPerDay } from '../core/time/time.ts'

/** Adds a known phone for each user, and an older one for every third user. */
export function fillDevices(db: Database) {
  for (const [pause, people] of [
    [0, 1],
    [45 * secondsPerDay, 3],
  ] as const) {
    db.run(
      `INSERT INTO knownDevices (userID, deviceID, lastUse)
       SELECT ID, lower(hex(randomblob(16))), lastLogin - ?1 FROM users WHERE lastLogin IS NOT NULL AND ID % ?2 = 0`,
      pause,
      people,
    )
  }
}
