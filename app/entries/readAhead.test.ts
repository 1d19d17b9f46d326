import { expect, it, vi } from 'vitest'
import { nextReader } from './readAhead.ts'

vi.mock('@/core/whenIdle.ts', () => ({ whenIdle: (work: () => unknown) => work() }))

it('reads what is new today, though it comes while what stood there yesterday is being read', async () => {
  const read: string[] = []
  const readNext = nextReader(async (name: string) => read.push(name))
  readNext(['yesterday', 'both'])
  readNext(['both', 'today'])
  await vi.waitFor(() => expect(read).toEqual(['yesterday', 'both', 'today']))
})
