import type { Id } from '@api/common.ts'
import type { Span } from '@api/analytics/calculateTable.ts'

/** Counts that are known by themselves, whatever the days, in the form of figures. */
export function asFigures(rows: [Id, Record<string, number>][], all: Record<string, number>): Span {
  const written = (counts: Record<string, number>) =>
    Object.fromEntries(Object.entries(counts).map(([key, value]) => [key, String(value)]))
  return { days: 1, figures: Object.fromEntries(rows.map(([ID, counts]) => [ID, written(counts)])), all: written(all) }
}
