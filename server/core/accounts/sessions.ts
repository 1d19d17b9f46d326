import type { Database } from '../data/database.ts'
import { day, hour, unixNow } from '../time/time.ts'
import { noteUse } from './knownDevices.ts'
import { hashOf, randomSecret } from './secrets.ts'
import { unwrittenSessions } from './unwrittenSessions.ts'

export interface Session {
  hash: string
  userID: number
  homequorlID: number
  deviceID: string
  /** Where the request comes from. */
  address: string
  lastUse: number
  /** The server does something by itself in her name: neither her device nor where she is counts. */
  isOwn?: true
}

/** Phones stay signed in; a device that was put into a drawer does not. */
const longestPause = 90 * day

export function openSession(
  db: Database,
  userID: number,
  { deviceID, appOS, webAppVersion }: { deviceID: string; appOS: string; webAppVersion: string },
): string {
  const sessionID = randomSecret()
  const session = { hash: hashOf(sessionID), userID, deviceID, appOS, webAppVersion, lastUse: unixNow() }
  const isWritten = db.whenPossible(() => {
    db.run('DELETE FROM sessions WHERE lastUse < ?', unixNow() - longestPause)
    db.insert('sessions', session)
  })
  if (!isWritten) unwrittenSessions(db).set(session.hash, { session })
  return sessionID
}

export const findSession = (db: Database, sessionID: string, address = '') =>
  sessionOfHash(db, hashOf(sessionID), address)

/** SQL for a row of "users". Whoever is dismissed has no session any more, though her phone still keeps it. */
export const worksSomewhere = "EXISTS (SELECT 1 FROM memberships WHERE userID = users.ID AND isActivated != '0')"

export function sessionOfHash(db: Database, hash: string, address: string): Session | null {
  const unwritten = unwrittenSessions(db).get(hash)
  if (unwritten)
    return unwritten.session && { ...unwritten.session, homequorlID: homeOf(db, unwritten.session), address }
  const session = db.get<Omit<Session, 'address'>>(
    `SELECT hash, userID, homequorlID, deviceID, lastUse
     FROM sessions JOIN users ON users.ID = userID WHERE hash = ? AND lastUse >= ? AND ${worksSomewhere}`,
    hash,
    unixNow() - longestPause,
  )
  if (!session) return null
  // Once an hour is exact enough, and spares the disk a write at every request.
  if (session.lastUse < unixNow() - hour) {
    db.whenPossible(() => {
      db.run('UPDATE sessions SET lastUse = ? WHERE hash = ?', unixNow(), session.hash)
      noteUse(db, session.userID, session.deviceID)
    })
  }
  return { ...session, address }
}

/** For what is made for somebody who isn't there to ask. */
export const ownSession = (db: Database, userID: number): Session => ({
  hash: '',
  userID,
  homequorlID: homeOf(db, { userID }),
  deviceID: '',
  address: '',
  lastUse: 0,
  isOwn: true,
})

const homeOf = (db: Database, { userID }: { userID: number }) =>
  db.get<{ homequorlID: number }>('SELECT homequorlID FROM users WHERE ID = ?', userID)!.homequorlID

export function endSession(db: Database, { hash }: Session) {
  const isWritten = db.whenPossible(() => db.run('DELETE FROM sessions WHERE hash = ?', hash))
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

/** Follows from the session's id, so there is nothing to store, and no other session's token fits. */
export const xsrfToken = (sessionID: string) => hashOf(`xsrf ${sessionID}`)
