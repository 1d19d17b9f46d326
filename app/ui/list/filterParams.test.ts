/*
 * Runs filter fields through the functions that read an address, build the request, shorten the
 * address again and write the summary, and through those that save filters. The first table uses
 * one list with many kinds of field, while the other tests build just the fields they need. The
 * clock is faked because default and saved periods count from today. The directory in `quorls` is
 * shared: the test of deleted groups needs it unset at its start, and the tests that fill it don't
 * clear it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { buildDirectory, quorls } from '@/core/org/quorls.ts'
import { createTree, type Tree } from '@/core/org/trees.ts'
import {
  selectFilterField,
  flagFilterField,
  linkFilterField,
  treeFilterField,
  orderFilterField,
  personFilterField,
  periodFilterField,
  searchFilterField,
  textFilterField,
  type FilterField,
} from './filterFields.ts'
import {
  changedParams,
  fromSettings,
  requestParams,
  summarize,
  parseFilterParams,
  toSettings,
  dateIndependentKey,
} from './filterParams.ts'

// Months count from 0, so today is 27 March 2026. The default period of -14 to 3 days is therefore
// 13.03.2026 to 30.03.2026.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 27, 15) }))
afterEach(() => void vi.useRealTimers())

const label = (value: string) => ({ value, label: value.toUpperCase() })
/**
 * A function, because `periodFilterField` calculates its default days as soon as it is called. A
 * constant would be built before the clock is faked, and use the real date.
 */
const fields = (): FilterField[] => [
  searchFilterField(),
  selectFilterField({
    name: 'filter',
    label: 'Which ones',
    options: ['my', 'all'].map(label),
    otherwise: 'my',
    inSummary: 'always',
  }),
  selectFilterField({ name: 'state', label: 'State', options: ['', 'done'].map(label) }),
  flagFilterField({ name: 'showExpired', label: 'Overdue', otherwise: true }),
  periodFilterField({ from: -14, to: 3 }),
  textFilterField({ name: 'ticket', label: 'Ticket' }),
  orderFilterField({ label: 'Sort', options: ['time', 'place'].map(label), otherwise: 'time' }),
]
/**
 * Lacks the parameters whose default is empty, such as `state`, since a request leaves them out.
 */
const defaults = { filter: 'my', showExpired: '1', periodStart: '13.03.2026', periodEnd: '30.03.2026', sort: 'time' }

// `sent` holds only what differs from `defaults`, and `address` is the query itself unless a row
// says otherwise. The ticket " 7" is trimmed for the request only, hence two spaces in its
// summary. In the last row, the state is still sent, but the summary names just the search, which
// is exclusive.
it.each([
  { query: {}, sent: {}, address: {}, told: ['MY'] },
  { query: { filter: 'my', other: 'x' }, sent: {}, address: {}, told: ['MY'] },
  {
    query: { filter: 'all', state: 'done', showExpired: '0', sort: 'place', ticket: ' 7' },
    sent: { filter: 'all', state: 'done', showExpired: '0', sort: 'place', ticket: '7' },
    told: ['ALL', 'DONE', 'Ticket  7'],
  },
  {
    query: { periodStart: '25.03.2026' },
    sent: { periodStart: '25.03.2026' },
    told: ['MY', '25.03.2026 – 30.03.2026'],
  },
  // An invalid date is replaced by the default.
  { query: { periodStart: 'soon' }, sent: {}, address: {}, told: ['MY'] },
  { query: { search: 'tap', state: 'done' }, sent: { search: 'tap', state: 'done' }, told: ['Search "tap"'] },
])('parses the parameters $query', ({ query, sent, address = query, told }) => {
  const texts = parseFilterParams(fields(), query)
  expect(requestParams(texts)).toEqual({ ...defaults, ...sent })
  expect(changedParams(fields(), texts)).toEqual(address)
  expect(summarize(fields(), texts)).toEqual(told)
})

