import type { Database } from './database.ts'
import type { Session } from './sessions.ts'
import { unixNow } from './time.ts'

/** Anybody can send reports, so only the newest are kept. */
const kept = 1000

export function keepReport(db: Database, kind: 'error' | 'feedback', session: Session | null, record: unknown) {
  db.transaction(() => {
    db.run(
      'INSERT INTO reports (kind, userID, record, createTime) VALUES (?, ?, ?, ?)',
      kind,
      session?.userID ?? null,
      JSON.stringify(record),
      unixNow(),
    )
    db.run(
      'DELETE FROM reports WHERE kind = ?1 AND ID <= (SELECT ID FROM reports WHERE kind = ?1 ORDER BY ID DESC LIMIT 1 OFFSET ?2)',
      kind,
      kept,
    )
  })
}
