import { expect, it, vi } from 'vitest'
import { RequestError } from './request.ts'
import { useAsyncData } from './useAsyncData.ts'

it.each([
  ['no longer exists is hidden', 404, undefined],
  ['can’t be reloaded stays', 0, 'known'],
])('data that %s', async (_, status, shown) => {
  const response = { status, data: {}, request: { method: 'POST', path: 'report', config: {} } }
  const fresh = Promise.reject<string>(new RequestError(response))
  const { data, failed } = useAsyncData(() => Object.assign(Promise.resolve('known'), { stored: 'known', fresh }))
  expect(data.value).toBe('known')
  await vi.waitFor(() => expect(failed.value).toBeInstanceOf(RequestError))
  expect(data.value).toBe(shown)
})
