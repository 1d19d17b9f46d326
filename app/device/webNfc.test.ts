/*
 * Runs the Web NFC code against fake `NDEFReader` classes, whose promises the tests settle
 * themselves. This lets them play through a failed write and a failed start, and check that the
 * code recovers from both without another call from outside.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { ownTags, tagNumber, webNfc } from './webNfc.ts'

afterEach(() => vi.unstubAllGlobals())

// Worked through: 9a is 154, plus 9 is 163, or a3. 80 is 128, the lowest byte that is raised, and
// becomes 89. ff gives 264, which is written as 108 and not cut to one byte. 5d stays, and 00
// shrinks to 0.
it('formats serial numbers as native apps have always stored them', () =>
  expect(tagNumber('04:12:34:9a:bc:5d:80:00:ff')).toBe('4:12:34:a3:c5:5d:89:0:108'))

it('reports scanned tags, but none while it writes one, which it retries until it succeeds', async () => {
  const writes: PromiseWithResolvers<unknown>[] = []
  class NDEFReader extends EventTarget {
    scan = async () => undefined
    write() {
      writes.push(Promise.withResolvers())
      return writes.at(-1)!.promise
    }
  }
  vi.stubGlobal('NDEFReader', NDEFReader)
  // The reader is created inside `webNfc`, so the test gets hold of it as the `this` of the first
  // `addEventListener` call.
  const add = vi.spyOn(EventTarget.prototype, 'addEventListener')
  // An address without "/tag/" splits into one part, so index 1 gives undefined.
  ownTags.codeOf = address => address.split('/tag/')[1]
  const found = vi.fn()
  const nfc = webNfc(found)!
  const reader = add.mock.contexts[0] as EventTarget
  const hold = (address: string) =>
    reader.dispatchEvent(
      Object.assign(new Event('reading'), {
        serialNumber: '04:01',
        message: { records: [{ recordType: 'url', data: new TextEncoder().encode(address) }] },
      }),
    )

  hold('https://hotel.example/tag/pool')
  hold('https://elsewhere.example/')
  expect(found.mock.calls).toEqual([[{ nfcID: '4:1', smartTagID: 'pool' }], [{ nfcID: '4:1', smartTagID: undefined }]])

  const writing = nfc.write('https://hotel.example/tag/spa', new AbortController().signal)
  // `write` first waits for `begin`, so the fake isn't called at once.
  await vi.waitFor(() => expect(writes).toHaveLength(1))
  hold('https://hotel.example/tag/pool')
  // Writing fails because the phone was taken away from the tag too early. The next contact retries it.
  writes[0]!.reject(new DOMException('', 'NetworkError'))
  // The second attempt follows after the retry delay, in real time.
  await vi.waitFor(() => expect(writes).toHaveLength(2))
  writes[1]!.resolve(undefined)
  await writing
  // Still the two calls from before: the tag held during writing wasn't reported.
  expect(found).toHaveBeenCalledTimes(2)
})

it('starts reading when the user returns after turning on NFC', async () => {
  // Only the first scan fails; later ones succeed.
  const scan = vi.fn(async () => undefined).mockRejectedValueOnce(new DOMException('', 'NotReadableError'))
  class NDEFReader extends EventTarget {
    scan = scan
  }
  vi.stubGlobal('NDEFReader', NDEFReader)
  vi.stubGlobal('navigator', { permissions: { query: async () => ({ state: 'granted' }) } })
  webNfc(vi.fn())
  await vi.waitFor(() => expect(scan).toHaveBeenCalledTimes(1))

  const hidden = vi.spyOn(document, 'hidden', 'get')
  // Hidden has to come first, since a visibility event that changes nothing doesn't run the resume
  // callbacks.
  for (const isHidden of [true, false]) {
    hidden.mockReturnValue(isHidden)
    document.dispatchEvent(new Event('visibilitychange'))
  }
  await vi.waitFor(() => expect(scan).toHaveBeenCalledTimes(2))
})
