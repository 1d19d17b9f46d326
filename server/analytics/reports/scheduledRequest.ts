import { parseDay, type Day } from '../../../api/time/days.ts'
import { namedPeriod } from '../../../api/time/periods.ts'
import type { ReportFilterDetail, ReportMeta } from '../../../api/entries/reports.ts'
import type { DateSpan, DateFilter, Report } from '../../entries/reports/report.ts'
import { dayText } from '../../operations/works/records.ts'

/** Returns the period that a report covers if it is due on this day. */
export function coveredDays({ filters = {} }: ReportMeta, day: Day): DateSpan {
  const { duration, fromDate, toDate } = filters
  const period = namedPeriod(duration ?? '', day)
  if (period) return { fromDate: dayText(period.first), toDate: dayText(period.last) }
  if (duration === 'custom') return { fromDate: fromDate ?? '', toDate: toDate ?? '' }
  return { fromDate: '', toDate: '' }
}

/** Returns the first and last day of a filter, or undefined if it is invalid. Empty texts mean that the end is open. */
function datesOfFilter({ operator, value, valueTo }: ReportFilterDetail, day: Day): [string, string] | undefined {
  if (operator === 'timeDuration') {
    const period = namedPeriod(String(value), day)
    return period && [dayText(period.first), dayText(period.last)]
  }
  let first = String(value ?? '')
  let last = ''
  if (operator === 'to') {
    last = first
    first = ''
  } else if (operator === 'custom') {
    last = valueTo || ''
  }
  const isEmpty = !first && !last
  const isReadable = [first, last].every(text => !text || parseDay(text) !== undefined)
  return isReadable && !isEmpty ? [first, last] : undefined
}

/** Converts the filters of a scheduled report to the parameters of a request for the same file. */
function convertFilters(details: ReportFilterDetail[], day: Day): object {
  const params: Record<string, unknown> = {}
  const dateFilters: DateFilter[] = []
  for (const detail of details) {
    // Only filters by date have an operator.
    if (!detail.operator) {
      params[detail.key] = detail.value
      continue
    }
    const dates = datesOfFilter(detail, day)
    if (dates) dateFilters.push({ dateFilter: detail.key, periodStart: dates[0], periodEnd: dates[1] })
  }
  if (dateFilters.length) params.dateFilters = dateFilters
  return params
}

/** Whether a filter has a valid value. */
export const isCompleteFilter = (detail: ReportFilterDetail): boolean =>
  detail.operator ? datesOfFilter(detail, 0) !== undefined : Boolean(detail.value)

/**
 * Returns the request parameters for a scheduled report. Its period is relative to the day on which the report is due.
 */
export function scheduledRequest(report: Report, meta: ReportMeta, day: Day): object {
  const { filters, reportFields, reportFilterDetails = [] } = meta
  // The selected filters replace stored parameters of the same name.
  const params: Record<string, unknown> = { ...filters, ...convertFilters(reportFilterDetails, day) }
  if (reportFields) params.reportFields = reportFields
  return report.scheduledParameters!(params as never, coveredDays(meta, day))
}
