import type { AnalyticsTool } from '../../api/analytics/statistics.ts'
import type { Day } from '../core/time/localTime.ts'
import type { Database } from '../core/data/database.ts'

/** A metric: a number that can be added up over days, hotels and users. Each one is calculated in a single place. */
export interface Metric {
  /** Explains what the metric counts or sums up, and on which day. */
  means: string
  /** Users need access to the metrics of this tool. */
  tool: AnalyticsTool
  /** Whether the metric is available for each user. */
  isByUser?: true
}

export interface DayRange {
  first: Day
  last: Day
}

/** The sums of metrics, by the ID of the hotel or user. Metrics without data are missing. */
export type Sums = Map<number, Record<string, number>>

/** Metrics that are calculated in the same way. */
export interface MetricSource {
  /** Returns the metric with this key, if there is one. Custom tools have metrics, too, so this needs the database. */
  metricOf(key: string, db: Database): Metric | undefined
  sumByQuorl(db: Database, keys: string[], quorlIDs: number[], span: DayRange): Sums | Promise<Sums>
  sumByUser(db: Database, keys: string[], quorlID: number, span: DayRange): Sums | Promise<Sums>
}
