import { dateOf, type Day } from '../../../api/days.ts'
import { namedPeriod } from '../../../api/periods.ts'
import type { ReportMeta } from '../../../api/reports.ts'
import type { AskedSpan, Report } from '../../entries/reports/report.ts'

function written(day: Day): string {
  const { year, month, dayOfMonth } = dateOf(day)
  const twoDigits = (number: number) => String(number).padStart(2, '0')
  return `${twoDigits(dayOfMonth)}.${twoDigits(month)}.${year}`
}

/** The days that a report covers which is due on this one. */
export function coveredDays({ filters = {} }: ReportMeta, day: Day): AskedSpan {
  const { duration, fromDate, toDate } = filters
  const period = namedPeriod(duration ?? '', day)
  if (period) return { fromDate: written(period.first), toDate: written(period.last) }
  return duration === 'custom' ? { fromDate: fromDate ?? '', toDate: toDate ?? '' } : { fromDate: '', toDate: '' }
}

/** What a request for the same file would hold on the day on which the report is due. */
export function askedOn(report: Report, meta: ReportMeta, day: Day): object {
  const { filters, reportFields } = meta
  return report.onDays!({ ...filters, ...(reportFields && { reportFields }) } as never, coveredDays(meta, day))
}
