import type { SQLInputValue } from 'node:sqlite'
import type { Database } from '../core/data/database.ts'

export type Row = Record<string, SQLInputValue>

const atOnce = 50

/**
 * Many rows with few statements. Tables and columns are words of this folder, never what somebody sent; all rows have the
 * same columns.
 */
export function insertAll(db: Database, table: string, rows: Row[]) {
  for (let start = 0; start < rows.length; start += atOnce) {
    const part = rows.slice(start, start + atOnce)
    const columns = Object.keys(part[0]!)
    const places = `(${columns.map(() => '?').join()})`
    db.run(
      `INSERT INTO ${table} (${columns.join()}) VALUES ${part.map(() => places).join()}`,
      ...part.flatMap(row => Object.values(row)),
    )
  }
}

/** To sort all rows once at the end is faster than to find each one's place. */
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
 * What happened is shown by its ids, the newest first. This puts the ids in order for work that tells of one thing after
 * the other, each at its own time.
 */
export function inOrderOfTime(db: Database, work: () => void) {
  const tables = ['activities', 'notifications']
  const lastID = (table: string) => db.get<{ ID: number }>(`SELECT coalesce(max(ID), 0) AS ID FROM ${table}`)!.ID
  const before = tables.map(lastID)
  work()
  tables.forEach((table, at) => {
    const columns = db
      .all<{ name: string }>("SELECT name FROM pragma_table_info(?) WHERE name != 'ID'", table)
      .map(({ name }) => name)
      .join()
    const last = lastID(table)
    db.run(
      `INSERT INTO ${table} (${columns}) SELECT ${columns} FROM ${table} WHERE ID > ? ORDER BY timestamp, ID`,
      before[at]!,
    )
    db.run(`DELETE FROM ${table} WHERE ID > ? AND ID <= ?`, before[at]!, last)
  })
}
