import type { TmToolRecord } from '../../../api/org/directory.ts'
import type { Database } from '../data/database.ts'

/** Returns the task tools of a hotel, or of all hotels if `quorlID` is missing. */
export function toolsOf(db: Database, quorlID?: number): TmToolRecord[] {
  const rows = db.all<{ tmTools: string }>(
    "SELECT tmTools FROM quorls WHERE tmTools != '[]' AND ID = coalesce(?, ID)",
    quorlID ?? null,
  )
  return rows.flatMap(({ tmTools }) => JSON.parse(tmTools) as TmToolRecord[])
}

/** Returns the products that are enabled in a hotel. */
export const productsOf = (db: Database, quorlID: number): string[] =>
  JSON.parse(db.get<{ products: string }>('SELECT products FROM quorls WHERE ID = ?', quorlID)?.products ?? '[]')
