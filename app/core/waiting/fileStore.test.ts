import { expect, it, vi } from 'vitest'
import { fileStore } from './fileStore.ts'

it('a photo can be sent, too, where the browser never answers when it is to be kept', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('indexedDB', { open: () => ({}) })
  const { put, read } = fileStore('photos')
  const photo = new File(['drip'], 'tap.jpg')
  const kept = put(photo)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await read(await kept)).toBe(photo)
})
