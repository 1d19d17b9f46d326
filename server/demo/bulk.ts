import type { SQLInputValue } from 'node:sqlite'
import type { Database } from '../core/data/database.ts'

export type Row = Record<string, SQLInputValue>

const batchSize = 50

/**
 * Inserts many rows with few statements. All rows have the same columns. The names of table and columns aren't escaped,
 * so they must never come from a request.
 */
export function insertAll(db: Database, table: string, rows: Row[]) {
  for (let start = 0; start < rows.length; start += batchSize) {
    const batch = rows.slice(start, start + batchSize)
    const columns = Object.keys(batch[0]!)
    const placeholders = `(${columns.map(() => '?').join()})`
    db.run(
      `INSERT INTO ${table} (${columns.join()}) VALUES ${batch.map(() => placeholders).join()}`,
      ...batch.flatMap(row => Object.values(row)),
    )
  }
}

/** Runs `work` without the indexes of these tables: creating them once at the end is faster. */
export function withoutIndexes(db: Database, tables: string[], work: () => void) {
  const indexes = db.all<{ name: string; sql: string }>(
    `SELECT name, sql FROM sqlite_schema
     WHERE type = 'index' AND sql IS NOT NULL AND tbl_name IN (SELECT value FROM json_each(?))`,
    JSON.stringify(tables),
  )
  for (const { name } of indexes) db.run(`DROP INDEX ${name}`)
  work()
  for (const { sql } of indexes) db.run(sql)
}

/**
 * Sorts the activities and notifications that `work` adds by their time. The app shows them in the order of their IDs.
 */
export function sortNewRowsByTime(db: Database, work: () => void) {
  const lastActivity = lastIDOf(db, 'activities')
  const lastNotification = lastIDOf(db, 'notifications')
  work()
  sortRowsAfter(db, 'activities', lastActivity)
  sortRowsAfter(db, 'notifications', lastNotification)
}

const lastIDOf = (db: Database, table: string) =>
  db.get<{ ID: number }>(`SELECT coalesce(max(ID), 0) AS ID FROM ${table}`)!.ID

/** Inserts the rows with higher IDs than this one again, sorted by time, and deletes the unsorted ones. */
function sortRowsAfter(db: Database, table: string, ID: number) {
  const rows = db.all<{ name: string }>("SELECT name FROM pragma_table_info(?) WHERE name != 'ID'", table)
  const columns = rows.map(({ name }) => name).join()
  const lastUnsortedID = lastIDOf(db, table)
  db.run(`INSERT INTO ${table} (${columns}) SELECT ${columns} FROM ${table} WHERE ID > ? ORDER BY timestamp, ID`, ID)
  db.run(`DELETE FROM ${table} WHERE ID > ? AND ID <= ?`, ID, lastUnsortedID)
}
