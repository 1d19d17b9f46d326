import type { Page } from '@playwright/test'

/** Fills in the open repair form, reloads the page midway, and sends the restored draft. */
export async function sendInterruptedRepair(page: Page, title: string) {
  await page.getByRole('button', { name: 'Furniture' }).click()
  await page.getByLabel('In a few words').fill(title)
  await page.waitForFunction(text => JSON.stringify(localStorage).includes(text), title)
  await page.reload()
  await page.getByRole('button', { name: 'Continue', exact: true }).click()
  await page.getByRole('button', { name: 'Send' }).click()
}
