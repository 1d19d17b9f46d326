/*
 * Checks the calculations behind the charts, and the chart of created and done entries, against
 * fixed dates and counts. Periods are first split into buckets, paired with compared days and
 * grouped by length. List addresses, room counts, colours and category branches follow. Small
 * helpers build the inputs, such as day numbers from date texts, a partial chart context and a
 * category tree.
 */
import BarChart from '@/ui/charts/BarChart.vue'
import type { Chart } from '@/ui/charts/chart.ts'
import LineChart from '@/ui/charts/LineChart.vue'
import RingChart from '@/ui/charts/RingChart.vue'
import { parseDay } from '@api/time/days.ts'
import type { TimeBucket } from '@api/analytics/timeBuckets.ts'
import type { Period } from '@api/time/periods.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { expect, test } from 'vitest'
import type { Component } from 'vue'
import type { ChartContext } from './chartContext.ts'
import { createDone } from './createDone.ts'
import { entryListUrl } from './entryList.ts'
import { countWorks, rampColor } from './roomCharts.ts'
import { comparisonBuckets, groupingFor, timeBuckets, bucketValue } from './timeBuckets.ts'
import { branchesOf, topRows, type NodeCount } from './typeCount.ts'

const period = (first: string, last: string) => ({ first: parseDay(first)!, last: parseDay(last)! })

test.each<[TimeBucket, first: string, last: string, count: number, keys: string[]]>([
  ['day', '01.01.2024', '30.01.2024', 30, ['01.01.2024', '30.01.2024']],
  // The period ends on a Monday, so that its last week has only one day.
  ['week', '06.01.2024', '12.02.2024', 7, ['1.2024', '7.2024']],
  ['week', '29.12.2024', '01.01.2025', 2, ['52.2024', '1.2025']],
  ['month', '31.01.2023', '01.03.2023', 3, ['01.2023', '03.2023']],
  ['month', '31.12.2023', '01.01.2024', 2, ['12.2023', '01.2024']],
  ['year', '31.12.2023', '01.01.2025', 3, ['2023', '2025']],
])('splits a period by %s, from %s to %s', (size, first, last, count, keys) => {
  const span = period(first, last)
  const buckets = timeBuckets(size, span)
  expect(buckets).toHaveLength(count)
  expect([buckets[0]!.key, buckets.at(-1)!.key]).toEqual(keys)
  // The buckets cover the period without gaps or overlaps.
  expect(buckets[0]!.first).toBe(span.first)
  expect(buckets.at(-1)!.last).toBe(span.last)
  // `slice(1)` shifts the index, so `buckets[at]` is the bucket just before `bucket`.
  expect(buckets.slice(1).every((bucket, at) => bucket.first === buckets[at]!.last + 1)).toBe(true)
})

// Three days beside seven give 1, 1, 1 and a last bucket with the four days left over, so that no
// compared day is lost. Months keep the lengths of the compared year, hence 29 days for February
// 2024.
test.each<[TimeBucket, days: string[], others: string[], lengths: number[]]>([
  // The first period lasts from a Tuesday to a Thursday, the one before from a Saturday to a Monday.
  ['week', ['24.11.2026', '24.12.2026'], ['24.10.2026', '23.11.2026'], [6, 7, 7, 7, 4]],
  ['day', ['01.12.2026', '03.12.2026'], ['01.11.2026', '07.11.2026'], [1, 1, 1, 4]],
  ['day', ['01.12.2026', '03.12.2026'], ['01.11.2026', '02.11.2026'], [1, 1]],
  ['month', ['01.01.2025', '31.03.2025'], ['01.01.2024', '31.03.2024'], [31, 29, 31]],
])('pairs each %s of %s with days from %s', (size, days, others, lengths) => {
  const [span, before] = [days, others].map(([first, last]) => period(first!, last!)) as [Period, Period]
  const buckets = comparisonBuckets(size, span, before)
  expect(buckets.map(({ first, last }) => last - first + 1)).toEqual(lengths)
  // With a count of 1 on each compared day, the value of a bucket must equal its length; a day
  // skipped or counted twice would show.
  const everyDay = Object.fromEntries(timeBuckets('day', before).map(({ key }) => [key, 1]))
  expect(buckets.map(bucket => bucketValue(() => everyDay)(undefined, bucket))).toEqual(lengths)
})

// The cases come in pairs around each limit: 30 days still go by day, 31 by week.
test.each([
  [30, 'day'],
  [31, 'week'],
  [210, 'week'],
  [211, 'month'],
  [915, 'month'],
  [916, 'year'],
])('groups %d days by %s', (days, size) => {
  expect(groupingFor('auto', { first: 0, last: days - 1 })).toBe(size)
})

// Whole strings are compared, so the order of the parameters matters. The undefined `priorityMin`
// must vanish, and only the built-in key is put in lower case.
test.each([
  [
    { tmType: 'REPAIR', quorlID: 2, ...period('01.02.2024', '29.02.2024') },
    { showDone: 1, priorityMin: undefined },
    '/repair?showDone=1&periodStart=01.02.2024&periodEnd=29.02.2024&quorlID=2&counted=1&parkingState=normal',
  ],
  [{ tmType: 'lostFound', quorlID: 1 }, { state: 'done' }, '/tmTool/lostFound?state=done&quorlID=1&counted=1'],
])('links to the list of the counted entries: %o', (counted, query, address) => {
  expect(entryListUrl(counted, query)).toBe(address)
})

