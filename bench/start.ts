import { median, repeat, signIn, slowPage, timeUntil, type Hotel, type Row } from './harness.ts'

/** Measures how long the app takes to start if the session and its lists are already stored on the phone. */
export async function start(hotel: Hotel): Promise<Row[]> {
  const visitor = await hotel.newBrowserProfile()
  await signIn(visitor, 'admin')
  const times = await repeat(7, async () => {
    const page = await slowPage(visitor)
    const time = await timeUntil(page, 'Home')
    await page.close()
    return time
  })
  await visitor.close()
  return [{ what: 'Start with a stored session on a slow phone', measured: median(times), limit: 1000, unit: 'ms' }]
}
