import { readDay, type Day } from '../../../api/time/days.ts'
import { namedPeriod, type Period } from '../../../api/time/periods.ts'
import type { ReportFilterDetail, ReportMeta } from '../../../api/entries/reports.ts'
import type { AskedSpan, DateFilter, Report } from '../../entries/reports/report.ts'
import { dayText } from '../../operations/works/records.ts'

const textsOf = ({ first, last }: Period) => [dayText(first), dayText(last)] as const

/** The days that a report covers which is due on this one. */
export function coveredDays({ filters = {} }: ReportMeta, day: Day): AskedSpan {
  const { duration, fromDate, toDate } = filters
  const period = namedPeriod(duration ?? '', day)
  if (period) {
    const [fromDate, toDate] = textsOf(period)
    return { fromDate, toDate }
  }
  return duration === 'custom' ? { fromDate: fromDate ?? '', toDate: toDate ?? '' } : { fromDate: '', toDate: '' }
}

/** Between which days a date lies; nothing when that makes no sense. */
function daysOf({ operator, value, valueTo }: ReportFilterDetail, day: Day): readonly [string, string] | undefined {
  if (operator === 'timeDuration') {
    const period = namedPeriod(String(value), day)
    return period && textsOf(period)
  }
  const first = operator === 'to' ? '' : String(value ?? '')
  const last = operator === 'to' ? String(value ?? '') : (operator === 'custom' && valueTo) || ''
  const isReadable = [first, last].every(text => !text || readDay(text) !== undefined)
  return isReadable && (first || last) ? [first, last] : undefined
}

/** What narrows it, as a request for the same file would hold it. */
function narrowedBy(details: ReportFilterDetail[], day: Day): object {
  const dateFilters = details.flatMap((one): DateFilter[] => {
    const days = one.operator && daysOf(one, day)
    return days ? [{ dateFilter: one.key, periodStart: days[0], periodEnd: days[1] }] : []
  })
  const values = details.flatMap(({ key, operator, value }) => (operator ? [] : [[key, value] as const]))
  return { ...Object.fromEntries(values), ...(dateFilters.length && { dateFilters }) }
}

/** Whether a filter says what it narrows. */
export const isComplete = (detail: ReportFilterDetail): boolean =>
  detail.operator ? daysOf(detail, 0) !== undefined : Boolean(detail.value)

/** What a request for the same file would hold on the day on which the report is due. */
export function askedOn(report: Report, meta: ReportMeta, day: Day): object {
  const { filters, reportFields, reportFilterDetails = [] } = meta
  const asked = { ...filters, ...narrowedBy(reportFilterDetails, day), ...(reportFields && { reportFields }) }
  return report.onDays!(asked as never, coveredDays(meta, day))
}
