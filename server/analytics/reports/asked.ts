import { dateOf, type Day } from '../../../api/days.ts'
import { namedPeriod } from '../../../api/periods.ts'
import type { ReportMeta } from '../../../api/reports.ts'
import type { FastifyInstance } from 'fastify'
import { reportOf } from './reportTypes.ts'

function written(day: Day): string {
  const { year, month, dayOfMonth } = dateOf(day)
  const twoDigits = (number: number) => String(number).padStart(2, '0')
  return `${twoDigits(dayOfMonth)}.${twoDigits(month)}.${year}`
}

/** What a request for the same file would hold on the day on which the report is due. */
export function askedOn(server: FastifyInstance, type: string, { filters = {}, reportFields }: ReportMeta, day: Day) {
  const { duration, fromDate, toDate } = filters
  const period = namedPeriod(duration ?? '', day)
  const days = period
    ? { fromDate: written(period.first), toDate: written(period.last) }
    : duration === 'custom'
      ? { fromDate: fromDate ?? '', toDate: toDate ?? '' }
      : { fromDate: '', toDate: '' }
  return reportOf(server, type).onDays!({ ...filters, ...(reportFields && { reportFields }) } as never, days)
}
