import type { ReportRun, ReportTypeInfo } from '@api/entries/reports.ts'
import type { Texts } from '@/ui/list/filterFields.ts'
import { expect, test, vi } from 'vitest'
import { documentDays } from './documentFilters.ts'
import { groupsOf } from './reportGroups.ts'

test.for<[string, Texts, object]>([
  ['the last 30 days', {}, { reportDateFrom: '24.11.2026', reportDateTo: '24.12.2026' }],
  ['those of the figures', { dateRange: 'lastMonth' }, { reportDateFrom: '01.11.2026', reportDateTo: '30.11.2026' }],
  [
    'chosen ones, up to an open end',
    { dateRange: 'custom', start: '01.02.2026', end: '' },
    { reportDateFrom: '01.02.2026', reportDateTo: '' },
  ],
  ['all', { dateRange: 'overall' }, {}],
  [
    'the usual for a word that nobody knows',
    { dateRange: 'x' },
    { reportDateFrom: '24.11.2026', reportDateTo: '24.12.2026' },
  ],
])('documents are asked for by days: %s', ([, texts, days]) => {
  vi.setSystemTime('2026-12-24T12:00:00Z')
  expect(documentDays(texts)).toEqual(days)
})

test('engineering stands before the other documents, whatever came last', () => {
  const run = (reportType: string) => ({ reportType }) as ReportRun
  const info = (moduleGroup: string) => ({ moduleGroup }) as ReportTypeInfo
  const types = { ideasExport: info('idea'), assetExport: info('engineering'), repairToolPDF: info('engineering') }
  const groups = groupsOf(['ideasExport', 'repairToolPDF', 'assetExport'].map(run), types)
  expect(groups.map(({ name, runs }) => [name, runs.length])).toEqual([
    ['engineering', 2],
    ['idea', 1],
  ])
})
