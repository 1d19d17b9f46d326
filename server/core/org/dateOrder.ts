import type { Database } from '../data/database.ts'
import type { DateOrder } from '../time/parseTypedDate.ts'

/** The order of day, month and year in this hotel, to read dates such as "04/05/2027". */
export const dateOrderIn = (db: Database, quorlID: number): DateOrder =>
  db.get<{ key: DateOrder | null }>("SELECT globals ->> '$.dateformat.key' AS key FROM quorls WHERE ID = ?", quorlID)
    ?.key ?? 'dmy'
