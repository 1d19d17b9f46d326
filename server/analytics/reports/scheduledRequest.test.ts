import { expect, test } from 'vitest'
import { parseDay } from '../../../api/time/days.ts'
import type { ReportFilterDetail } from '../../../api/entries/reports.ts'
import { withDateSpan, type Report } from '../../entries/reports/report.ts'
import { scheduledRequest, isCompleteFilter } from './scheduledRequest.ts'

const day = parseDay('24.12.2026')!
const report = { scheduledParameters: withDateSpan } as unknown as Report

test.for<[Omit<ReportFilterDetail, 'key'>, string, string]>([
  [{ operator: 'timeDuration', value: 'lastMonth' }, '01.11.2026', '30.11.2026'],
  [{ operator: 'custom', value: '01.02.2026', valueTo: '03.02.2026' }, '01.02.2026', '03.02.2026'],
  [{ operator: 'from', value: '01.02.2026' }, '01.02.2026', ''],
  [{ operator: 'to', value: '01.02.2026' }, '', '01.02.2026'],
])('%o filters by a date, in addition to the period of the report', ([detail, periodStart, periodEnd]) => {
  const reportFilterDetails = [
    { key: 'sold', ...detail },
    { key: 'state', value: 'new' },
  ]
  const meta = { filters: { duration: 'yesterday', state: 'old' }, reportFilterDetails }
  expect(scheduledRequest(report, meta, day)).toMatchObject({
    state: 'new',
    fromDate: '23.12.2026',
    dateFilters: [{ dateFilter: 'sold', periodStart, periodEnd }],
  })
})

test.for<Omit<ReportFilterDetail, 'key'>>([
  {},
  { value: '' },
  { operator: 'timeDuration', value: 'someday' },
  { operator: 'from', value: 'soon' },
  { operator: 'custom' },
])('ignores the incomplete filter %o', detail => {
  expect(isCompleteFilter({ key: 'sold', ...detail })).toBe(false)
})
