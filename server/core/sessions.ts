import type { Database } from './database.ts'
import { hashOf, randomSecret } from './secrets.ts'
import { day, hour, unixNow } from './time.ts'

export interface Session {
  hash: string
  userID: number
  homequorlID: number
  deviceID: string
  /** Where the request comes from. */
  address: string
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

export const findSession = (db: Database, sessionID: string, address = '') =>
  sessionOfHash(db, hashOf(sessionID), address)

export function sessionOfHash(db: Database, hash: string, address: string): Session | null {
  const session = db.get<Omit<Session, 'address'>>(
    `SELECT hash, userID, homequorlID, deviceID, lastUse
     FROM sessions JOIN users ON users.ID = userID WHERE hash = ? AND lastUse >= ?`,
    hash,
    unixNow() - longestPause,
  )
  if (!session) return null
  // Once an hour is exact enough, and spares the disk a write at every request.
  if (session.lastUse < unixNow() - hour) {
    db.run('UPDATE sessions SET lastUse = ? WHERE hash = ?', unixNow(), session.hash)
  }
  return { ...session, address }
}

export const endSession = (db: Database, session: Session) =>
  db.run('DELETE FROM sessions WHERE hash = ?', session.hash)

export const endSessionsOf = (db: Database, userID: number, except?: Session) =>
  db.run('DELETE FROM sessions WHERE userID = ? AND hash IS NOT ?', userID, except?.hash ?? null)

/** Follows from the session's id, so there is nothing to store, and no other session's token fits. */
export const xsrfToken = (sessionID: string) => hashOf(`xsrf ${sessionID}`)
