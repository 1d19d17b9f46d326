/*
 * Checks how the query of an address is read into a choice and written back, using a small fixed
 * offer. Today and the beginning are fixed days, so the expected periods don't depend on when the
 * tests run. A last test covers the names of hotels and clusters.
 */
import type { Texts } from '@/ui/list/filterFields.ts'
import { readDay } from '@api/time/days.ts'
import { expect, test } from 'vitest'
import { addressOf, compared, days, places, readChoice, type Offer } from './choice.ts'
import { hotelGroups, type HotelGroup } from './hotelGroups.ts'

const begin = readDay('05.02.2022')!
/**
 * Only single hotels get a `quorlID` here. `ownHotel()` takes the first group that has one, so
 * `own` has to stay before `other`.
 */
const group = (key: string, quorlID: string, area: string, quorlIDs: number[]): HotelGroup => ({
  key,
  quorlID,
  area,
  name: key,
  label: key,
  quorlIDs,
  begin,
})
// A cluster may have the number of a hotel.
const groups = [
  group('all', '', '', [2, 1]),
  group('coast', '', '1', [1]),
  group('own', '2', '', [2]),
  group('other', '1', '', [1]),
]
const offer: Offer = {
  tools: [
    { key: 'tasks2', type: 'tasks', name: 'Tasks' },
    { key: 'lostAndFound', type: 'LOST', name: 'Lost and found' },
  ],
  // The second tool offers `own` alone. Therefore `type=LOST&quorlID=1` leads to no choice,
  // although hotel 1 is open for tasks.
  groups: ({ key }) => (key === 'tasks2' ? groups : groups.slice(2, 3)),
  today: readDay('13.03.2024')!,
}
const empty: Texts = { type: '', ...places, ...days, ...compared }

/** What an address becomes, without what it leaves open. */
function completed(query: string): string | undefined {
  // The query comes last to override the empty texts.
  const texts = { ...empty, ...Object.fromEntries(new URLSearchParams(query)) }
  const choice = readChoice(texts, offer)
  if (!choice) return undefined
  // `addressOf()` keeps the key order of `empty`, and the result is compared as a string, so
  // expected addresses must list their parameters in that order.
  const chosen = Object.entries(addressOf(choice, texts)).filter(([, text]) => text)
  return new URLSearchParams(chosen).toString()
}

/**
 * What remains when an address names nothing usable: the first tool, the own hotel and the last 30
 * days.
 */
const usual = 'type=tasks&quorlID=2&dateRange=lastDays_30'
test.each<[given: string, becomes: string | undefined]>([
  ['', usual],
  ['type=nothing&dateRange=someDay&compareMode=', usual],
  ['dateRange=custom', usual],
  ['dateRange=custom&start=32.01.2024', usual],
  ['type=lostAndFound', 'type=LOST&quorlID=2&dateRange=lastDays_30'],
  ['type=LOST&quorlID=1', undefined],
  ['quorlID=7', undefined],
  ['view=area&area=7', undefined],
  ['view=area', 'type=tasks&view=area&dateRange=lastDays_30'],
  ['view=area&area=1', 'type=tasks&area=1&view=area&dateRange=lastDays_30'],
  ['view=area&area=2', usual],
  [
    'dateRange=lastWeek&compareMode=1&dateRangeCompare=x',
    'type=tasks&quorlID=2&dateRange=lastWeek&compareMode=true&dateRangeCompare=weekBefore',
  ],
  ['compareMode=true&dateRangeCompare=custom', usual],
  ['dateRange=overall&compareMode=true', 'type=tasks&quorlID=2&dateRange=overall'],
  [
    'compareMode=true&view=benchmark&quorlID=2&quorlIDCompare=1',
    `type=tasks&quorlID=2&view=benchmark&dateRange=lastDays_30&compareMode=true&quorlIDCompare=1`,
  ],
  ['compareMode=true&view=benchmark&quorlID=2&quorlIDCompare=7', usual],
])('the address "%s"', (given, becomes) => {
  expect(completed(given)).toBe(becomes)
  // A completed address must be stable: reading it again may not change it.
  if (becomes) expect(completed(becomes)).toBe(becomes)
})

// Swapped bounds are sorted, an end after today is cut to 13.03.2024, and an open bound becomes
// today or the beginning.
test.each([
  ['start=01.03.2024&end=05.03.2024', '01.03.2024', '05.03.2024'],
  ['start=05.03.2024&end=01.03.2024', '01.03.2024', '05.03.2024'],
  ['start=01.03.2024&end=01.05.2024', '01.03.2024', '13.03.2024'],
  ['start=01.03.2024', '01.03.2024', '13.03.2024'],
  ['end=01.03.2024', '05.02.2022', '01.03.2024'],
])('chosen days: %s', (query, first, last) => {
  const texts = { ...empty, dateRange: 'custom', ...Object.fromEntries(new URLSearchParams(query)) }
  expect(readChoice(texts, offer)?.period).toEqual({ first: readDay(first), last: readDay(last) })
})

test('no two hotels or clusters are offered under the same name', () => {
  const hotels = ['North', 'Park'].map((name, at) => ({ ID: at + 1, name, isMember: true, createTime: 0, tools: [] }))
  // Both clusters share their name with the first hotel, so three groups compete for `North`.
  const areas = [1, 2].map(ID => ({ ID, name: 'North', quorls: hotels, users: [] as [], groups: [] as [] }))
  const names = hotelGroups(hotels, areas).map(({ name }) => name)
  // Leaves out the first group, which this test doesn't check.
  expect(names.slice(1)).toEqual(['North (2)', 'North (3)', 'North', 'Park'])
})
