import type { Figures } from '../../api/analytics/statistics.ts'
import type { Database } from '../core/data/database.ts'
import { Refusal } from '../core/refusal.ts'
import type { Figure, FigureSource, Span, Sums } from './figure.ts'
import { entryFigures } from './entries/entryFigures.ts'
import { roomFigures } from './rooms/roomFigures.ts'

const sources: FigureSource[] = [roomFigures, entryFigures]

function sourceOf(db: Database, key: string): { source: FigureSource; figure: Figure } {
  for (const source of sources) {
    const figure = source.figureOf(key, db)
    if (figure) return { source, figure }
  }
  throw new Refusal(400, 'This no longer exists.')
}

export const figureOf = (db: Database, key: string): Figure => sourceOf(db, key).figure

async function collect(
  db: Database,
  keys: string[],
  ask: (source: FigureSource, keys: string[]) => Sums | Promise<Sums>,
) {
  const all: Sums = new Map()
  for (const [source, own] of Map.groupBy(keys, key => sourceOf(db, key).source)) {
    for (const [ID, sums] of await ask(source, own)) all.set(ID, { ...all.get(ID), ...sums })
  }
  return all
}

/** What each hotel came to in these days. A hotel without any figure is missing. */
export const figuresOfQuorls = (db: Database, keys: string[], quorlIDs: number[], span: Span): Promise<Sums> =>
  collect(db, keys, (source, own) => source.ofQuorls(db, own, quorlIDs, span))

/** The same for each person of a hotel, as far as it can be told. */
export const figuresOfPeople = (db: Database, keys: string[], quorlID: number, span: Span): Promise<Sums> =>
  collect(
    db,
    keys.filter(key => figureOf(db, key).byPerson),
    (source, own) => source.ofPeople(db, own, quorlID, span),
  )

export function addUp(sums: Sums): Record<string, number> {
  const all: Record<string, number> = {}
  for (const figures of sums.values()) {
    for (const [key, value] of Object.entries(figures)) all[key] = (all[key] ?? 0) + value
  }
  return all
}

/** What people, or hotels, are called whose figures somebody may see. */
export function namesOf(db: Database, who: 'users' | 'quorls', IDs: (number | string)[]): Record<string, string> {
  const rows = db.all<{ ID: number; name: string }>(
    `SELECT ID, name FROM ${who} WHERE ID IN (SELECT value FROM json_each(?))`,
    JSON.stringify(IDs.map(Number)),
  )
  return Object.fromEntries(rows.map(({ ID, name }) => [ID, name]))
}

/** As they travel. */
export const written = (figures: Record<string, number>): Figures =>
  Object.fromEntries(Object.entries(figures).map(([key, value]) => [key, String(value)]))
