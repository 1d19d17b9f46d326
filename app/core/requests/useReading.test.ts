import { expect, it, vi } from 'vitest'
import { FailedReply } from './reply.ts'
import { useReading } from './useReading.ts'

it.each([
  ['is gone shows no longer', 404, undefined],
  ['is out of reach still shows', 0, 'known'],
])('what %s', async (_, status, shown) => {
  const reply = { status, data: {}, request: { method: 'POST', path: 'report', config: {} } }
  const fresh = Promise.reject<string>(new FailedReply(reply))
  const { data, failed } = useReading(() => Object.assign(Promise.resolve('known'), { stored: 'known', fresh }))
  expect(data.value).toBe('known')
  await vi.waitFor(() => expect(failed.value).toBeInstanceOf(FailedReply))
  expect(data.value).toBe(shown)
})
