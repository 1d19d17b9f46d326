import { expect, test, vi } from 'vitest'
import { tapTime } from './tapTime.ts'

test.each<[string, { clock: number; waited?: number; way?: number }, number]>([
  ['a request that is sent immediately counts from now', { clock: 0, waited: 0 }, 0],
  ['a request that is sent immediately counts from now, even if the clock is slow', { clock: -50, waited: 0 }, 0],
  ['a request without a tap time counts from now', { clock: 600 }, 0],
  ['a queued request counts from the tap', { clock: 0, waited: 600, way: 20 }, -620],
  ['a queued request counts from the tap, even if the clock is wrong', { clock: -3600, waited: 600 }, -600],
  ['no request counts from a time in the future', { clock: 30, waited: 10 }, 0],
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
