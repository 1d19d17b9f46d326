/*
 * Checks that a file stays usable through slow storage, deletion and repeated reading. The first
 * test stubs the database and the last one mocks the table access, so each of them controls what
 * the storage answers.
 */
import { openIndexedDbTable } from '@/device/indexedDbTable.ts'
import { expect, it, vi } from 'vitest'
import { createFileStore, type PendingFile } from './fileStore.ts'

vi.mock('@/device/indexedDbTable.ts', { spy: true })

it('a photo can be sent even if IndexedDB never responds', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('indexedDB', { open: () => ({}) })
  const { put, read } = createFileStore('photos')
  const photo = new File(['drip'], 'tap.jpg')
  const storing = put(photo)
  // `put()` resolves once the write succeeds or fails, so the table access has to give up within
  // these ten seconds.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await read(await storing)).toBe(photo)
})

it('a photo that is added again while its first copy is being deleted gets a new key', () => {
  const { add, cleanUpHooks } = createFileStore('photos')
  const photos = ['tap.jpg', 'floor.jpg'].map(name => new File([name], name))
  const stored = photos.map(add)
  const { changed } = cleanUpHooks((files: PendingFile[]) => files)
  // Not awaited, because `remove()` forgets both keys before its first wait.
  void changed([], stored)
  expect(add(photos[1]!)).not.toEqual(stored[1])
})

it('a stored photo is read again for each attempt to send it, but not stored again', async () => {
  const readPhoto = () => Promise.resolve(new File(['drip'], 'tap.jpg') as never)
  vi.mocked(openIndexedDbTable).mockReturnValueOnce(readPhoto)
  const { add, read } = createFileStore('photos')
  const stored = { key: '7 photo', name: 'tap.jpg' }
  const firstCopy = await read(stored)
  const secondCopy = await read(stored)
  expect(secondCopy).not.toBe(firstCopy)
  // `add()` finds a known file by identity, and only the latest copy is remembered: `firstCopy`
  // would get a new key.
  expect(add(secondCopy!)).toEqual(stored)
})
