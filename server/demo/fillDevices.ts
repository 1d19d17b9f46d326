import type { Database } from '../core/data/database.ts'
import { day } from '../core/time/time.ts'

/** Everybody signs in with a phone, and every third has put an older one into a drawer. */
export function fillDevices(db: Database) {
  for (const [pause, people] of [
    [0, 1],
    [45 * day, 3],
  ] as const) {
    db.run(
      `INSERT INTO knownDevices (userID, deviceID, lastUse)
       SELECT ID, lower(hex(randomblob(16))), lastLogin - ?1 FROM users WHERE lastLogin IS NOT NULL AND ID % ?2 = 0`,
      pause,
      people,
    )
  }
}
