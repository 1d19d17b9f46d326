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
  const session = hashOf(sessionID)
  const unwritten = unwrittenSessions(db).get(session)
  if (unwritten) unwritten.fileToken = hashOf(token)
  else {
    db.tryToWrite(() =>
      db.run('INSERT OR IGNORE INTO fileTokens (hash, session) VALUES (?, ?)', hashOf(token), session),
    )
  }
  return token
}

export function fileSession(db: Database, token: string, address: string) {
  const hash = hashOf(token)
  const session =
    db.get<{ session: string }>('SELECT session FROM fileTokens WHERE hash = ?', hash)?.session ??
    [...unwrittenSessions(db)].find(([, { fileToken }]) => fileToken === hash)?.[0]
  return session ? sessionOfHash(db, session, address) : null
}
