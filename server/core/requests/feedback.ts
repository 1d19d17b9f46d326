import type { FastifyRequest } from 'fastify'
import { hashOf } from '../accounts/secrets.ts'
import { secondsPerDay, unixNow } from '../time/time.ts'

export const addReportSource = `
  -- A user ID, or a short hash of the IP address that thousands of others share.
  ALTER TABLE reports ADD COLUMN source TEXT NOT NULL DEFAULT '';
  CREATE INDEX reportsBySource ON reports (kind, source);
`

/** Migration: renames the table, since exported files are called reports now. */
export const renameReportsToFeedback = `
  ALTER TABLE reports RENAME TO feedback;
`

/** Migration: this index counts the entries of a sender without reading the long records. */
export const indexFeedbackBySource = `
  DROP INDEX reportsBySource;
  CREATE INDEX feedbackBySource ON feedback (kind, source, createTime);
`

const maxStoredPerKind = 1000
/** Maximum number of entries per sender and day that are also written to the log. */
const maxLoggedPerSender = 20

/**
 * Stores an error or feedback of the app, and logs it for the administrator. Anyone can send these, so their number is
 * limited. When the limit is reached, the sender with the most entries loses the oldest one: a flood doesn't displace
 * the entries of others.
 */
export function storeFeedback(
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
      maxStoredPerKind,
    )
  })
  const { own: countOfSender, all: countOfAll } = db.get<{ own: number; all: number }>(
    `SELECT max(iif(source = ?2, count, 0)) AS own, sum(min(count, ?3)) AS "all"
     FROM (SELECT source, count(*) AS count FROM feedback WHERE kind = ?1 AND createTime > ?4 GROUP BY source)`,
    kind,
    source,
    maxLoggedPerSender,
    unixNow() - secondsPerDay,
  )!
  if (countOfSender > maxLoggedPerSender || countOfAll >= maxStoredPerKind) return
  log.warn({ userID, record }, kind === 'error' ? 'An error in the app' : 'Feedback')
}
