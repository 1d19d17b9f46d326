import type { SQLInputValue } from 'node:sqlite'
import type { Database } from '../core/data/database.ts'
import { HttpError } from '../core/httpError.ts'

/**
 * Limits how much text one user may add to an entry, since everyone who opens the entry has to load it all. Call this
 * in the transaction that adds the text. `columns` are the text columns, and `rowsSql` selects the rows of this user
 * (the SQL after FROM).
 */
export function enforceTextLimit(
  db: Database,
  columns: string[],
  rowsSql: string,
  values: SQLInputValue[],
  maxBytes = 2_000_000,
) {
  const sizeSql = columns.map(column => `total(octet_length(${column}))`).join(' + ')
  const { size } = db.get<{ size: number }>(`SELECT ${sizeSql} AS size FROM ${rowsSql}`, ...values)!
  if (size > maxBytes) throw new HttpError(413, 'The text is too long.')
}
