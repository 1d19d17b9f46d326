import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'
import type { Page } from '@playwright/test'

const module = (page: Page, name: string) => page.getByRole('region', { name, exact: true })

async function openOptions(page: Page, name: string) {
  await page.getByRole('button', { name: `Actions for ${name}`, exact: true }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  return page.getByRole('dialog')
}

const lists = [
  { name: 'Newest news', list: /\/news\?/, entry: /\/news\/detail\// },
  { name: 'Newest ideas', list: /\/ideas\?/, entry: /\/ideas\/detail\// },
  { name: 'Newest handovers', list: /\/handovers\?/, entry: /\/handover\/detail\// },
  { name: 'Recently completed repairs', list: /\/repair\?/, entry: /\/repair\/detail\// },
]

test('every list can be added to a board, and its rows and heading link to the entries and the list', async ({
  page,
  signIn,
}) => {
  await signIn('reception', '/dashboard')
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.getByRole('button', { name: 'Add module' }).click()
  await page.getByRole('tab', { name: 'Listings of entries' }).click()
  for (const { name } of lists) {
    await page.getByRole('button', { name: `Add ${name}`, exact: true }).click()
    await expect(page.getByRole('listitem').filter({ hasText: name })).toContainText('On the dashboard')
  }
  await page.getByRole('button', { name: 'Close' }).click()
  await page.getByRole('button', { name: 'Done', exact: true }).click()
  await expectAccessible(page)

  for (const { name, list, entry } of lists) {
    const row = module(page, name).getByRole('listitem').first().getByRole('link')
    const title = (await row.locator('strong').textContent())!
    await row.click()
    await expect(page).toHaveURL(entry)
    await page.goBack()
    await page.getByRole('link', { name, exact: true }).click()
    await expect(page).toHaveURL(list)
    // The full list contains the same entry.
    await expect(page.locator('main').getByText(title).first()).toBeVisible()
    await page.goBack()
  }
})

test("the options of a list on a board are stored, and entries disappear once they don't match", async ({
  page,
  signIn,
}) => {
  await signIn('reception', '/dashboard')
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.getByRole('button', { name: 'Add module' }).click()
  await page.getByRole('tab', { name: 'Listings of entries' }).click()
  await page.getByRole('button', { name: 'Add Newest news' }).click()
  await page.getByRole('button', { name: 'Close' }).click()
  const dialog = await openOptions(page, 'Newest news')
  await dialog.getByLabel('Only unread').check()
  await dialog.getByLabel('Creator').check()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('button', { name: 'Done', exact: true }).click()
  await page.waitForLoadState('networkidle')
  await page.reload()

  const rows = module(page, 'Newest news').getByRole('listitem')
  const first = rows.first()
  await expect(first).toContainText('New')
  const title = (await first.locator('strong').textContent())!
  await first.getByRole('link').click()
  await expect(page).toHaveURL(/\/news\/detail\//)
  await page.waitForLoadState('networkidle')
  await page.goBack()
  await expect(rows.filter({ hasText: title })).toHaveCount(0)
  await expect(rows.first()).toBeVisible()

  // A list that fails to load doesn't block the others.
  await page.route('**/news.json', route => route.fulfill({ status: 500, body: '{}' }))
  await page.reload()
  await expect(module(page, 'Overdue tasks').getByRole('listitem').first()).toBeVisible()
  const retryButton = module(page, 'Newest news').getByRole('button', { name: 'Try again' })
  await expect(retryButton).toBeVisible()
  await page.unroute('**/news.json')
  // The click may fail, since a notification can refresh the list before.
  await retryButton.click({ timeout: 5000 }).catch(() => undefined)
  await expect(rows.first()).toBeVisible()
})
