import type { Database } from '../../core/data/database.ts'

/**
 * Requests and notices name appointments and tasks alike, so neither may have a number of the other. Takes so many from
 * those that a table would give next, and gives the first.
 */
export function takeNumbers(db: Database, table: 'tasks' | 'taskDays', count = 1): number {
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
