import type { Database } from '../data/database.ts'

interface Unwritten {
  /** Its row; null when it has ended. */
  session: {
    hash: string
    userID: number
    deviceID: string
    appOS: string
    webAppVersion: string
    lastUse: number
  } | null
  /** The hash of its key to files. */
  fileToken?: string
}

const sessionsOf = new WeakMap<Database, Map<string, Unwritten>>()

/**
 * People sign in and out although the disk is full. By the hash of their ids, these are the sessions that began or ended
 * meanwhile. They are known until the server stops, or until there is room for them.
 */
export function unwrittenSessions(db: Database): Map<string, Unwritten> {
  let sessions = sessionsOf.get(db)
  if (!sessions) sessionsOf.set(db, (sessions = new Map()))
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
