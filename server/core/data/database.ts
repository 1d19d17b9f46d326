import { foldWords, sortedBy } from '../../../api/texts/words.ts'
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite'
import { cannotWrite } from './cannotWrite.ts'

/**
 * Opens the one file that holds all data, and brings it up to the newest version.
 * Each SQL text is prepared once and kept: keep texts fixed, and hand lists over as JSON to `json_each`.
 */
export function openDatabase(file: string, steps: string[]) {
  const sqlite = new DatabaseSync(file, { timeout: 5000 })
  // FULL writes every change through to the disk: what was answered with success outlives a power cut.
  sqlite.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL')
  const db = connection(sqlite)

  const { user_version: version } = db.get<{ user_version: number }>('PRAGMA user_version')!
  if (version > steps.length) throw new Error(`${file} was written by a newer version of this server.`)
  steps.slice(version).forEach((step, at) =>
    db.transaction(() => {
      sqlite.exec(step)
      sqlite.exec(`PRAGMA user_version = ${version + at + 1}`)
    }),
  )
  return db
}

/** For another thread, while the server has the file open. */
export const openToRead = (file: string) => connection(new DatabaseSync(file, { readOnly: true, timeout: 5000 }))

function connection(sqlite: DatabaseSync) {
  // SQLite's own functions know small letters and accents of English alone.
  sqlite.function('folded', { deterministic: true }, text =>
    text === null ? null : foldWords(String(text)).join(' '),
  )
  sqlite.function('sortedBy', { deterministic: true }, title => (title === null ? null : sortedBy(String(title))))
  const statements = new Map<string, StatementSync>()
  function prepared(sql: string): StatementSync {
    let statement = statements.get(sql)
    if (!statement) statements.set(sql, (statement = sqlite.prepare(sql)))
    return statement
  }

  const db = {
    get: <Row>(sql: string, ...values: SQLInputValue[]) => prepared(sql).get(...values) as Row | undefined,
    all: <Row>(sql: string, ...values: SQLInputValue[]) => prepared(sql).all(...values) as Row[],
    /** For queries that are put together: their values have names, and not each query needs all of them. */
    find<Row>(sql: string, values: Record<string, SQLInputValue>): Row[] {
      const statement = prepared(sql)
      statement.setAllowUnknownNamedParameters(true)
      return statement.all(values) as Row[]
    },
    run: (sql: string, ...values: SQLInputValue[]) => prepared(sql).run(...values),
    /** Adds a row, by the names of its columns. Gives its id. */
    insert(table: string, row: object): number {
      const columns = Object.keys(row)
      const sql = `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`
      return Number(prepared(sql).run(...Object.values(row)).lastInsertRowid)
    },
    /** Changes these columns of the row with this id. */
    update(table: string, ID: number, changes: object, key = 'ID') {
      const columns = Object.keys(changes).map(column => `${column} = ?`)
      prepared(`UPDATE ${table} SET ${columns.join(', ')} WHERE ${key} = ?`).run(...Object.values(changes), ID)
    },

    /** What has to follow from any change, as a part of the transaction that makes it. */
    beforeCommit: undefined as (() => void) | undefined,

    /** All changes of `work` are kept, or none. Inside another transaction it is a part of that one. */
    transaction<T>(work: () => T): T {
      if (sqlite.isTransaction) return work()
      sqlite.exec('BEGIN IMMEDIATE')
      try {
        const result = work()
        db.beforeCommit?.()
        sqlite.exec('COMMIT')
        return result
      } catch (error) {
        if (sqlite.isTransaction) sqlite.exec('ROLLBACK')
        throw error
      }
    },
    /** For what reading leaves behind: where nothing can be written, reading goes on. Tells whether it was kept. */
    whenPossible(work: () => void): boolean {
      const isInTransaction = sqlite.isTransaction
      try {
        work()
        return true
      } catch (error) {
        // A transaction that this is a part of would go on in pieces.
        if (isInTransaction || !cannotWrite(error)) throw error
        return false
      }
    },
    close: () => sqlite.close(),
  }

  return db
}

export type Database = ReturnType<typeof openDatabase>

/** A row without its empty columns: what travels leaves out what it does not know. */
export const known = <Row extends object>(row: Row) =>
  Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null)) as Row
