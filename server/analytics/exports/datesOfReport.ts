import { parseDay } from '../../../api/time/days.ts'
import type { TableSettings } from '../../../api/analytics/tableSettings.ts'
import { previousPeriod, type Period } from '../../../api/time/periods.ts'
import type { DateSpan } from '../../entries/reports/report.ts'
import { dayText } from '../../operations/works/records.ts'

type StoredSettings = Partial<TableSettings>

function periodOf(firstDate: string | undefined, lastDate: string | undefined): Period | undefined {
  const first = parseDay(firstDate)
  const last = parseDay(lastDate)
  return first === undefined || last === undefined ? undefined : { first, last }
}

const lengthOf = ({ first, last }: Period) => last - first

/**
 * Moves the compared period by as many days as the covered one. If both were equally long when they were selected, they
 * still are.
 */
function moveComparison(covered: Period, originalPeriod: Period, originalComparison: Period): Period {
  const distance = originalPeriod.first - originalComparison.first
  const first = covered.first - distance
  const wereEquallyLong = lengthOf(originalComparison) === lengthOf(originalPeriod)
  return { first, last: first + lengthOf(wereEquallyLong ? covered : originalComparison) }
}

function comparisonPeriod(covered: Period | undefined, stored: StoredSettings, comparison = ''): Period | undefined {
  if (comparison !== 'custom') return covered && previousPeriod(comparison, covered)
  const storedPeriod = periodOf(stored.startDate, stored.endDate)
  const storedComparison = periodOf(stored.startDateCompare, stored.endDateCompare)
  // A report on all data has no period that moves, so it is compared with fixed dates.
  if (!covered || !storedPeriod || !storedComparison) return storedComparison
  return moveComparison(covered, storedPeriod, storedComparison)
}

/**
 * Returns the dates of a scheduled table, and those that it is compared with. The week or year before is calculated,
 * while custom dates keep their distance to the period for which they were selected.
 */
export function datesOfReport({ fromDate, toDate }: DateSpan, stored: StoredSettings, comparison?: string) {
  const before = comparisonPeriod(periodOf(fromDate, toDate), stored, comparison)
  return {
    startDate: fromDate,
    endDate: toDate,
    startDateCompare: before && dayText(before.first),
    endDateCompare: before && dayText(before.last),
  }
}
