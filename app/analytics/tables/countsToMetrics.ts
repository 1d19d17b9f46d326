import type { Id } from '@api/common.ts'
import type { RangeMetrics } from '@api/analytics/calculateTable.ts'

/** Converts live counts, which have no period, to the format of daily metrics. */
export function countsToMetrics(rows: [Id, Record<string, number>][], all: Record<string, number>): RangeMetrics {
  const toTexts = (counts: Record<string, number>) =>
    Object.fromEntries(Object.entries(counts).map(([key, value]) => [key, String(value)]))
  return { days: 1, metrics: Object.fromEntries(rows.map(([ID, counts]) => [ID, toTexts(counts)])), all: toTexts(all) }
}
