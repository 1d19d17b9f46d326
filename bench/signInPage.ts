import { median, repeat, slowPage, timeUntil, type Hotel, type Row } from './harness.ts'

/** Opens the sign-in page on a new phone, and returns its times and what it has transferred. */
async function visitSignInPage(hotel: Hotel) {
  const visitor = await hotel.newBrowserProfile()
  const page = await slowPage(visitor)
  const network = await visitor.newCDPSession(page)
  await network.send('Network.enable')
  const transfers: number[] = []
  // Responses from a cache have no length.
  network.on('Network.loadingFinished', ({ encodedDataLength: bytes }) => bytes && transfers.push(bytes))

  const usable = await timeUntil(page, 'Continue')
  await page.waitForLoadState('networkidle')
  const firstPaint = await page.evaluate(() => performance.getEntriesByName('first-contentful-paint')[0]!.startTime)
  await visitor.close()
  return { usable, firstPaint, requests: transfers.length, bytes: transfers.reduce((sum, bytes) => sum + bytes, 0) }
}

/** Measures the sign-in page, which is the first page that a new user sees, with an empty cache. */
export async function signInPage(hotel: Hotel): Promise<Row[]> {
  const visits = await repeat(7, () => visitSignInPage(hotel))
  const medianOf = (value: keyof (typeof visits)[number]) => median(visits.map(visit => visit[value]))
  return [
    { what: 'Sign-in page, transferred', measured: medianOf('bytes') / 1000, limit: 180, unit: 'kB' },
    { what: 'Sign-in page, requests', measured: medianOf('requests'), limit: 12, unit: '' },
    { what: 'Sign-in page, first paint on a slow phone', measured: medianOf('firstPaint'), limit: 500, unit: 'ms' },
    { what: 'Sign-in page, usable on a slow phone', measured: medianOf('usable'), limit: 1000, unit: 'ms' },
  ]
}
