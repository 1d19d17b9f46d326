import type { FastifyRequest } from 'fastify'
import { hashOf } from '../accounts/secrets.ts'
import { unixNow } from '../time/time.ts'

export const reportSources = `
  -- A person, or a few letters that her address shares with thousands of others.
  ALTER TABLE reports ADD COLUMN source TEXT NOT NULL DEFAULT '';
  CREATE INDEX reportsBySource ON reports (kind, source);
`

/** Their table was named before the files that people take away were called reports. */
export const feedbackTable = `
  ALTER TABLE reports RENAME TO feedback;
`

const kept = 1000

/** Anybody can send errors and feedback, so only some are kept, and whoever has sent the most makes room: no flood buries the others. */
export function keepFeedback(
  { server: { db }, session, ip }: FastifyRequest,
  kind: 'error' | 'feedback',
  record: object,
) {
  db.transaction(() => {
    db.insert('feedback', {
      kind,
      userID: session?.userID ?? null,
      source: session ? String(session.userID) : hashOf(ip).slice(0, 3),
      record: JSON.stringify(record),
      createTime: unixNow(),
    })
    db.run(
      `DELETE FROM feedback WHERE ID IN (
         SELECT ID FROM feedback
         WHERE kind = ?1 AND source =
           (SELECT source FROM feedback WHERE kind = ?1 GROUP BY source ORDER BY count(*) DESC, min(ID) LIMIT 1)
         ORDER BY ID LIMIT max(0, (SELECT count(*) FROM feedback WHERE kind = ?1) - ?2))`,
      kind,
      kept,
    )
  })
}
