import type { Database } from '../../core/data/database.ts'

/**
 * Reserves `count` IDs of a table of tasks, and returns the first. Appointments use them, since requests and
 * notifications identify tasks and appointments alike: the two must never share an ID.
 */
export function reserveIDs(db: Database, table: 'tasks' | 'taskDays', count = 1): number {
  db.run(
    `INSERT INTO sqlite_sequence (name, seq)
     SELECT ?1, 0 WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = ?1)`,
    table,
  )
  const { last } = db.get<{ last: number }>(
    'UPDATE sqlite_sequence SET seq = seq + ? WHERE name = ? RETURNING seq AS last',
    count,
    table,
  )!
  return last - count + 1
}
