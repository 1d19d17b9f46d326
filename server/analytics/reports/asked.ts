import type { Day } from '../../../api/days.ts'
import { namedPeriod } from '../../../api/periods.ts'
import type { ReportMeta } from '../../../api/reports.ts'
import type { AskedSpan, Report } from '../../entries/reports/report.ts'
import { dayText } from '../../operations/records.ts'

/** The days that a report covers which is due on this one. */
export function coveredDays({ filters = {} }: ReportMeta, day: Day): AskedSpan {
  const { duration, fromDate, toDate } = filters
  const period = namedPeriod(duration ?? '', day)
  if (period) return { fromDate: dayText(period.first), toDate: dayText(period.last) }
  return duration === 'custom' ? { fromDate: fromDate ?? '', toDate: toDate ?? '' } : { fromDate: '', toDate: '' }
}

/** What a request for the same file would hold on the day on which the report is due. */
export function askedOn(report: Report, meta: ReportMeta, day: Day): object {
  const { filters, reportFields } = meta
  return report.onDays!({ ...filters, ...(reportFields && { reportFields }) } as never, coveredDays(meta, day))
}
