import type { Database } from '../data/database.ts'
import { secondsPerDay, unixNow } from '../time/time.ts'

export const knownDevicesTable = `
  -- Devices that users have signed in with.
  CREATE TABLE knownDevices (
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    deviceID TEXT NOT NULL,
    lastUse INTEGER NOT NULL,
    PRIMARY KEY (userID, deviceID)
  ) STRICT, WITHOUT ROWID;
  INSERT INTO knownDevices SELECT userID, deviceID, max(lastUse) FROM sessions WHERE deviceID != '' GROUP BY 1, 2;
`

/** Browsers keep a device ID for 400 days at most. */
const maxIdleSeconds = 400 * secondsPerDay

export function rememberDevice(db: Database, userID: number, deviceID: string) {
  if (!deviceID) return
  db.run('DELETE FROM knownDevices WHERE userID = ? AND lastUse < ?', userID, unixNow() - maxIdleSeconds)
  db.run(
    'INSERT OR REPLACE INTO knownDevices (userID, deviceID, lastUse) VALUES (?, ?, ?)',
    userID,
    deviceID,
    unixNow(),
  )
}

/** Records when a user last used a device. The session stores this, too, but is deleted earlier. */
export const recordDeviceUse = (db: Database, userID: number, deviceID: string) =>
  db.run('UPDATE knownDevices SET lastUse = ? WHERE userID = ? AND deviceID = ?', unixNow(), userID, deviceID)

/** Whether the user with this login has signed in on this device before. */
export const isKnownDevice = (db: Database, login: string, deviceID: string): boolean =>
  !!db.get(
    'SELECT 1 FROM users JOIN knownDevices ON userID = users.ID WHERE login = ? AND deviceID = ?',
    login,
    deviceID,
  )
