import { parseDay, type Day } from '../../../api/time/days.ts'
import { namedPeriod, type Period } from '../../../api/time/periods.ts'
import type { ReportFilterDetail, ReportMeta } from '../../../api/entries/reports.ts'
import type { DateSpan, DateFilter, Report } from '../../entries/reports/report.ts'
import { dayText } from '../../operations/works/records.ts'

const textsOf = ({ first, last }: Period) => [dayText(first), dayText(last)] as const

/** Returns the period that a report covers if it is due on this day. */
export function coveredDays({ filters = {} }: ReportMeta, day: Day): DateSpan {
  const { duration, fromDate, toDate } = filters
  const period = namedPeriod(duration ?? '', day)
  if (period) {
    const [fromDate, toDate] = textsOf(period)
    return { fromDate, toDate }
  }
  return duration === 'custom' ? { fromDate: fromDate ?? '', toDate: toDate ?? '' } : { fromDate: '', toDate: '' }
}

/** Returns the first and last day of a filter, or undefined if it is invalid. */
function datesOfFilter(
  { operator, value, valueTo }: ReportFilterDetail,
  day: Day,
): readonly [string, string] | undefined {
  if (operator === 'timeDuration') {
    const period = namedPeriod(String(value), day)
    return period && textsOf(period)
  }
  const first = operator === 'to' ? '' : String(value ?? '')
  const last = operator === 'to' ? String(value ?? '') : (operator === 'custom' && valueTo) || ''
  const isReadable = [first, last].every(text => !text || parseDay(text) !== undefined)
  return isReadable && (first || last) ? [first, last] : undefined
}

/** Converts the filters of a scheduled report to the parameters of a request for the same file. */
function convertFilters(details: ReportFilterDetail[], day: Day): object {
  const dateFilters = details.flatMap((detail): DateFilter[] => {
    const days = detail.operator && datesOfFilter(detail, day)
    return days ? [{ dateFilter: detail.key, periodStart: days[0], periodEnd: days[1] }] : []
  })
  const values = details.flatMap(({ key, operator, value }) => (operator ? [] : [[key, value] as const]))
  return { ...Object.fromEntries(values), ...(dateFilters.length && { dateFilters }) }
}

/** Whether a filter has a valid value. */
export const isCompleteFilter = (detail: ReportFilterDetail): boolean =>
  detail.operator ? datesOfFilter(detail, 0) !== undefined : Boolean(detail.value)

/**
 * Returns the request parameters for a scheduled report. Its period is relative to the day on which the report is due.
 */
export function scheduledRequest(report: Report, meta: ReportMeta, day: Day): object {
  const { filters, reportFields, reportFilterDetails = [] } = meta
  const params = { ...filters, ...convertFilters(reportFilterDetails, day), ...(reportFields && { reportFields }) }
  return report.scheduledParameters!(params as never, coveredDays(meta, day))
}
