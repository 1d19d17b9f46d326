import type { Page } from '@playwright/test'
import { median, repeat, signIn, slowPage, type Hotel, type Row } from './harness.ts'

/** Returns the time until a month with its appointments is rendered from the cache. */
const timeStep = (page: Page, step: 'open' | 'other month') =>
  page.evaluate(
    step =>
      new Promise<number>(done => {
        const nameOf = () => document.querySelector('[role=grid]')?.getAttribute('aria-label')
        const previousMonth = nameOf()
        const start = performance.now()
        const observer = new MutationObserver(() => {
          if (!nameOf() || nameOf() === previousMonth || !document.querySelector('[role=grid] i')) return
          observer.disconnect()
          requestAnimationFrame(() => {
            document.body.getBoundingClientRect()
            done(performance.now() - start)
          })
        })
        observer.observe(document.body, { childList: true, subtree: true, attributes: true })
        if (step === 'open') location.hash = '#!/calendar'
        else document.querySelectorAll<HTMLElement>('[role=tab]')[3]!.click()
      }),
    step,
  )

const storedMonth = () =>
  Math.max(...Object.entries(localStorage).map(([key, text]) => (key.includes('calendar2.json') ? text.length : 0)))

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
    opened.push(await timeStep(page, 'open'))
    await page.waitForLoadState('networkidle')
    changed.push(await timeStep(page, 'other month'))
    await page.waitForLoadState('networkidle')
  })
  // The cache is written when the app is idle.
  const size = await (await page.waitForFunction(storedMonth)).jsonValue()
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
