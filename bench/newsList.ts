import type { Page } from '@playwright/test'
import { median, repeat, signIn, slowPage, timeUntilRendered, type Hotel, type Row } from './harness.ts'

/** Scrolls through the list, and returns the durations of a thousand frames, longest first. */
const scroll = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number[]>(resolve => {
        const durations: number[] = []
        let previousTime = performance.now()
        function handleFrame(time: number) {
          durations.push(time - previousTime)
          previousTime = time
          scrollBy(0, 40)
          if (durations.length < 1000) requestAnimationFrame(handleFrame)
          else resolve(durations.sort((a, b) => b - a))
        }
        requestAnimationFrame(handleFrame)
      }),
  )

/** Measures how smoothly the news of a large hotel group open and scroll on an old phone. */
export async function newsList(hotel: Hotel): Promise<Row[]> {
  const visitor = await hotel.newBrowserProfile()
  await signIn(visitor, 'admin')
  const page = await slowPage(visitor)
  const lists = await repeat(9, async () => {
    await page.goto('/#!/settings')
    await page.waitForLoadState('networkidle')
    // The rows are rendered from the cache.
    const time = await timeUntilRendered(page, '.entry-row', { path: '/news' })
    await page.waitForLoadState('networkidle')
    return time
  })
  const frames = await scroll(page)
  await visitor.close()
  return [
    // Skip the first measurement, when the cache was empty.
    { what: 'News, from the device, on a slow phone', measured: median(lists.slice(1)), limit: 100, unit: 'ms' },
    { what: 'The slowest of 1,000 frames of scrolling', measured: frames[0]!, limit: 100, unit: 'ms' },
    { what: 'Frames over 50 ms among them', measured: frames.filter(time => time > 50).length, limit: 5, unit: '' },
  ]
}
