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

const rowsOf = (db: Database, table: string) =>
  new Map(db.all<Row>(`SELECT * FROM ${table}`).map(row => [JSON.stringify(row), row]))

const entryOf = ({ kind, entryID }: Row) => `${String(kind)} ${String(entryID)}`

/**
 * Remembers all rows. The returned function lists the damage that a user has done since then: changed rows of other
 * users, and new rows that refer to rows of other users, unless those are in a table that this user can read.
 */
export function rememberRows(db: Database) {
  const before = new Map(tablesOf(db).map(table => [table, rowsOf(db, table)]))
  const entries = new Set([...before.values()].flatMap(rows => [...rows.values()].map(entryOf)))
  const references = new Map(
    [...before.keys()].map(table => [
      table,
      db.all<{ from: string; table: string }>(`PRAGMA foreign_key_list(${table})`),
    ]),
  )

  return function findDamage(isOwn: (row: Row) => boolean, readableTables: string[]): string[] {
    const refersToForeignRow = (row: Row, { from, table }: { from: string; table: string }) =>
      !readableTables.includes(table) &&
      // Foreign keys refer to the first column of a table.
      [...before.get(table)!.values()].some(named => Object.values(named)[0] === row[from] && !isOwn(named))

    return [...before].flatMap(([table, old]) => {
      const rows = rowsOf(db, table)
      const changed = [...old].filter(([text, row]) => !rows.has(text) && !isOwn(row))
      const added = [...rows].filter(([text]) => !old.has(text))
      const foreign = added.filter(
        ([, row]) =>
          (row.entryID && entries.has(entryOf(row))) ||
          references.get(table)!.some(link => refersToForeignRow(row, link)),
      )
      return [
        ...changed.map(([text]) => `changes ${table} ${text}`),
        ...foreign.map(([text]) => `adds to data of others: ${table} ${text}`),
      ]
    })
  }
}