it('shows a filter that only a link can set while it is active, so that it can be removed', () => {
  const names = ['from', 'to']
  const priority = linkFilterField({
    names,
    label: () => 'Only high',
    summary: ({ from }) => from!,
    isReadable: text => text !== 'x',
  })
  // The unreadable "x" falls back to the empty default, so the filter is inactive and has no
  // input.
  expect(priority.input?.(parseFilterParams([priority], { from: 'x' }))).toBeUndefined()
  const texts = parseFilterParams([priority], { from: 'high', to: 'high' })
  expect(summarize([priority], texts)).toEqual(['high'])
  expect(priority.input?.(texts)).toMatchObject({ field: { label: 'Only high' }, value: true })
  // Both parameters must be emptied, as the filter stays active while one of them has a value.
  expect(priority.input?.(texts)?.write(false)).toEqual({ from: '', to: '' })
})

it('ignores a type that has been deleted, once the types are loaded', () => {
  const chosen = (types?: Tree) => {
    const type = treeFilterField({ name: 'typeID', label: 'Type', tree: createTree(() => types) })
    return ['6', '7'].map(typeID => parseFilterParams([type], { typeID }).typeID)
  }
  expect(chosen()).toEqual(['6', '7'])
  // 6 is found below node 5; 7 is in no branch, so it falls back to the empty default.
  expect(chosen({ 1: { ID: 5, name: 'Hotel', children: [{ ID: 6, name: 'Taps' }] } })).toEqual(['6', ''])
})

it('ignores a group that has been deleted, once the directory is loaded', () => {
  const person = personFilterField({ label: 'Person or group', type: 'TASK' })
  const parsed = () => ['6', '7'].map(groupID => parseFilterParams([person], { groupID }).groupID)
  expect(parsed()).toEqual(['6', '7'])
  const groups = { 6: { ID: 6, name: 'Kitchen', quorlID: 1, isPublic: 1 as const } }
  const hotel = { ID: 1, name: 'Seaview', products: [] }
  quorls.set(buildDirectory({ quorls: [hotel], users: {}, groups, quorl2user: {}, group2user: {} }))
  // The same field now gives another result, because it looks up the directory on each check, not
  // when it is created.
  expect(parsed()).toEqual(['6', ''])
})

it('keeps the filter by a user whom the server does not know, since the list would show the own entries', () => {
  quorls.set(buildDirectory({ quorls: [], users: {}, groups: {}, quorl2user: {}, group2user: {} }))
  quorls.setMissingUser(9)
  const person = personFilterField({ label: 'Person or group', type: 'NEWS' })
  expect(parseFilterParams([person], { userID: '9' }).userID).toBe('9')
})

it('offers a filter that depends on another one, and changes both', () => {
  const place = selectFilterField({
    name: 'place',
    label: 'Place',
    options: ['', 'a'].map(label),
    also: () => ({ group: '' }),
  })
  const group = selectFilterField({
    name: 'group',
    label: 'Group',
    options: ({ place }) => (place ? ['', 'g'].map(label) : []),
  })
  // Without a place there are no options, and a choice with fewer than two has no input.
  expect(group.input?.({ place: '', group: '' })).toBeUndefined()
  expect(group.input?.({ place: 'a', group: '' })?.field.type).toBe('radio')
  expect(place.input?.({ place: 'a', group: 'g' })?.write('')).toEqual({ place: '', group: '' })
})

it.each([
  { inSeconds: false, start: '25.03.2026', later: '28.12.2026' },
  {
    inSeconds: true,
    start: `@${new Date(2026, 2, 25).getTime() / 1000}`,
    later: `@${new Date(2026, 11, 28).getTime() / 1000}`,
  },
])('saves a period relative to today; in seconds: $inSeconds', ({ inSeconds, start, later }) => {
  const dated = [periodFilterField({ inSeconds }), { params: { filter: '' } }]
  const settings = toSettings(dated, { filter: 'all', periodStart: start, periodEnd: '' })
  // 25 March is two days before today, hence -2. The empty end has no day to count from, so it
  // stays a plain parameter.
  expect(settings).toEqual({ filters: { filter: 'all', periodEnd: '' }, timespanStart: -2 })
  const storedAs = () => dateIndependentKey(dated, fromSettings(dated, settings), [settings])
  const before = storedAs()

  vi.setSystemTime(new Date(2026, 11, 30))
  expect(fromSettings(dated, settings)).toEqual({ filter: 'all', periodStart: later, periodEnd: '' })
  // The dates have moved on to 28 December, but the key must still match the one from March.
  expect(storedAs()).toEqual(before)
})
