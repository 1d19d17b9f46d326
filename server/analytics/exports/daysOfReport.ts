import { readDay } from '../../../api/time/days.ts'
import type { TableSettings } from '../../../api/analytics/tableSettings.ts'
import { periodBefore, type Period } from '../../../api/time/periods.ts'
import type { AskedSpan } from '../../entries/reports/report.ts'
import { dayText } from '../../operations/works/records.ts'

type Chosen = Partial<TableSettings>

function periodOf(...bounds: (string | undefined)[]): Period | undefined {
  const [first, last] = bounds.map(readDay)
  return first === undefined || last === undefined ? undefined : { first, last }
}

const lengthOf = ({ first, last }: Period) => last - first

/** As far before as they were when they were chosen. Where they were as many as the others, they still are. */
function movedAlong(covered: Period, chosen: Period, other: Period): Period {
  const first = covered.first - (chosen.first - other.first)
  return { first, last: first + lengthOf(lengthOf(other) === lengthOf(chosen) ? covered : other) }
}

function comparedWith(covered: Period | undefined, chosen: Chosen, comparison = ''): Period | undefined {
  if (comparison !== 'custom') return covered && periodBefore(comparison, covered)
  const former = periodOf(chosen.startDate, chosen.endDate)
  const other = periodOf(chosen.startDateCompare, chosen.endDateCompare)
  // Whoever wants to know all that there was compares it with days that stay.
  return covered && former && other ? movedAlong(covered, former, other) : other
}

/**
 * The days of a table that comes by itself, and those that stand beside them: the week or the year before by its name,
 * other days by how far they lay from those of the table for which they were chosen.
 */
export function daysOfReport({ fromDate, toDate }: AskedSpan, chosen: Chosen, comparison?: string) {
  const before = comparedWith(periodOf(fromDate, toDate), chosen, comparison)
  return {
    startDate: fromDate,
    endDate: toDate,
    startDateCompare: before && dayText(before.first),
    endDateCompare: before && dayText(before.last),
  }
}
