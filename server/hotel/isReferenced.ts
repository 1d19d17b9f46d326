import type { Database } from '../core/data/database.ts'

/**
 * Whether a row of another table refers to this one. Tables in `own` don't count: their rows only describe this one,
 * and are deleted with it.
 */
export function isReferenced(db: Database, table: string, ID: number, own: string[]): boolean {
  const columns = db.all<{ from: string; column: string }>(
    `SELECT tables.name AS "from", keys."from" AS column
     FROM sqlite_schema AS tables, pragma_foreign_key_list(tables.name) AS keys
     WHERE tables.type = 'table' AND keys."table" = ?`,
    table,
  )
  return columns.some(
    ({ from, column }) => !own.includes(from) && db.get(`SELECT 1 FROM "${from}" WHERE "${column}" = ? LIMIT 1`, ID),
  )
}
