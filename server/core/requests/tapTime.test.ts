import { expect, test, vi } from 'vitest'
import { tapTime } from './tapTime.ts'

test.each<[string, { clock: number; waited?: number; way?: number }, number]>([
  ['what is sent at once counts from now', { clock: 0, waited: 0 }, 0],
  ['also by a clock that is slow', { clock: -50, waited: 0 }, 0],
  ['also where no tap is told', { clock: 600 }, 0],
  ['what had to wait counts from the tap', { clock: 0, waited: 600, way: 20 }, -620],
  ['also by a wrong clock', { clock: -3600, waited: 600 }, -600],
  ['and never from a time to come', { clock: 30, waited: 10 }, 0],
])('%s', (_, { clock, waited, way = 0 }, expected) => {
  const now = 1_800_000_000
  vi.useFakeTimers({ now: now * 1000 })
  const sent = now - way + clock
  const time = tapTime({
    headers: { 'x-request-time': String(sent) },
    body: { createTime: waited === undefined ? waited : sent - waited },
  })
  vi.useRealTimers()
  expect(time - now).toBe(expected)
})
