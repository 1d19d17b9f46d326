import type { Page } from '@playwright/test'
import { median, repeat, signIn, slowPage, type Hotel, type Row } from './harness.ts'

/** Returns the time until a month with its appointments is rendered from the cache. */
const timeMonth = (page: Page, action: 'open calendar' | 'select other month') =>
  page.evaluate(
    action =>
      new Promise<number>(resolve => {
        const shownMonth = () => document.querySelector('[role=grid]')?.getAttribute('aria-label')
        const previousMonth = shownMonth()
        const startTime = performance.now()
        const observer = new MutationObserver(() => {
          const isNewMonth = shownMonth() && shownMonth() !== previousMonth
          const hasAppointments = document.querySelector('[role=grid] i')
          if (!isNewMonth || !hasAppointments) return
          observer.disconnect()
          requestAnimationFrame(() => {
            document.body.getBoundingClientRect()
            resolve(performance.now() - startTime)
          })
        })
        observer.observe(document.body, { childList: true, subtree: true, attributes: true })
        if (action === 'open calendar') location.hash = '#!/calendar'
        else document.querySelectorAll<HTMLElement>('[role=tab]')[3]!.click()
      }),
    action,
  )

/** Returns the size of the largest month in the cache, in characters. 0 if there is none yet. */
function sizeOfStoredMonth(): number {
  const months = Object.entries(localStorage).filter(([key]) => key.includes('calendar2.json'))
  return Math.max(0, ...months.map(([, text]) => text.length))
}

/**
 * Measures how fast the calendar opens on an old phone, for a user with the calendars of forty hotels and a thousand
 * appointments a month.
 */
export async function calendarMonth(hotel: Hotel): Promise<Row[]> {
  const visitor = await hotel.newBrowserProfile()
  await signIn(visitor, 'admin')
  const page = await slowPage(visitor)
  const opened: number[] = []
  const changed: number[] = []
  await repeat(9, async () => {
    await page.goto('/#!/settings')
    // The app ignores changes of the URL until it has opened its first page.
    await page.getByRole('heading', { name: 'Settings' }).waitFor()
    await page.waitForLoadState('networkidle')
    opened.push(await timeMonth(page, 'open calendar'))
    await page.waitForLoadState('networkidle')
    changed.push(await timeMonth(page, 'select other month'))
    await page.waitForLoadState('networkidle')
  })
  // The cache is written when the app is idle.
  const size = await (await page.waitForFunction(sizeOfStoredMonth)).jsonValue()
  await visitor.close()
  // Skip the first time, when the cache is empty.
  return [
    {
      what: 'A month of 1,000 appointments, on a slow phone',
      measured: median(opened.slice(1)),
      limit: 100,
      unit: 'ms',
    },
    { what: 'Changing to another month, on a slow phone', measured: median(changed.slice(1)), limit: 100, unit: 'ms' },
    { what: 'Size of such a month in the cache', measured: size / 1000, limit: 300, unit: 'kB' },
  ]
}
