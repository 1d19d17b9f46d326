import type { FastifyRequest } from 'fastify'
import type { Database } from '../data/database.ts'
import { secondsPerDay, secondsPerHour, unixNow } from '../time/time.ts'
import { recordDeviceUse } from './knownDevices.ts'
import { hashOf, randomSecret } from './secrets.ts'
import { unwrittenSessions } from './unwrittenSessions.ts'

export interface Session {
  hash: string
  userID: number
  homequorlID: number
  deviceID: string
  /** IP address of the request. */
  address: string
  lastUse: number
  /** The server acts for the user without a request, so device and network aren't checked. */
  isOwn?: true
}

/** Seconds after which an unused session ends. Phones in use stay signed in, while a forgotten device doesn't. */
const maxIdleSeconds = 90 * secondsPerDay

export function createSession(
  db: Database,
  userID: number,
  { deviceID, appOS, webAppVersion }: { deviceID: string; appOS: string; webAppVersion: string },
): string {
  const sessionID = randomSecret()
  const session = { hash: hashOf(sessionID), userID, deviceID, appOS, webAppVersion, lastUse: unixNow() }
  const isWritten = db.tryToWrite(() => {
    db.run('DELETE FROM sessions WHERE lastUse < ?', unixNow() - maxIdleSeconds)
    db.insert('sessions', session)
  })
  if (!isWritten) unwrittenSessions(db).set(session.hash, { session })
  return sessionID
}

export const findSession = (db: Database, sessionID: string, address = '') =>
  sessionOfHash(db, hashOf(sessionID), address)

/**
 * Returns the session if the app itself has sent the request. Pictures and downloads are loaded by the browser, so the
 * app never sees the headers of their responses.
 */
export const sessionOfApp = ({ session, headers }: FastifyRequest) => (headers['x-si'] ? session : null)

/**
 * SQL on a row of `users`: whether the user is active in any hotel. If not, their sessions are void, even if a phone
 * still has the ID.
 */
export const isActiveUserSql = "EXISTS (SELECT 1 FROM memberships WHERE userID = users.ID AND isActivated != '0')"

export function sessionOfHash(db: Database, hash: string, address: string): Session | null {
  const unwritten = unwrittenSessions(db).get(hash)
  if (unwritten) {
    // The user has signed out, but the disk was full, so the session is still in the database.
    if (!unwritten.session) return null
    return { ...unwritten.session, homequorlID: homeQuorlOf(db, unwritten.session), address }
  }
  const session = db.get<Omit<Session, 'address'>>(
    `SELECT hash, userID, homequorlID, deviceID, lastUse
     FROM sessions JOIN users ON users.ID = userID WHERE hash = ? AND lastUse >= ? AND ${isActiveUserSql}`,
    hash,
    unixNow() - maxIdleSeconds,
  )
  if (!session) return null
  // Update `lastUse` at most once an hour, to avoid a write at every request.
  if (session.lastUse < unixNow() - secondsPerHour) {
    db.tryToWrite(() => {
      db.run('UPDATE sessions SET lastUse = ? WHERE hash = ?', unixNow(), session.hash)
      recordDeviceUse(db, session.userID, session.deviceID)
    })
  }
  return { ...session, address }
}

/** Session for what the server does on behalf of a user without a request. */
export const backgroundSession = (db: Database, userID: number): Session => ({
  hash: '',
  userID,
  homequorlID: homeQuorlOf(db, { userID }),
  deviceID: '',
  address: '',
  lastUse: 0,
  isOwn: true,
})

const homeQuorlOf = (db: Database, { userID }: { userID: number }) =>
  db.get<{ homequorlID: number }>('SELECT homequorlID FROM users WHERE ID = ?', userID)!.homequorlID

export function endSession(db: Database, { hash }: Session) {
  const isWritten = db.tryToWrite(() => db.run('DELETE FROM sessions WHERE hash = ?', hash))
  if (isWritten) unwrittenSessions(db).delete(hash)
  else unwrittenSessions(db).set(hash, { session: null })
}

export function endSessionsOf(db: Database, userID: number, except?: Session) {
  db.run('DELETE FROM sessions WHERE userID = ? AND hash IS NOT ?', userID, except?.hash ?? null)
  const unwritten = unwrittenSessions(db)
  for (const [hash, { session }] of unwritten) {
    if (session?.userID === userID && hash !== except?.hash) unwritten.delete(hash)
  }
}

/**
 * Returns the XSRF token of a session. It is derived from the session ID, so it needn't be stored, and is valid for
 * this session only.
 */
export const xsrfToken = (sessionID: string) => hashOf(`xsrf ${sessionID}`)
