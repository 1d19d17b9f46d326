import { parseDay } from '@api/time/days.ts'
import type { ReportMeta, ReportSchedule, ReportTime } from '@api/entries/reports.ts'
import { expect, test } from 'vitest'
import { filterValues } from './filterFields.ts'
import {
  columnsOf,
  metaOf,
  newSchedule,
  timeOf,
  valuesOf,
  type ReportOptions,
  type ScheduleValues,
} from './scheduleForm.ts'
import { scheduleSentence } from './scheduleTexts.ts'

const today = parseDay('24.12.2026')!
const timeZone = 'Europe/Berlin'
const often = { timeZone, isRepeat: 'Y', step: 1, reportStartDate: '2026-12-25' } as const
const schedule = (time: ReportTime): ReportSchedule => ({
  ...time,
  ID: 1,
  quorlID: 1,
  createrID: 1,
  createTime: 1,
  reportName: 'Ideas',
  reportType: 'ideasExport',
  outputAs: 'email',
  recipientEmails: 'ann@hotel.example;ben@hotel.example',
  reportStatus: 'active',
  mayEdit: true,
  hotels: 'Hill House',
  version: 'a',
  meta: {
    reportFields: ['title'],
    filters: { duration: 'lastWeek', fromDate: '', toDate: '', sort: 'state' },
    reportFilterDetails: [
      { key: 'state', value: 'blue' },
      { key: 'bought', operator: 'timeDuration', value: 'lastYear' },
      { key: 'sold', operator: 'custom', value: '01.12.2026', valueTo: '24.12.2026' },
      { key: 'seen', operator: 'to', value: '24.12.2026' },
    ],
  },
})

const dates = { caption: 'Date', operators: [], detail: { inputType: 'date' } } as const
const offered: ReportOptions = {
  columns: { name: 'reportFields', options: ['title', 'text'].map(value => ({ value, label: value })) },
  reportFilters: {
    state: { caption: 'State', detail: { inputType: 'choice', options: [] } },
    bought: dates,
    sold: dates,
    seen: dates,
    words: { caption: 'Words', detail: { inputType: 'text' } },
  },
}

test.for<[string, ReportTime]>([
  ['On 2 January at 09:05', { timeZone, isRepeat: 'N', reportDateTime: '2027-01-02 09:05:00' }],
  ['Every 3 days at 06:30', { ...often, repeatBasis: 'daily', step: 3, reportDateTime: '0000-00-00 06:30:00' }],
  [
    'Every week: Monday and Friday at 06:30',
    { ...often, repeatBasis: 'weekly', repeatDay: '1000100', reportDateTime: '0000-00-00 06:30:00' },
  ],
  [
    'Every 2 months, on the last day at 23:59',
    { ...often, repeatBasis: 'monthly', step: 2, repeatDate: '31', reportDateTime: '0000-00-00 23:59:00' },
  ],
  [
    'Every month, on the last Sunday at 00:00',
    { ...often, repeatBasis: 'monthly', repeatDate: '5', repeatDay: '7', reportDateTime: '0000-00-00 00:00:00' },
  ],
  ['Every year: 5 March at 07:30', { ...often, repeatBasis: 'yearly', reportDateTime: '0000-03-05 07:30:00' }],
])('%s: stays the same when it is saved unchanged', ([sentence, time]) => {
  const stored = schedule(time)
  const values: ScheduleValues = {
    ...newSchedule(timeZone),
    ...valuesOf(stored, today),
    columns: columnsOf(stored.meta!, offered),
    ...filterValues(offered.reportFilters, stored.meta!),
  }
  expect(timeOf(values, timeZone)).toEqual(time)
  expect(metaOf(values, stored.meta!, offered)).toEqual(stored.meta)
  expect(scheduleSentence(time, values)).toBe(`${sentence}, by e-mail to 2 addresses`)
})

test("names the time zone if it differs from the device's", () => {
  const time = {
    ...often,
    timeZone: 'Pacific/Kiritimati',
    repeatBasis: 'daily',
    reportDateTime: '0000-00-00 06:30:00',
  } as const
  const sentence = scheduleSentence(time, { outputAs: 'analytics', recipients: [] }, 1_800_000_000)
  expect(sentence).toBe('Every day at 06:30 GMT+14, saved in analytics')
})

test.for([
  ['Europe/Berlin', '2027-01-01 00:02:00'],
  ['America/New_York', '2026-12-31 18:02:00'],
  ['Asia/Tokyo', '2027-01-01 08:02:00'],
] as const)('a new schedule starts in a few minutes, in the time zone %s', ([timeZone, reportDateTime]) => {
  const now = Date.parse('2026-12-31T22:57:00Z') / 1000
  expect(timeOf(newSchedule(timeZone, now), timeZone)).toEqual({ timeZone, isRepeat: 'N', reportDateTime })
})

test('a filter of the list becomes a filter of the report, and can be removed', () => {
  const meta: ReportMeta = { filters: { sort: 'state', words: 'pool' } }
  const values: ScheduleValues = { ...newSchedule(timeZone), ...filterValues(offered.reportFilters, meta) }
  expect(metaOf(values, meta, { reportFilters: offered.reportFilters })).toEqual({
    filters: { sort: 'state' },
    reportFilterDetails: [{ key: 'words', value: 'pool' }],
  })
  Object.assign(values, filterValues(offered.reportFilters, {}))
  expect(metaOf(values, meta, { reportFilters: offered.reportFilters }).reportFilterDetails).toEqual([])
})
