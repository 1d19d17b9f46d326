import type { Page } from '@playwright/test'

/** Writes a repair in the form that is open. The phone ends the page in the middle, and she goes on. */
export async function reportBrokenOff(page: Page, title: string) {
  await page.getByRole('button', { name: 'Furniture' }).click()
  await page.getByLabel('In a few words').fill(title)
  await page.waitForFunction(text => JSON.stringify(localStorage).includes(text), title)
  await page.reload()
  await page.getByRole('button', { name: 'Go on', exact: true }).click()
  await page.getByRole('button', { name: 'Send' }).click()
}
