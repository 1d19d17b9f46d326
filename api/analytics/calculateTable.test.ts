/*
 * Checks the arithmetic of statistics tables with small hand-made metrics: averages, totals,
 * comparisons with an earlier period, hidden columns and trends. The columns come from the real
 * definitions, and cells are read by position, so reordering a definition breaks these tests.
 */
import { expect, test } from 'vitest'
import { columnsOf } from './tableColumns.ts'
import { trendOf, calculateTable } from './calculateTable.ts'
import { tableByName } from './tableByName.ts'

const columns = columnsOf('createDoneTableModule', { type: 'REPAIR' })
/**
 * Metrics are texts, so a count of 0 becomes "0" and stays a measured value. The time is given in
 * minutes but stored in seconds.
 */
const repairs = (created: number, done: number, minutes: number) => ({
  REPAIR_created_total: String(created),
  REPAIR_done_total: String(done),
  REPAIR_resolutionTime_total: String(minutes * 60),
})
const valuesOf = (row?: { cells: { value?: number }[] }) => row?.cells.map(({ value }) => value)

// Hotel 1 took 1000 / 10 = 100 minutes per repair and hotel 3 took 900 / 90 = 10, but the total is
// 1900 / 100 = 19, not their mean of 55. Hotel 2 finished none, so its time is undefined.
test('totals are calculated from the sums of all hotels, not from their averages', () => {
  const metrics = { 1: repairs(14, 10, 1000), 2: repairs(7, 0, 0), 3: repairs(0, 90, 900) }
  const { rows, total, columns: shown } = calculateTable(columns, { days: 7, metrics })
  expect(shown.map(({ uniqueId }) => uniqueId)).toEqual([36, 37, 38, 39, 40])
  expect(rows.map(valuesOf)).toEqual([
    [2, 14, 1.4, 10, 100],
    [1, 7, 0, 0, undefined],
    [0, 0, 13, 90, 10],
  ])
  expect(valuesOf(total)).toEqual([3, 21, 14, 100, 19])
})

test('a comparison only includes hotels that exist in both ranges, each with its own number of days', () => {
  const now = { days: 7, metrics: { 1: repairs(14, 5, 60), 2: repairs(99, 9, 9) } }
  const before = { days: 14, metrics: { 1: repairs(14, 5, 50) } }
  const { rows, total } = calculateTable(columns, now, before)
  expect(rows.map(({ key }) => key)).toEqual(['1'])
  expect(rows[0]!.cells[0]).toEqual({ value: 2, before: 1 })
  // A rise of 20%: 60 / 5 = 12 minutes per repair now, against 50 / 5 = 10 before.
  expect(rows[0]!.cells[5]).toEqual({ value: 20 })
  expect(total.cells).toEqual(rows[0]!.cells)
})

test('a user without data in one of the ranges counts as 0 there', () => {
  const settings = { selectedTool: 'repairTool', type: 'REPAIR', quorlIds: [1], startDate: '', endDate: '' }
  const now = { days: 7, metrics: { 1: repairs(7, 0, 0) } }
  const before = { days: 7, metrics: { 2: repairs(0, 14, 60) } }
  // Called directly, calculateTable would drop user 1, whom `before` lacks, and miss user 2, as it
  // takes its rows from `now`.
  const { rows } = tableByName('createDoneTableModule', settings, { now, before }, true)
  expect(rows.map(({ cells }) => cells.slice(1, 5))).toEqual([
    [{ value: 7, before: 0 }, { value: 0, before: 0 }, { value: 0, before: 0 }, {}],
    [{ value: 0, before: 0 }, { value: 0, before: 2 }, { value: 0, before: 14 }, { before: 4 }],
  ])
})

test('a metric that is missing, or is the number 0, is unknown', () => {
  const [all, done] = columnsOf('housekeepingOverviewTableModule')
  const metrics = { 1: { numCleanRooms: '0' }, 2: { numCleanRooms: 0 as unknown as string } }
  const { rows } = calculateTable([all!, done!], { days: 1, metrics })
  expect(rows.map(valuesOf)).toEqual([
    [0, undefined],
    [undefined, undefined],
  ])
})

// 600 / 30 days / 4 hotels = 5, while the staff is divided by the days only: 60 / 30 = 2.
test('a cluster shows the average of its hotels, except for its number of staff', () => {
  const metrics = { North: { qv_countDone: '600', numCleaners: '60' } }
  const { rows } = calculateTable(
    columnsOf('housekeepingTable_new_3', { perQuorl: true, showAverage: true }),
    { days: 30, metrics },
    undefined,
    { North: 4 },
  )
  expect(valuesOf(rows[0])?.slice(0, 2)).toEqual([5, 2])
})

test('each label has a column for its credits, which is hidden without data', () => {
  const labels = [
    { ID: '7', name: 'VIP' },
    { ID: 3, name: 'Dog' },
  ]
  const ofLabels = columnsOf('credits_table_1', { labels }).slice(5)
  expect(ofLabels.map(({ uniqueId, keys: [key] }) => [uniqueId, key])).toEqual([
    [1003, 'label_Dog_credits_sum'],
    [1007, 'label_VIP_credits_sum'],
  ])
  // No row has a metric for Dog, so its column is left out.
  const { columns: shown } = calculateTable(ofLabels, { days: 1, metrics: { 1: { label_VIP_credits_sum: '4' } } })
  expect(shown.map(({ headerText }) => headerText)).toEqual(['VIP'])
})

// A change of exactly 10% is no trend: 11 after 10 differs by 1, which is the limit. After 0 the
// limit is 0, so any rise counts.
test.each([
  [11, 10, undefined],
  [12, 10, 'up'],
  [8, 10, 'down'],
  [1, 0, 'up'],
  [0, 0, undefined],
  [5, undefined, undefined],
])('%s after %s: %s', (value, before, change) => expect(trendOf({ value, before })).toBe(change))
