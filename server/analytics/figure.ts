import type { AnalyticsTool } from '../../api/analytics/statistics.ts'
import type { Day } from '../core/time/localTime.ts'
import type { Database } from '../core/data/database.ts'

/** A number that a hotel is measured by. It is added up over days, hotels and people, and counted nowhere else. */
export interface Figure {
  /** What it counts or sums, and on which day that falls. */
  means: string
  /** Who may see this of a hotel may see the figure. */
  tool: AnalyticsTool
  /** Whether it can be told for each person. */
  byPerson?: true
}

export interface Span {
  first: Day
  last: Day
}

/** By hotel or by person, the sum of each figure. Where nothing was measured, it is missing. */
export type Sums = Map<number, Record<string, number>>

/** Figures that are found in the same way. */
export interface FigureSource {
  /** Which figures there are depends on the tools that hotels have. */
  figureOf(key: string, db: Database): Figure | undefined
  ofQuorls(db: Database, keys: string[], quorlIDs: number[], span: Span): Sums | Promise<Sums>
  ofPeople(db: Database, keys: string[], quorlID: number, span: Span): Sums | Promise<Sums>
}
