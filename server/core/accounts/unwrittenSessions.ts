import type { Database } from '../data/database.ts'

interface UnwrittenSession {
  /** The row to insert; null if the session has ended. */
  session: {
    hash: string
    userID: number
    deviceID: string
    appOS: string
    webAppVersion: string
    lastUse: number
  } | null
  /** Hash of the session's file token. */
  fileToken?: string
}

const sessionsOf = new WeakMap<Database, Map<string, UnwrittenSession>>()

/**
 * Sessions that began or ended while the disk was full, by the hash of their ID: users can sign in and out anyway. They
 * are kept in memory until they can be written or the server stops.
 */
export function unwrittenSessions(db: Database): Map<string, UnwrittenSession> {
  const existing = sessionsOf.get(db)
  if (existing) return existing
  const sessions = new Map<string, UnwrittenSession>()
  sessionsOf.set(db, sessions)
  return sessions
}

export function writeSessions(db: Database) {
  const sessions = unwrittenSessions(db)
  if (!sessions.size) return
  db.transaction(() => {
    for (const [hash, { session, fileToken }] of sessions) {
      if (session) db.insert('sessions', session)
      else db.run('DELETE FROM sessions WHERE hash = ?', hash)
      if (fileToken) db.insert('fileTokens', { hash: fileToken, session: hash })
    }
  })
  sessions.clear()
}
