import { expect, it, vi } from 'vitest'
import { DeferredWithUpdate } from './DeferredWithUpdate.ts'
import { FailedReply } from './reply.ts'
import { useReading } from './useReading.ts'

it.each([
  ['is gone shows no longer', 404, undefined],
  ['is out of reach still shows', 0, 'known'],
])('what %s', async (_, status, shown) => {
  const answer = DeferredWithUpdate.defer<string>()
  answer.resolve('known')
  const { data, failed } = useReading(() => Object.assign(answer.promise, { stored: 'known' }))
  expect(data.value).toBe('known')
  await answer.promise
  answer.reject(new FailedReply({ status, data: {}, request: { method: 'POST', path: 'report', config: {} } }))
  await vi.waitFor(() => expect(failed.value).toBeInstanceOf(FailedReply))
  expect(data.value).toBe(shown)
})