const context = (settings: Partial<ChartContext>) =>
  ({
    quorlID: 1,
    span: period('01.02.2024', '12.02.2024'),
    listUrl: (query, days) => JSON.stringify([query, days && days.last - days.first + 1]),
    ...settings,
  }) as ChartContext

test.each<[Partial<ChartContext>, shape: Component, values: number[][], includesDone?: boolean]>([
  // More entries were done than created.
  [{}, RingChart, [[0], [5]]],
  [{ includeDone: true }, BarChart, [[3], [5]], true],
  [{ sumDiagType: 'bar' }, BarChart, [[3], [5]], true],
  [
    { groupBy: 'week' },
    BarChart,
    [
      [5, 1],
      [0, 0],
      [0, 2],
    ],
    true,
  ],
  [{ groupBy: 'day' }, LineChart, [...Array.from({ length: 12 }, () => [0, 0])], true],
])('renders created and done entries with the settings %o', (settings, shape, values, includesDone) => {
  const chosen = context(settings)
  expect(createDone.requests(chosen)[0]!.body).toMatchObject({ includeDoneInTimespan: includesDone })
  // Created adds up to 3 and done to 5, so the ring's rest is 3 - 5, held at 0. Both '5.2024' and
  // '05.2024' count for week 5. No single day has such a key, so all twelve day rows are 0, yet
  // the chart is drawn.
  const answer = { success: true, statsCreated: { '5.2024': 1, '7.2024': 2 }, statsDone: { '05.2024': 5 } }
  const drawn = createDone.render([answer], chosen)!
  expect(drawn.component).toBe(shape)
  expect((drawn.props as { chart: Chart }).chart.rows.map(row => row.values)).toEqual(values)
})

test('counts work items by state, in total and for vacant and occupied rooms', () => {
  const rows = [
    { workStatus: 'rework', vacant: 2, occupied: '1' },
    { workStatus: 'open', vacant: 1, unassigned_vacant: 1 },
  ]
  // Rework counts as pickup: 2 vacant and '1' occupied make 3, so counts that arrive as text must
  // be added as numbers.
  expect(countWorks(rows)).toMatchObject({
    overallCount: 4,
    statusCount_pickup: 3,
    occupied_statusCount_pickup: 1,
    statusCount_dirty: 1,
    statusCount_unassigned: 1,
  })
})

// The share of the way from low to high sets the colour. For 0 between -20 and 140 it is 20 / 160
// = 0.125, so green is 0.25 * 255, about 64 or hex 40. Halfway, at 60, red and green are both
// full.
test.each([
  [0, -20, 140, '#ff4000'],
  [60, -20, 140, '#ffff00'],
  [100, -50, 170, '#a2ff00'],
])('colours an accuracy of %d % between red and green', (step, low, high, color) => {
  expect(rampColor(step, low, high)).toBe(color)
})

const node = (ID: number, name: string, children: CategoryTreeNode[] = []): CategoryTreeNode => ({ ID, name, children })
const root = node(1, 'Hotel', [node(2, 'Floor', [node(3, '101'), node(4, '102')]), node(5, 'Cellar'), node(6, 'Roof')])
const getPath = (id: unknown, from = root): CategoryTreeNode[] | undefined => {
  if (from.ID === id) return [from]
  const below = from.children!.map(child => getPath(id, child)).find(Boolean)
  return below && [from, ...below]
}

test('a floor includes the entries of its rooms, and branches without entries are omitted', () => {
  const counted = [
    { ID: 3, Anzahl: '4' },
    { ID: 6, Anzahl: 2 },
    { ID: 1, Anzahl: 9 },
    { ID: 2, Anzahl: 1 },
  ]
  // Floor has 1 entry of its own and 4 from room 101. The 9 entries of the root itself belong to
  // no branch, and Cellar has none.
  expect(branchesOf(root, counted, { getPath }).map(({ node, count }) => [node.name, count])).toEqual([
    ['Floor', 5],
    ['Roof', 2],
  ])
})

// The row that sums up the others counts towards the limit: with 5, four rows remain and 4 + 3 + 2
// + 1 make 10. Even a limit of 50 gives only 20 rows, the last being 6 + 5 + 4 + 3 + 2 + 1 = 21.
test.each([
  [5, 8, [8, 7, 6, 5, 10]],
  [10, 3, [3, 2, 1]],
  [50, 25, [...Array.from({ length: 19 }, (_, at) => 25 - at), 21]],
])('with a limit of %d, shows the largest rows and sums up the others', (most, count, shown) => {
  const rows: NodeCount[] = Array.from({ length: count }, (_, at) => ({ ID: at + 1, Anzahl: count - at }))
  expect(topRows(rows, most).map(({ Anzahl }) => Anzahl)).toEqual(shown)
})
