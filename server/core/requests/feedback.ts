import type { FastifyRequest } from 'fastify'
import { hashOf } from '../accounts/secrets.ts'
import { day, unixNow } from '../time/time.ts'

export const reportSources = `
  -- A person, or a few letters that her address shares with thousands of others.
  ALTER TABLE reports ADD COLUMN source TEXT NOT NULL DEFAULT '';
  CREATE INDEX reportsBySource ON reports (kind, source);
`

/** Their table was named before the files that people take away were called reports. */
export const feedbackTable = `
  ALTER TABLE reports RENAME TO feedback;
`

/** Who has sent how many is counted each time, and what was sent can be long. */
export const feedbackBySource = `
  DROP INDEX reportsBySource;
  CREATE INDEX feedbackBySource ON feedback (kind, source, createTime);
`

const kept = 1000
/** So many from each sender stand in the log of a day. */
const told = 20

/**
 * For whoever looks after the server, in its log. Anybody can send errors and feedback, so only some are kept and told,
 * and whoever has sent the most makes room: no flood buries the others.
 */
export function keepFeedback(
  { server: { db }, session, ip, log }: FastifyRequest,
  kind: 'error' | 'feedback',
  record: object,
) {
  const userID = session?.userID ?? null
  const source = session ? String(userID) : hashOf(ip).slice(0, 3)
  db.transaction(() => {
    db.insert('feedback', { kind, userID, source, record: JSON.stringify(record), createTime: unixNow() })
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
  const { own, all } = db.get<{ own: number; all: number }>(
    `SELECT max(iif(source = ?2, count, 0)) AS own, sum(min(count, ?3)) AS "all"
     FROM (SELECT source, count(*) AS count FROM feedback WHERE kind = ?1 AND createTime > ?4 GROUP BY source)`,
    kind,
    source,
    told,
    unixNow() - day,
  )!
  if (own <= told && all < kept) log.warn({ userID, record }, kind === 'error' ? 'An error in the app' : 'Feedback')
}
