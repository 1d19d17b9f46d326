import type { Asker } from '../core/house/access.ts'
import type { Span, Sums } from './figure.ts'
import { figureOf, figuresOfPeople, figuresOfQuorls } from './figures.ts'
import { requireFigures } from './rights.ts'

/** What hotels, or the people of a single one, came to; for somebody who may see it. */
export function sumsFor(asker: Asker, keys: string[], quorlIDs: number[], span: Span, byPerson = false): Promise<Sums> {
  const { db } = asker.server
  requireFigures(asker, [...new Set(keys.map(key => figureOf(db, key).tool))], quorlIDs)
  const [quorlID = 0] = quorlIDs
  return byPerson ? figuresOfPeople(db, keys, quorlID, span) : figuresOfQuorls(db, keys, quorlIDs, span)
}
