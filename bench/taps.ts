import type { Locator, Page } from '@playwright/test'
import { signIn, slowPage, type Hotel, type Row } from './harness.ts'

/** Records how long the browser says each tap took: from the touch until its effect was rendered. */
export function watchTaps() {
  const times: number[] = []
  const observer = new PerformanceObserver(list => times.push(...list.getEntries().map(({ duration }) => duration)))
  observer.observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit)
  Object.assign(window, { slowestTap: () => Math.max(0, ...times) })
}

export const slowestTap = (page: Page) =>
  page.evaluate(() => (window as unknown as { slowestTap(): number }).slowestTap())

/** Taps through menus, lists, entries, filters, notifications and the search. */
async function walk(page: Page) {
  async function tap(what: Locator) {
    // No user taps faster than they can read.
    await page.waitForTimeout(400)
    await what.first().click()
  }
  const button = (name: string | RegExp) => tap(page.getByRole('button', { name, exact: true }))
  const row = () => tap(page.locator('.entry-row a'))
  async function escape() {
    await page.waitForTimeout(400)
    await page.keyboard.press('Escape')
  }
  await page.goto('/#!/home')
  await page.getByRole('heading', { name: 'Home' }).waitFor()
  for (const area of ['Repair', 'News', 'Tasks']) {
    await button('Menu')
    await tap(page.getByRole('navigation').getByRole('link', { name: area }))
    await page.locator('.entry-row a').first().waitFor()
    await button('Filter')
    await escape()
    await row()
    await button('Back')
    await button(/^Notifications/)
    await escape()
  }
  await button('Search')
  await page.keyboard.type('tap')
  await page.keyboard.press('Enter')
  await row()
}

/**
 * Measures how fast taps take effect on an old phone, when a user of a large hotel group taps through the app right
 * after its start, and once more.
 */
export async function taps(hotel: Hotel): Promise<Row[]> {
  const visitor = await hotel.newBrowserProfile()
  await signIn(visitor, 'admin')
  const page = await slowPage(visitor)
  await page.addInitScript(watchTaps)
  await page.goto('/')
  await walk(page)
  await walk(page)
  const measured = await slowestTap(page)
  await visitor.close()
  return [{ what: 'The slowest tap, on a slow phone', measured, limit: 100, unit: 'ms' }]
}
