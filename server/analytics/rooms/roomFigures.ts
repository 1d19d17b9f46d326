import { inPieces } from '../../core/aside/aside.ts'
import type { Database } from '../../core/data/database.ts'
import type { Figure, FigureSource, Span, Sums } from '../figure.ts'
import { columnOfLabel, readSums } from './readSums.ts'
import { labelKey, table } from './table.ts'

/** Each hotel has its own. */
const labelsByName = (db: Database, quorlIDs: number[]) =>
  Map.groupBy(
    db.all<{ ID: number; name: string }>(
      `SELECT ID, name FROM workLabels WHERE flavour = 'housekeeping' AND quorlID IN (SELECT value FROM json_each(?))`,
      JSON.stringify(quorlIDs),
    ),
    ({ name }) => name,
  )

const ofLabel: Figure = {
  means: 'By how many credits a label made the works longer that somebody had',
  tool: 'housekeeping',
  byPerson: true,
}

const hotelsAtOnce = 20

async function find(db: Database, by: 'quorlID' | 'userID', keys: string[], quorlIDs: number[], span: Span) {
  const labels = keys.some(key => labelKey.test(key)) ? labelsByName(db, quorlIDs) : undefined
  const figures = keys.map((key): { key: string; of: string[]; without?: string[] } => {
    const name = labelKey.exec(key)?.[1]
    return name ? { key, of: (labels?.get(name) ?? []).map(({ ID }) => columnOfLabel(ID)) } : { key, ...table[key]! }
  })
  const columns = new Set(figures.flatMap(({ of, without = [] }) => [...of, ...without]))
  const found: Sums = new Map()
  for await (const few of inPieces(quorlIDs, hotelsAtOnce)) {
    for (const [ID, sums] of await readSums(db, by, columns, few, span)) {
      const total = (names: string[]) => names.reduce((sum, name) => sum + (sums[name] ?? 0), 0)
      const known = figures.filter(({ of }) => of.some(name => sums[name] !== undefined))
      const values = known.map(({ key, of, without = [] }) => [
        key,
        // Credits have fractions, which don't add up exactly.
        Math.round((total(of) - total(without)) * 1000) / 1000,
      ])
      found.set(ID, Object.fromEntries(values))
    }
  }
  return found
}

/** What became of the rooms. */
export const roomFigures: FigureSource = {
  figureOf: key => (labelKey.test(key) ? ofLabel : Object.hasOwn(table, key) ? table[key] : undefined),
  ofQuorls: (db, keys, quorlIDs, span) => find(db, 'quorlID', keys, quorlIDs, span),
  ofPeople: (db, keys, quorlID, span) => find(db, 'userID', keys, [quorlID], span),
}
