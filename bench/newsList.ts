import type { Page } from '@playwright/test'
import { median, repeat, signIn, slowPage, type Hotel, type Row } from './harness.ts'

/** Measures the time until the first rows of the news list are rendered from the cache. */
const timeList = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>(done => {
        const start = performance.now()
        const observer = new MutationObserver(() => {
          if (!document.querySelector('.entry-row')) return
          observer.disconnect()
          requestAnimationFrame(() => {
            document.body.getBoundingClientRect()
            done(performance.now() - start)
          })
        })
        observer.observe(document.body, { childList: true, subtree: true })
        location.hash = '#!/news'
      }),
  )

/** Scrolls through the list, and returns the durations of a thousand frames, longest first. */
const scroll = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number[]>(done => {
        const frames: number[] = []
        let last = performance.now()
        requestAnimationFrame(function next(now) {
          frames.push(now - last)
          last = now
          scrollBy(0, 40)
          if (frames.length < 1000) requestAnimationFrame(next)
          else done(frames.sort((a, b) => b - a))
        })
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
    const time = await timeList(page)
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
