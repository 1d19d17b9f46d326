import { expect, it, vi } from 'vitest'
import { keepAhead, nextReader } from './readAhead.ts'

vi.mock('@/core/whenIdle.ts', () => ({ whenIdle: (work: () => unknown) => work() }))

it('reads what is new today, though it comes while what stood there yesterday is being read', async () => {
  const read: string[] = []
  const readNext = nextReader(async (name: string) => read.push(name))
  readNext(['yesterday', 'both'])
  readNext(['both', 'today'])
  await vi.waitFor(() => expect(read).toEqual(['yesterday', 'both', 'today']))
  // Also where the device had no room, nothing is read again for a look that brings nothing new.
  readNext(['both', 'today', 'new'])
  await vi.waitFor(() => expect(read).toEqual(['yesterday', 'both', 'today', 'new']))
})

it('asks for what changes seldom once in some hours, however often the app starts', async () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 7), toFake: ['Date'] })
  const server = vi.fn(() => Promise.resolve(Response.json({ name: 'Boiler' })))
  vi.stubGlobal('fetch', server)
  const look = () => keepAhead('machine', { ID: 1 })
  expect([await look(), await look()]).toMatchObject([{ name: 'Boiler' }, { name: 'Boiler' }])
  expect(server).toHaveBeenCalledTimes(1)
  vi.setSystemTime(new Date(2026, 11, 31, 12))
  await look()
  expect(server).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
