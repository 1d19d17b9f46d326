import { expect, it, vi } from 'vitest'
import { createFileStore } from './fileStore.ts'

it('a photo can be sent even if IndexedDB never responds', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('indexedDB', { open: () => ({}) })
  const { put, read } = createFileStore('photos')
  const photo = new File(['drip'], 'tap.jpg')
  const storing = put(photo)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await read(await storing)).toBe(photo)
})
