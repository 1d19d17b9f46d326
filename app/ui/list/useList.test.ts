/*
 * Opens lists inside an effect scope and compares the titles they show with the records of a
 * simulated server. Both tests wait for the first answers, stop the scope as leaving a page would,
 * and open the same filters again. What the second page shows must then come from what was kept of
 * the first.
 */
import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { expect, it, vi } from 'vitest'
import { computed, effectScope } from 'vue'
import { selectFilterField, periodFilterField } from './filterFields.ts'
import { fromSettings, parseFilterParams } from './filterParams.ts'
import type { ListDescription } from './listDescription.ts'
import { useList } from './useList.ts'

interface Repair {
  ID: number
  type: 'REPAIR'
  state: string
  title: string
}

const repair = (ID: number, state: string, title: string): Repair => ({ ID, type: 'REPAIR', state, title })
const repairs = [repair(1, 'open', 'Lamp'), repair(2, 'done', 'Tap'), repair(3, 'open', 'Lift')]
/**
 * Without a saved state the request carries `open`, the filter's `otherwise`, so `{}` yields
 * repairs 1 and 3.
 */
const server = vi.fn(async (_path: string, { body }: { body: string }) => {
  const { state } = JSON.parse(body) as { state: string }
  return new Response(JSON.stringify({ events: repairs.filter(one => one.state === state) }))
})

const repairList = (): ListDescription<Repair> => ({
  title: 'Repairs',
  type: 'REPAIR',
  url: 'repairs.json',
  items: 'events',
  key: ({ ID }) => String(ID),
  filters: [
    selectFilterField({ name: 'state', label: 'State', options: [], otherwise: 'open' }),
    periodFilterField({ from: -14, to: 3 }),
  ],
  empty: 'Nothing to do',
})

/** Opens a page with a list for each of these saved filter sets. The URL of the page contains no filters. */
function openPage(saved: object[]) {
  const scope = effectScope()
  const lists = scope.run(() =>
    saved.map(filters => {
      const { filters: fields } = repairList()
      const texts = computed(() => parseFilterParams(fields, fromSettings(fields, { filters })))
      return useList(repairList, texts)
    }),
  )!
  return { shown: () => lists.map(({ items }) => items.value.map(({ title }) => title)), leave: () => scope.stop() }
}

it('several lists on one page update themselves, and are restored when the user returns', async () => {
  ajax.setUID(7)
  vi.stubGlobal('fetch', server)
  const filters = [{}, { state: 'done' }, {}]
  const page = openPage(filters)
  await vi.waitFor(() => expect(page.shown()).toEqual([['Lamp', 'Lift'], ['Tap'], ['Lamp', 'Lift']]))

  // The lists hold copies parsed from JSON, so this alters only what the server will answer. They
  // learn of the change from the event.
  repairs[0]!.title = 'Lamp in the hall'
  events.emit('itemUpdated', { item: repairs[0]! })
  const changed = [['Lamp in the hall', 'Lift'], ['Tap'], ['Lamp in the hall', 'Lift']]
  expect(page.shown()).toEqual(changed)

  page.leave()
  // Compared without waiting, so the titles can't come from a new response.
  expect(openPage(filters).shown()).toEqual(changed)
})

it('shows offline what was loaded the day before', async () => {
  // Only `Date` is faked, so timers keep running while the test waits. Months count from 0: this
  // is 31 December, 22:00.
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 22), toFake: ['Date'] })
  ajax.setUID(8)
  vi.stubGlobal('fetch', server)
  const evening = openPage([{}])
  await vi.waitFor(() => expect(evening.shown()[0]).toHaveLength(2))
  evening.leave()

  // Only nine hours later, but another day, month and year. The response is found again only if
  // its cache key doesn't depend on the date.
  vi.setSystemTime(new Date(2027, 0, 1, 7))
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('No network')))
  const morning = openPage([{}])
  await vi.waitFor(() => expect(morning.shown()[0]).toHaveLength(2))
  vi.useRealTimers()
})
