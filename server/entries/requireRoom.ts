import type { SQLInputValue } from 'node:sqlite'
import type { Database } from '../core/data/database.ts'
import { Refusal } from '../core/refusal.ts'

/**
 * Whoever opens an entry reads all that people have added to it, and the others wait meanwhile. To be called in the
 * transaction that adds something: `columns` hold what people write, and `room` is in bytes. `rows` are those of one
 * writer, so that nobody takes the room of the others.
 */
export function requireRoom(db: Database, columns: string[], rows: string, values: SQLInputValue[], room = 2_000_000) {
  const size = columns.map(column => `total(octet_length(${column}))`).join(' + ')
  if (db.get<{ size: number }>(`SELECT ${size} AS size FROM ${rows}`, ...values)!.size > room)
    throw new Refusal(413, 'The text is too long.')
}
