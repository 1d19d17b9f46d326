import { median, repeat, signIn, slowPage, timeUntilRendered, type Hotel, type Row } from './harness.ts'

/** Measures how fast a user can go through their tasks on an old phone. */
export async function taskScreens(hotel: Hotel): Promise<Row[]> {
  const visitor = await hotel.newBrowserProfile()
  await signIn(visitor, 'technician')
  const page = await slowPage(visitor)
  const lists: number[] = []
  const entries: number[] = []
  const backTimes: number[] = []
  await repeat(9, async () => {
    await page.goto('/#!/settings')
    await page.waitForLoadState('networkidle')
    // All of these pages are rendered from the cache.
    lists.push(await timeUntilRendered(page, 'article', { path: '/repair' }))
    await page.waitForLoadState('networkidle')
    entries.push(await timeUntilRendered(page, 'section.card h2', { tap: 'article a' }))
    await page.waitForLoadState('networkidle')
    backTimes.push(await timeUntilRendered(page, 'article', { tap: '[aria-label=Back]' }))
    await page.waitForLoadState('networkidle')
  })
  await visitor.close()
  // Skip the first time, when the cache is empty.
  const row = (what: string, times: number[]): Row => ({
    what,
    measured: median(times.slice(1)),
    limit: 100,
    unit: 'ms',
  })
  return [
    row('Repairs, from the device, on a slow phone', lists),
    row('From the tap to the entry, on a slow phone', entries),
    row('From the entry back to the list, slow phone', backTimes),
  ]
}
