import type { Page } from '@playwright/test'
import { median, repeat, signIn, slowPage, type Hotel, type Row } from './harness.ts'

/** Returns the time until the next page is rendered from the cache. */
const timeStep = (page: Page, step: 'list' | 'entry' | 'back') =>
  page.evaluate(
    step =>
      new Promise<number>(done => {
        const selector = step === 'entry' ? 'section.card h2' : 'article'
        const start = performance.now()
        const observer = new MutationObserver(() => {
          if (!document.querySelector(selector)) return
          observer.disconnect()
          requestAnimationFrame(() => {
            document.body.getBoundingClientRect()
            done(performance.now() - start)
          })
        })
        observer.observe(document.body, { childList: true, subtree: true })
        if (step === 'list') location.hash = '#!/repair'
        else document.querySelector<HTMLElement>(step === 'entry' ? 'article a' : '[aria-label=Back]')!.click()
      }),
    step,
  )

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
    lists.push(await timeStep(page, 'list'))
    await page.waitForLoadState('networkidle')
    entries.push(await timeStep(page, 'entry'))
    await page.waitForLoadState('networkidle')
    backTimes.push(await timeStep(page, 'back'))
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
