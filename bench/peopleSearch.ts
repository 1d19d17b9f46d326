import type { BrowserContext } from '@playwright/test'
import { median, repeat, signIn, slowPage, type Hotel, type Row } from './harness.ts'

/** Returns the time for building the search index of all names, which happens when the first field for users opens. */
async function timeIndex(visitor: BrowserContext): Promise<number> {
  const page = await slowPage(visitor)
  await page.goto('/#!/tasks')
  await page.waitForLoadState('networkidle')
  await page.getByRole('button', { name: 'Filter', exact: true }).click()
  await page.getByRole('button', { name: 'Person or group' }).click()
  await page.getByRole('listbox').getByRole('option').first().waitFor()
  // The page also builds indexes for the trees of other fields, but that of the users is the largest.
  const times = await page.evaluate(() => performance.getEntriesByName('search index').map(({ duration }) => duration))
  await page.close()
  return Math.max(...times)
}

/** Returns the times from each key press until the results are rendered. */
async function timeKeys(visitor: BrowserContext): Promise<number[]> {
  const page = await visitor.newPage()
  await page.goto('/#!/tasks')
  await page.getByRole('button', { name: 'Filter', exact: true }).click()
  await page.locator('button[aria-label="Person or group"]').click()
  await page.getByRole('listbox').getByRole('option').first().waitFor()
  return page.evaluate(async () => {
    const field = document.querySelector<HTMLInputElement>('[role=dialog] [role=combobox]')!
    const times: number[] = []
    for (const word of ['muller', 'smith al', 'reception', 'anna']) {
      for (let length = 1; length <= word.length; length++) {
        field.value = word.slice(0, length)
        const start = performance.now()
        field.dispatchEvent(new Event('input', { bubbles: true }))
        // Run the microtasks that render the results of this input.
        for (let step = 0; step < 5; step++) await Promise.resolve()
        document.querySelector('[role=listbox]')?.getBoundingClientRect()
        times.push(performance.now() - start)
        await new Promise(done => setTimeout(done, 50))
      }
    }
    return times
  })
}

/** Measures the search for a colleague among 5,000 users. */
export async function peopleSearch(hotel: Hotel): Promise<Row[]> {
  const visitor = await hotel.newBrowserProfile()
  await signIn(visitor, 'admin')
  const making = await repeat(7, () => timeIndex(visitor))
  const keys = await timeKeys(visitor)
  await visitor.close()
  return [
    { what: 'People search, a key press to its hits', measured: median(keys), limit: 16, unit: 'ms' },
    {
      what: 'People search, making the index on a slow phone',
      measured: median(making),
      limit: 300,
      unit: 'ms',
    },
  ]
}
