/*
 * Checks how a query becomes a selection and is written back, how custom dates are ordered and
 * limited, and that names stay distinct. Most cases go through `completed`, which makes the whole
 * round trip. Tools, groups and today are fixed, so the results don't depend on when the tests
 * run.
 */
import type { FilterParams } from '@/ui/list/filterFields.ts'
import { parseDay } from '@api/time/days.ts'
import { expect, test } from 'vitest'
import {
  toUrlParams,
  comparisonParams,
  periodParams,
  hotelParams,
  parseFilter,
  type FilterOptions,
} from './analyticsFilter.ts'
import { hotelGroups, type HotelGroup } from './hotelGroups.ts'

/**
 * All groups begin on this day, which is therefore the expected first day when a query gives only
 * an end.
 */
const begin = parseDay('05.02.2022')!
const group = (key: string, quorlID: string, area: string, quorlIDs: number[]): HotelGroup => ({
  key,
  quorlID,
  area,
  name: key,
  label: key,
  quorlIDs,
  begin,
})
// A cluster may have the same ID as a hotel.
const groups = [
  group('all', '', '', [2, 1]),
  group('coast', '', '1', [1]),
  group('own', '2', '', [2]),
  group('other', '1', '', [1]),
]
const filterOptions: FilterOptions = {
  tools: [
    { key: 'tasks2', type: 'tasks', name: 'Tasks' },
    { key: 'lostAndFound', type: 'LOST', name: 'Lost and found' },
  ],
  // Lost and found is open in hotel 2 only. That is why `type=LOST&quorlID=1` is expected to give
  // nothing, though tasks can be seen in hotel 1.
  groups: ({ key }) => (key === 'tasks2' ? groups : groups.slice(2, 3)),
  today: parseDay('13.03.2024')!,
}
const empty: FilterParams = { type: '', ...hotelParams, ...periodParams, ...comparisonParams }

/** Parses a query and returns it with defaults, without empty parameters. */
function completed(query: string): string | undefined {
  const texts = { ...empty, ...Object.fromEntries(new URLSearchParams(query)) }
  const selection = parseFilter(texts, filterOptions)
  if (!selection) return undefined
  // The result is compared as a string, so the order in which `toUrlParams` returns its entries
  // matters, too.
  const nonEmpty = Object.entries(toUrlParams(selection, texts)).filter(([, text]) => text)
  return new URLSearchParams(nonEmpty).toString()
}

/**
 * The first tool, but not the first group: without any hotel in the query, the single hotel 2 is
 * expected rather than all of them.
 */
const defaultQuery = 'type=tasks&quorlID=2&dateRange=lastDays_30'
// An unknown tool, period or date falls back to a default, whereas an unknown hotel or cluster
// gives undefined instead of figures of another one. In a comparison, an unknown hotel only ends
// the comparison. `area` counts only together with `view=area`, so `area=2` alone is ignored.
test.each<[given: string, becomes: string | undefined]>([
  ['', defaultQuery],
  ['type=nothing&dateRange=someDay&compareMode=', defaultQuery],
  ['dateRange=custom', defaultQuery],
  ['dateRange=custom&start=32.01.2024', defaultQuery],
  ['type=lostAndFound', 'type=LOST&quorlID=2&dateRange=lastDays_30'],
  ['type=LOST&quorlID=1', undefined],
  ['quorlID=7', undefined],
  ['view=area&area=7', undefined],
  ['view=area', 'type=tasks&view=area&dateRange=lastDays_30'],
  ['view=area&area=1', 'type=tasks&area=1&view=area&dateRange=lastDays_30'],
  // There is a hotel with this ID, but no cluster.
  ['view=area&area=2', undefined],
  ['area=2', defaultQuery],
  [
    'dateRange=lastWeek&compareMode=1&dateRangeCompare=x',
    'type=tasks&quorlID=2&dateRange=lastWeek&compareMode=true&dateRangeCompare=weekBefore',
  ],
  ['compareMode=true&dateRangeCompare=custom', defaultQuery],
  ['dateRange=overall&compareMode=true', 'type=tasks&quorlID=2&dateRange=overall'],
  [
    'compareMode=true&view=benchmark&quorlID=2&quorlIDCompare=1',
    `type=tasks&quorlID=2&view=benchmark&dateRange=lastDays_30&compareMode=true&quorlIDCompare=1`,
  ],
  ['compareMode=true&view=benchmark&quorlID=2&quorlIDCompare=7', defaultQuery],
])('completes the query "%s"', (query, becomes) => {
  expect(completed(query)).toBe(becomes)
  // A completed query has to be stable: completing it once more must not change it.
  if (becomes) expect(completed(becomes)).toBe(becomes)
})

// Reversed dates are swapped, an end after today is cut to 13.03.2024, and a missing bound becomes
// today or the day on which the hotel began.
test.each([
  ['start=01.03.2024&end=05.03.2024', '01.03.2024', '05.03.2024'],
  ['start=05.03.2024&end=01.03.2024', '01.03.2024', '05.03.2024'],
  ['start=01.03.2024&end=01.05.2024', '01.03.2024', '13.03.2024'],
  ['start=01.03.2024', '01.03.2024', '13.03.2024'],
  ['end=01.03.2024', '05.02.2022', '01.03.2024'],
])('parses custom dates: %s', (query, first, last) => {
  const texts = { ...empty, dateRange: 'custom', ...Object.fromEntries(new URLSearchParams(query)) }
  expect(parseFilter(texts, filterOptions)?.period).toEqual({ first: parseDay(first), last: parseDay(last) })
})

test('gives all hotels and clusters different names', () => {
  // One hotel and both clusters are called North, so three entries compete for the same name.
  const hotels = ['North', 'Park'].map((name, at) => ({ ID: at + 1, name, isMember: true, createTime: 0, tools: [] }))
  const areas = [1, 2].map(ID => ({ ID, name: 'North', quorls: hotels, users: [] as [], groups: [] as [] }))
  const names = hotelGroups(hotels, areas).map(({ name }) => name)
  // The first name, that of all hotels together, is a translated text and is left out. Hotels keep
  // their names, and the clusters are numbered from 2.
  expect(names.slice(1)).toEqual(['North (2)', 'North (3)', 'North', 'Park'])
})
