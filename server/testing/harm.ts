import type { Database } from '../core/data/database.ts'

export type Row = Record<string, unknown>

/** Everybody may know these. */
export const common = ['quorls', 'tipps']
/** Whoever belongs to a quorl also knows its people and its places. */
export const directory = [
  ...common,
  'users',
  'memberships',
  'groups',
  'treeNodes',
  'customFields',
  'dataTypes',
  'metaTypes',
]
/** Follow from what others do, and tell nothing. */
const bookkeeping = [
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
      JSON.stringify(bookkeeping),
    )
    .map(({ name }) => name)

export const secretOfEntries = 'secret of an entry'
export const secretOfDirectory = 'secret of the directory'

/** Makes all that people have written recognisable. */
export function markTexts(db: Database) {
  for (const table of tablesOf(db)) {
    if (common.includes(table)) continue
    const secret = directory.includes(table) ? secretOfDirectory : secretOfEntries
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
 * Remembers what is there now. Afterwards it tells what somebody did to things of others: no row of theirs may change,
 * and no new one may name something of theirs, unless it stands in a table whose rows she may know.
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

  return function harmTo(isHers: (row: Row) => boolean, known: string[]): string[] {
    const namesForeign = (row: Row, { from, table }: { from: string; table: string }) =>
      !known.includes(table) &&
      // Tables begin with the key by which others name their rows.
      [...before.get(table)!.values()].some(named => Object.values(named)[0] === row[from] && !isHers(named))

    return [...before].flatMap(([table, old]) => {
      const rows = rowsOf(db, table)
      const changed = [...old].filter(([text, row]) => !rows.has(text) && !isHers(row))
      const added = [...rows].filter(([text]) => !old.has(text))
      const foreign = added.filter(
        ([, row]) =>
          (row.entryID && entries.has(entryOf(row))) || references.get(table)!.some(link => namesForeign(row, link)),
      )
      return [
        ...changed.map(([text]) => `changes ${table} ${text}`),
        ...foreign.map(([text]) => `adds to what others have: ${table} ${text}`),
      ]
    })
  }
}
