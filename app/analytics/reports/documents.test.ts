import type { ReportRun, ReportTypeInfo } from '@api/entries/reports.ts'
import type { FilterParams } from '@/ui/list/filterFields.ts'
import { expect, test, vi } from 'vitest'
import { requestedDates } from './documentFilters.ts'
import { groupByTopic } from './reportGroups.ts'

test.for<[string, FilterParams, object]>([
  ['the last 30 days', {}, { reportDateFrom: '24.11.2026', reportDateTo: '24.12.2026' }],
  [
    'the period of the metrics',
    { dateRange: 'lastMonth' },
    { reportDateFrom: '01.11.2026', reportDateTo: '30.11.2026' },
  ],
  [
    'custom dates with an open end',
    { dateRange: 'custom', start: '01.02.2026', end: '' },
    { reportDateFrom: '01.02.2026', reportDateTo: '' },
  ],
  ['all', { dateRange: 'overall' }, {}],
  [
    'the default for an unknown range',
    { dateRange: 'x' },
    { reportDateFrom: '24.11.2026', reportDateTo: '24.12.2026' },
  ],
])('requests the documents of a period: %s', ([, texts, days]) => {
  vi.setSystemTime('2026-12-24T12:00:00Z')
  expect(requestedDates(texts)).toEqual(days)
})

test('documents about engineering come first, even if others are more recent', () => {
  const run = (reportType: string) => ({ reportType }) as ReportRun
  const info = (moduleGroup: string) => ({ moduleGroup }) as ReportTypeInfo
  const types = { ideasExport: info('idea'), assetExport: info('engineering'), repairToolPDF: info('engineering') }
  const groups = groupByTopic(['ideasExport', 'repairToolPDF', 'assetExport'].map(run), types)
  expect(groups.map(({ name, runs }) => [name, runs.length])).toEqual([
    ['engineering', 2],
    ['idea', 1],
  ])
})
