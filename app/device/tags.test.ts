/*
 * Feeds tags to the module through a simulated device, with fake timers setting the time between
 * scans.
 */
import { expect, it, vi } from 'vitest'
import type { ScannedTag } from './native.ts'

it('reports a tag once while the phone is held to it, and again when the phone returns to it', async () => {
  vi.useFakeTimers()
  let hold = (_tag: ScannedTag): void => undefined
  // Must come before the import, because the modules read `nativeDevice` and subscribe while they
  // load.
  vi.stubGlobal('nativeDevice', { onTag: (listener: typeof hold) => (hold = listener) })
  const { onTagScanned } = await import('./tags.ts')
  const heard: (string | undefined)[] = []
  onTagScanned(({ nfcID }) => void heard.push(nfcID))
  // Each number is the wait before that scan. The third is ignored although 3000 ms have passed
  // since the first, because the repeat at 1500 ms renewed the time.
  for (const [nfcID, later] of [
    ['lobby', 0],
    ['lobby', 1500],
    ['lobby', 1500],
    ['pool', 100],
    ['lobby', 100],
    ['lobby', 5000],
  ] as const) {
    vi.advanceTimersByTime(later)
    hold({ nfcID })
  }
  expect(heard).toEqual(['lobby', 'pool', 'lobby', 'lobby'])
})
