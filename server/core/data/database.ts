import { foldWords, titleSortKey } from '../../../api/texts/words.ts'
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite'
import { isWriteError } from './isWriteError.ts'

/**
 * Opens the database and runs the missing migrations. Each SQL text is prepared once and cached, so keep texts constant
 * and pass lists as JSON to `json_each`.
 */
export function openDatabase(file: string, steps: string[]) {
  const sqlite = new DatabaseSync(file, { timeout: 5000 })
  // FULL syncs every commit to the disk: a confirmed change survives a power cut.
  sqlite.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL')
  const db = createConnection(sqlite)

  // The version of a database is the number of migrations that it has run.
  const { user_version: version } = db.get<{ user_version: number }>('PRAGMA user_version')!
  if (version > steps.length) throw new Error(`${file} was written by a newer version of this server.`)
  for (const [index, step] of steps.entries()) {
    if (index < version) continue
    db.transaction(() => {
      sqlite.exec(step)
      sqlite.exec(`PRAGMA user_version = ${index + 1}`)
    })
  }
  return db
}

/** Opens the database for reading in a worker thread, while the server has the file open. */
export const openReadOnly = (file: string) => createConnection(new DatabaseSync(file, { readOnly: true, timeout: 5000 }))

function createConnection(sqlite: DatabaseSync) {
  // Functions for searching and sorting in any language: those of SQLite know only English letters.
  const foldText = (text: SQLInputValue) => (text === null ? null : foldWords(String(text)).join(' '))
  const sortKeyOf = (title: SQLInputValue) => (title === null ? null : titleSortKey(String(title)))
  sqlite.function('folded', { deterministic: true }, foldText)
  sqlite.function('sortedBy', { deterministic: true }, sortKeyOf)
  const statements = new Map<string, StatementSync>()
  function prepare(sql: string): StatementSync {
    const preparedStatement = statements.get(sql)
    if (preparedStatement) return preparedStatement
    const statement = sqlite.prepare(sql)
    statements.set(sql, statement)
    return statement
  }

  const db = {
    get: <Row>(sql: string, ...values: SQLInputValue[]) => prepare(sql).get(...values) as Row | undefined,
    all: <Row>(sql: string, ...values: SQLInputValue[]) => prepare(sql).all(...values) as Row[],
    /** For queries that are built dynamically: takes named values, and ignores those that the query doesn't use. */
    find<Row>(sql: string, values: Record<string, SQLInputValue>): Row[] {
      const statement = prepare(sql)
      statement.setAllowUnknownNamedParameters(true)
      return statement.all(values) as Row[]
    },
    run: (sql: string, ...values: SQLInputValue[]) => prepare(sql).run(...values),
    /** Inserts a row and returns its ID. */
    insert(table: string, row: object): number {
      const columns = Object.keys(row)
      const sql = `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`
      return Number(prepare(sql).run(...Object.values(row)).lastInsertRowid)
    },
    /** Updates these columns of the row with this ID. */
    update(table: string, ID: number, changes: object, key = 'ID') {
      const columns = Object.keys(changes).map(column => `${column} = ?`)
      prepare(`UPDATE ${table} SET ${columns.join(', ')} WHERE ${key} = ?`).run(...Object.values(changes), ID)
    },

    /** Runs before each commit, within the same transaction. */
    beforeCommit: undefined as (() => void) | undefined,

    /**
     * Runs `work` in a transaction: all of its changes are stored, or none if it throws. Joins the outer transaction,
     * if there is one.
     */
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
    /**
     * For writes that aren't essential, such as those of read requests: if the disk is full, this returns false instead
     * of throwing.
     */
    tryToWrite(work: () => void): boolean {
      const isInTransaction = sqlite.isTransaction
      try {
        work()
        return true
      } catch (error) {
        // Throw inside an outer transaction: if it went on after the error, it would store only a part of its changes.
        if (isInTransaction || !isWriteError(error)) throw error
        return false
      }
    },
    close: () => sqlite.close(),
  }

  return db
}

export type Database = ReturnType<typeof openDatabase>

/** Returns a row without its null columns, since responses leave out unknown values. */
export const omitNulls = <Row extends object>(row: Row) =>
  Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null)) as Row
