import { expect, test } from './test.ts'

declare global {
  interface Window {
    totalShift: number
  }
}

const screens = [
  '/home',
  '/dashboard',
  '/tasks',
  '/news',
  '/housekeeping/overview',
  '/news/detail/1',
  '/tasks/create/1',
]

test.use({ viewport: { width: 360, height: 700 } })

test('pages do not shift while they load, and have enough space for larger text', async ({ page, signIn }) => {
  await signIn('manager')
  // The dashboard remembers the heights of its modules, so open it once before measuring.
  await page.goto('/#!/dashboard')
  await expect(page.getByRole('region', { name: 'Overdue tasks' })).toBeVisible()
  await expect(page.locator('[data-module]:has([aria-busy])')).toHaveCount(0)
  await page.addInitScript(() => {
    window.totalShift = 0
    new PerformanceObserver(list => {
      for (const shift of list.getEntries() as (PerformanceEntry & { value: number })[])
        window.totalShift += shift.value
    }).observe({ type: 'layout-shift', buffered: true })
  })
  for (const screen of screens) {
    await page.goto('about:blank')
    await page.goto(`/#!${screen}`)
    await page.waitForLoadState('networkidle')
    expect(await page.evaluate(() => window.totalShift), `${screen} shifts while loading`).toBeLessThan(0.05)

    const title = page.getByRole('heading', { level: 1 })
    const { height } = (await page.locator('header').first().boundingBox())!
    await page.addStyleTag({ content: 'html { font-size: 130% }' })
    expect((await page.locator('header').first().boundingBox())!.height).toBeCloseTo(1.3 * height, 0)
    await expect(title).toBeInViewport({ ratio: 1 })
    expect(await page.evaluate(() => document.documentElement.scrollWidth), `${screen} is too wide`).toBe(360)
  }
})
