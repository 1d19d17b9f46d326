import { expect, it, vi } from 'vitest'
import { prefetchIfStale, createPrefetcher } from './prefetch.ts'

vi.mock('@/core/whenIdle.ts', () => ({ whenIdle: (work: () => unknown) => work() }))

it('prefetches new items that arrive while an older list is being prefetched', async () => {
  const read: string[] = []
  const readNext = createPrefetcher(async (name: string) => read.push(name))
  readNext(['yesterday', 'both'])
  readNext(['both', 'today'])
  await vi.waitFor(() => expect(read).toEqual(['yesterday', 'both', 'today']))
  // Items of an unchanged list aren't prefetched again, even if the device had no space to store them.
  readNext(['both', 'today', 'new'])
  await vi.waitFor(() => expect(read).toEqual(['yesterday', 'both', 'today', 'new']))
})

it('prefetches rarely changing data only every few hours, however often the app starts', async () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 7), toFake: ['Date'] })
  const server = vi.fn(() => Promise.resolve(Response.json({ name: 'Boiler' })))
  vi.stubGlobal('fetch', server)
  const look = () => prefetchIfStale('machine', { ID: 1 })
  expect([await look(), await look()]).toMatchObject([{ name: 'Boiler' }, { name: 'Boiler' }])
  expect(server).toHaveBeenCalledTimes(1)
  vi.setSystemTime(new Date(2026, 11, 31, 12))
  await look()
  expect(server).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
