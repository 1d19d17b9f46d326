import { createHash } from 'node:crypto'
import type { Database } from '../data/database.ts'
import { hashOf } from './secrets.ts'
import { sessionOfHash } from './sessions.ts'
import { unwrittenSessions } from './unwrittenSessions.ts'

/**
 * Token in the URLs of pictures and downloads, which browsers load without the session header. URLs leak more easily
 * than headers, so this isn't the session ID. It expires with the session. The app recognises it by its format:
 * lowercase hexadecimal digits.
 */
export function fileToken(db: Database, sessionID: string): string {
  const token = createHash('sha256').update(`files ${sessionID}`).digest('hex')
  const sessionHash = hashOf(sessionID)
  const unwritten = unwrittenSessions(db).get(sessionHash)
  if (unwritten) {
    unwritten.fileToken = hashOf(token)
    return token
  }
  db.tryToWrite(() =>
    db.run('INSERT OR IGNORE INTO fileTokens (hash, session) VALUES (?, ?)', hashOf(token), sessionHash),
  )
  return token
}

/** Returns the session that a file token belongs to. */
export function fileSession(db: Database, token: string, address: string) {
  const tokenHash = hashOf(token)
  const stored = db.get<{ session: string }>('SELECT session FROM fileTokens WHERE hash = ?', tokenHash)
  if (stored) return sessionOfHash(db, stored.session, address)
  for (const [sessionHash, { fileToken }] of unwrittenSessions(db)) {
    if (fileToken === tokenHash) return sessionOfHash(db, sessionHash, address)
  }
  return null
}
