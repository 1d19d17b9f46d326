import { createHash } from 'node:crypto'
import type { Database } from './database.ts'
import { hashOf } from './secrets.ts'
import { sessionOfHash } from './sessions.ts'

/**
 * A browser opens pictures and downloads by itself, without headers, so this key stands in their addresses, where it is
 * seen more easily than a session's id. It ends with the session. Small letters and digits: the app knows it by them.
 */
export function fileToken(db: Database, sessionID: string): string {
  const token = createHash('sha256').update(`files ${sessionID}`).digest('hex')
  db.run('INSERT OR IGNORE INTO fileTokens (hash, session) VALUES (?, ?)', hashOf(token), hashOf(sessionID))
  return token
}

export function fileSession(db: Database, token: string, address: string) {
  const row = db.get<{ session: string }>('SELECT session FROM fileTokens WHERE hash = ?', hashOf(token))
  return row ? sessionOfHash(db, row.session, address) : null
}
