import type { FastifyRequest } from 'fastify'
import { hashOf } from './secrets.ts'
import { unixNow } from './time.ts'

export const reportSources = `
  -- A person, or a few letters that her address shares with thousands of others.
  ALTER TABLE reports ADD COLUMN source TEXT NOT NULL DEFAULT '';
  CREATE INDEX reportsBySource ON reports (kind, source);
`

const kept = 1000

/** Anybody can send reports, so only some are kept, and whoever has sent the most makes room: no flood buries the others. */
export function keepReport(
  { server: { db }, session, ip }: FastifyRequest,
  kind: 'error' | 'feedback',
  record: object,
) {
  db.transaction(() => {
    db.insert('reports', {
      kind,
      userID: session?.userID ?? null,
      source: session ? String(session.userID) : hashOf(ip).slice(0, 3),
      record: JSON.stringify(record),
      createTime: unixNow(),
    })
    db.run(
      `DELETE FROM reports WHERE ID IN (
         SELECT ID FROM reports
         WHERE kind = ?1 AND source =
           (SELECT source FROM reports WHERE kind = ?1 GROUP BY source ORDER BY count(*) DESC, min(ID) LIMIT 1)
         ORDER BY ID LIMIT max(0, (SELECT count(*) FROM reports WHERE kind = ?1) - ?2))`,
      kind,
      kept,
    )
  })
}
