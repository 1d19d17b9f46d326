import type { Database } from '../core/data/database.ts'

export type Row = Record<string, unknown>

/** Tables that everybody can read. */
export const publicTables = ['quorls', 'tipps']
/** Tables that all members of a hotel can read. */
export const memberTables = [
  ...publicTables,
  'users',
  'memberships',
  'groups',
  'treeNodes',
  'customFields',
  'dataTypes',
  'metaTypes',
]
/** Internal tables without secrets. Any user's request may change them, so they aren't checked. */
const internalTables = [
  'noticesEndedUntil',
  'notificationChanges',
  'orphanFiles',
  'pushedUntil',
  'remindedUntil',
  'staleNames',
]

const tablesOf = (db: Database): string[] =>
  db
    .all<{ name: string }>(
      `SELECT name FROM sqlite_schema
       WHERE type = 'table' AND name NOT LIKE 'sqlite%' AND name NOT LIKE 'search%'
         AND name NOT IN (SELECT value FROM json_each(?))`,
      JSON.stringify(internalTables),
    )
    .map(({ name }) => name)

export const secretOfEntries = 'secret of an entry'
export const secretOfDirectory = 'secret of the directory'

/** Adds a marker to all texts that users have written, so that they are recognized in responses. */
export function markTexts(db: Database) {
  for (const table of tablesOf(db)) {
    if (publicTables.includes(table)) continue
    const secret = memberTables.includes(table) ? secretOfDirectory : secretOfEntries
    for (const { name } of db.all<{ name: string }>(`PRAGMA table_info(${table})`)) {
      if (!/^(title|text|name|quest|comment|result|notes|tags)$/.test(name)) continue
      db.run(`UPDATE ${table} SET ${name} = ${name} || ' ${secret}' WHERE ${name} NOT IN ('', 'Admin', 'MainAdmin')`)
    }
  }
}

interface ForeignKey {
  /** The column with the reference. */
  from: string
  /** The table to which it refers. */
  table: string
}

/** Returns the rows of a table by their content, so that a changed row is missing. */
const rowsOf = (db: Database, table: string) =>
  new Map(db.all<Row>(`SELECT * FROM ${table}`).map(row => [JSON.stringify(row), row]))

const entryOf = ({ kind, entryID }: Row) => `${String(kind)} ${String(entryID)}`

/**
 * Remembers all rows. The returned function lists the damage that a user has done since then: changed rows of other
 * users, and new rows that refer to rows of other users, unless those are in a table that this user can read.
 */
export function rememberRows(db: Database) {
  const rowsBefore = new Map<string, Map<string, Row>>()
  const foreignKeys = new Map<string, ForeignKey[]>()
  /** All entries to which rows refer, such as "news 12". */
  const entries = new Set<string>()
  for (const table of tablesOf(db)) {
    const rows = rowsOf(db, table)
    rowsBefore.set(table, rows)
    foreignKeys.set(table, db.all<ForeignKey>(`PRAGMA foreign_key_list(${table})`))
    for (const row of rows.values()) entries.add(entryOf(row))
  }

  return function findDamage(isOwn: (row: Row) => boolean, readableTables: string[]): string[] {
    function refersToForeignRow(row: Row, { from: column, table }: ForeignKey): boolean {
      if (readableTables.includes(table)) return false
      // Foreign keys refer to the first column of a table.
      const candidates = [...rowsBefore.get(table)!.values()]
      return candidates.some(candidate => Object.values(candidate)[0] === row[column] && !isOwn(candidate))
    }

    const damage: string[] = []
    for (const [table, previousRows] of rowsBefore) {
      const rows = rowsOf(db, table)
      for (const [text, row] of previousRows) {
        const isChanged = !rows.has(text)
        if (isChanged && !isOwn(row)) damage.push(`changes ${table} ${text}`)
      }
      for (const [text, row] of rows) {
        const isNew = !previousRows.has(text)
        if (!isNew) continue
        const isOfEntry = row.entryID && entries.has(entryOf(row))
        if (isOfEntry || foreignKeys.get(table)!.some(key => refersToForeignRow(row, key))) {
          damage.push(`adds to data of others: ${table} ${text}`)
        }
      }
    }
    return damage
  }
}
