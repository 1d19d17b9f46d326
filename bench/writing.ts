import type { Page } from '@playwright/test'
import { median, repeat, signIn, slowPage, type Hotel, type Row } from './harness.ts'

/** Returns the time from the tap that opens the form until the user could type a title. */
async function timeToForm(page: Page) {
  await page.goto('/#!/tasks')
  await page.waitForLoadState('networkidle')
  await page.getByRole('button', { name: 'New', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Task', exact: true }).click()
  await page.getByRole('dialog', { name: 'Where?' }).waitFor()
  await page.waitForTimeout(400)
  return page.evaluate(
    () =>
      new Promise<number>(resolve => {
        const startTime = performance.now()
        const observer = new MutationObserver(() => {
          if (!document.querySelector('form input[type="text"], form textarea')) return
          observer.disconnect()
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - startTime)))
        })
        observer.observe(document.body, { childList: true, subtree: true })
        document.querySelector<HTMLElement>('[role=dialog][aria-label="Where?"] button')!.click()
      }),
  )
}

/** Returns the times from each key press until its letter is rendered. */
async function timeKeys(page: Page, word: string): Promise<number[]> {
  await page.evaluate(() => {
    const times: number[] = []
    const observer = new PerformanceObserver(list => {
      for (const entry of list.getEntries()) if (entry.name === 'keydown') times.push(entry.duration)
    })
    observer.observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit)
    Object.assign(window, { keyTimes: times })
  })
  for (const letter of word) {
    await page.keyboard.press(letter)
    await page.waitForTimeout(150)
  }
  const slowKeys = await page.evaluate(() => (window as unknown as { keyTimes: number[] }).keyTimes)
  // The browser doesn't report keys that took less than a frame.
  return [...word].map((_, index) => slowKeys[index] ?? 16)
}

/** Selects a template, and returns how long after the last response its title appears in the form. */
const timeTemplate = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>(resolve => {
        const title = document.querySelector<HTMLInputElement>('form input[type="text"], form textarea')!
        document.querySelector<HTMLElement>('form [role=group][aria-label="Template"] button')!.click()
        function checkTitle() {
          if (!title.value) {
            requestAnimationFrame(checkTitle)
            return
          }
          const requests = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
          const lastResponse = Math.max(...requests.map(({ responseEnd }) => responseEnd))
          resolve(performance.now() - lastResponse)
        }
        checkTitle()
      }),
  )

/**
 * Measures how a manager writes a task with a checklist of 200 items on an old phone. Templates are measured on a page
 * that isn't slowed down.
 */
export async function writing(hotel: Hotel): Promise<Row[]> {
  const visitor = await hotel.newBrowserProfile()
  await signIn(visitor, 'manager')
  const page = await slowPage(visitor)
  const opened = await repeat(6, () => timeToForm(page))

  await page.getByRole('button', { name: 'Checklist' }).click()
  const point = page.getByRole('textbox', { name: 'What needs to be done?' })
  await point.first().click()
  await page.evaluate(() => {
    const data = new DataTransfer()
    data.setData('text/plain', Array.from({ length: 200 }, (_, index) => `Point ${index + 1}`).join('\n'))
    document.activeElement!.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true }),
    )
  })
  await page.getByText('Point 200').or(point.last()).first().waitFor()
  await page.waitForTimeout(1000)
  const keys = await timeKeys(page, 'towels')

  const quickPage = await visitor.newPage()
  const filled = await repeat(6, async () => {
    await timeToForm(quickPage)
    await quickPage.getByRole('button', { name: 'All', exact: true }).waitFor()
    return timeTemplate(quickPage)
  })
  await visitor.close()
  return [
    {
      what: 'From the tap to typing a task, on a slow phone',
      measured: median(opened.slice(1)),
      limit: 200,
      unit: 'ms',
    },
    { what: 'From the response to a filled template', measured: median(filled), limit: 50, unit: 'ms' },
    { what: 'A key among 200 points, on a slow phone', measured: median(keys), limit: 50, unit: 'ms' },
  ]
}
