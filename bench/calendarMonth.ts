import type { Page } from '@playwright/test'
import { median, repeat, signIn, slowPage, type Hotel, type Row } from './harness.ts'

/** From a step in the app until a month is laid out with what is on, all of it from the device. */
const timeStep = (page: Page, step: 'open' | 'other month') =>
  page.evaluate(
    step =>
      new Promise<number>(done => {
        const nameOf = () => document.querySelector('[role=grid]')?.getAttribute('aria-label')
        const former = nameOf()
        const start = performance.now()
        const observer = new MutationObserver(() => {
          if (!nameOf() || nameOf() === former || !document.querySelector('[role=grid] i')) return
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

/** Somebody who plans for forty houses looks at their calendars, a thousand appointments a month, on an old phone. */
export async function calendarMonth(hotel: Hotel): Promise<Row[]> {
  const visitor = await hotel.newVisitor()
  await signIn(visitor, 'admin')
  const page = await slowPage(visitor)
  const opened: number[] = []
  const changed: number[] = []
  await repeat(9, async () => {
    await page.goto('/#!/settings')
    // Until the app has opened its first page, it follows no other address.
    await page.getByRole('heading', { name: 'Settings' }).waitFor()
    await page.waitForLoadState('networkidle')
    opened.push(await timeStep(page, 'open'))
    await page.waitForLoadState('networkidle')
    changed.push(await timeStep(page, 'other month'))
    await page.waitForLoadState('networkidle')
  })
  // It is written when nobody does anything.
  const size = await (await page.waitForFunction(storedMonth)).jsonValue()
  await visitor.close()
  // The first time, the device knows nothing yet.
  return [
    {
      what: 'A month of 1,000 appointments, on a slow phone',
      measured: median(opened.slice(1)),
      wanted: 100,
      unit: 'ms',
    },
    { what: 'From it to the next, on a slow phone', measured: median(changed.slice(1)), wanted: 100, unit: 'ms' },
    { what: 'Such a month on the device', measured: size / 1000, wanted: 300, unit: 'kB' },
  ]
}
