import type { Database } from './database.ts'
import { hashOf, randomSecret } from './secrets.ts'
import { day, hour, unixNow } from './time.ts'

export interface Session {
  hash: string
  userID: number
  homequorlID: number
  deviceID: string
  lastUse: number
}

/** Phones stay signed in; a device that was put into a drawer does not. */
const longestPause = 90 * day

export function openSession(
  db: Database,
  userID: number,
  device: { deviceID: string; appOS: string; webAppVersion: string },
): string {
  const sessionID = randomSecret()
  db.run('DELETE FROM sessions WHERE lastUse < ?', unixNow() - longestPause)
  db.run(
    'INSERT INTO sessions (hash, userID, deviceID, appOS, webAppVersion, lastUse) VALUES (?, ?, ?, ?, ?, ?)',
    hashOf(sessionID),
    userID,
    device.deviceID,
    device.appOS,
    device.webAppVersion,
    unixNow(),
  )
  return sessionID
}

export function findSession(db: Database, sessionID: string): Session | null {
  const session = db.get<Session>(
    `SELECT hash, userID, homequorlID, deviceID, lastUse
     FROM sessions JOIN users ON users.ID = userID WHERE hash = ? AND lastUse >= ?`,
    hashOf(sessionID),
    unixNow() - longestPause,
  )
  if (!session) return null
  // Once an hour is exact enough, and spares the disk a write at every request.
  if (session.lastUse < unixNow() - hour) {
    db.run('UPDATE sessions SET lastUse = ? WHERE hash = ?', unixNow(), session.hash)
  }
  return session
}

export const endSession = (db: Database, session: Session) =>
  db.run('DELETE FROM sessions WHERE hash = ?', session.hash)

export const endSessionsOf = (db: Database, userID: number) => db.run('DELETE FROM sessions WHERE userID = ?', userID)

/** Follows from the session's id, so there is nothing to store, and no other session's token fits. */
export const xsrfToken = (sessionID: string) => hashOf(`xsrf ${sessionID}`)
