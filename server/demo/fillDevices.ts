import type { Database } from '../core/data/database.ts'
import { secondsPerDay } from '../core/time/time.ts'

/** Adds a known phone for each user, and an older one for every third user. */
export function fillDevices(db: Database) {
  addDevices(db, { idleSeconds: 0, everyNthUser: 1 })
  addDevices(db, { idleSeconds: 45 * secondsPerDay, everyNthUser: 3 })
}

const addDevices = (db: Database, { idleSeconds, everyNthUser }: { idleSeconds: number; everyNthUser: number }) =>
  db.run(
    `INSERT INTO knownDevices (userID, deviceID, lastUse)
     SELECT ID, lower(hex(randomblob(16))), lastLogin - ?1 FROM users WHERE lastLogin IS NOT NULL AND ID % ?2 = 0`,
    idleSeconds,
    everyNthUser,
  )
