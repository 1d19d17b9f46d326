import type { SQLInputValue } from 'node:sqlite'
import type { Database } from '../core/data/database.ts'
import { HttpError } from '../core/httpError.ts'

/**
 * Limits how much text one user may add to an entry, since everyone who opens the entry has to load it all. Call this
 * in the transaction that adds the text. `columns` are the text columns, `rows` selects the rows of this user (the SQL
 * after FROM), and `room` is the maximum in bytes.
 */
export function enforceTextLimit(
  db: Database,
  columns: string[],
  rows: string,
  values: SQLInputValue[],
  room = 2_000_000,
) {
  const size = columns.map(column => `total(octet_length(${column}))`).join(' + ')
  if (db.get<{ size: number }>(`SELECT ${size} AS size FROM ${rows}`, ...values)!.size > room)
    throw new HttpError(413, 'The text is too long.')
}
