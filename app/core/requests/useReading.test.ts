import { expect, it, vi } from 'vitest'
import { FailedReply } from './reply.ts'
import { useReading } from './useReading.ts'

it.each([
  ['no longer exists is hidden', 404, undefined],
  ['can’t be reloaded stays', 0, 'known'],
])('data that %s', async (_, status, shown) => {
  const response = { status, data: {}, request: { method: 'POST', path: 'report', config: {} } }
  const fresh = Promise.reject<string>(new FailedReply(response))
  const { data, failed } = useReading(() => Object.assign(Promise.resolve('known'), { stored: 'known', fresh }))
  expect(data.value).toBe('known')
  await vi.waitFor(() => expect(failed.value).toBeInstanceOf(FailedReply))
  expect(data.value).toBe(shown)
})
