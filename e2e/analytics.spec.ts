import type { Locator } from '@playwright/test'
import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

test('a manager compares the repairs of two weeks; filter and tab survive a reload and the back button', async ({
  page,
  signIn,
}) => {
  await signIn('manager')
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('link', { name: 'Analytics' }).click()
  await page.getByRole('button', { name: 'Filter' }).click()
  const sheet = page.getByRole('dialog', { name: 'Filter' })
  await sheet.getByRole('radio', { name: 'Repairs' }).check()
  await sheet.getByRole('radio', { name: 'Last week' }).check()
  await sheet.getByRole('radio', { name: 'The week before' }).check()
  // In January, the dates of last week include the year.
  const days = /^\d+ \w+( \d+)? (to \d+ \w+( \d+)?|until now), compared with \d+ \w+( \d+)? to \d+ \w+( \d+)?$/
  await expect(sheet.getByText(days)).toBeVisible()
  await expectAccessible(page, '[role=dialog]')
  await sheet.getByRole('button', { name: 'Show', exact: true }).click()

  const selection = page.getByText('Repairs, last week, compared with the week before')
  const answer = page.getByText(/^Created/).first()
  await expect(answer).toBeVisible()
  await expect(page.getByRole('columnheader', { name: 'Biggest changes' })).toBeVisible()
  await page.getByRole('tab', { name: 'Priorities' }).click()
  await page.reload()
  await expect(selection).toBeVisible()
  await expect(page.getByRole('tab', { name: 'Priorities' })).toHaveAttribute('aria-selected', 'true')
  await expectAccessible(page)

  await page.getByRole('main').getByRole('link').first().click()
  await expect(page).toHaveURL(/\/repair\?.*priorityMin/)
  await page.getByRole('main').getByRole('link').first().click()
  await expect(page).toHaveURL(/\/repair\/detail/)
  await page.goBack()
  await page.goBack()
  await expect(selection).toBeVisible()
  await expect(page.getByRole('tab', { name: 'Priorities' })).toHaveAttribute('aria-selected', 'true')

  // Changing the filter added nothing to the browser history.
  await page.goBack()
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
})

test('hotels can be sorted, grouped into a new cluster, and compared by it', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('admin', '/analytics?type=housekeeping&tab=cleaningTime&view=area')
  const hotels = page.getByRole('region', { name: 'Hotel' })
  await expect(hotels.getByRole('row', { name: /^All properties/ })).toBeVisible()
  await hotels.getByRole('button', { name: /^Stayover/ }).click()
  await expect(hotels.getByRole('columnheader', { name: /^Stayover/ })).toHaveAttribute('aria-sort', 'descending')

  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'New cluster' }).click()
  const dialog = page.getByRole('dialog', { name: 'New cluster' })
  await dialog.getByLabel('Name', { exact: true }).fill('By the sea')
  await dialog.getByRole('button', { name: /^Select all/ }).click()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toBeHidden()

  await page.getByRole('button', { name: 'Filter' }).click()
  const sheet = page.getByRole('dialog', { name: 'Filter' })
  // The labels of the options end with the number of hotels.
  async function choose(field: Locator, name: RegExp) {
    await field.selectOption(await field.getByRole('option', { name }).textContent())
  }
  await choose(sheet.getByLabel('Hotels', { exact: true }), /^By the sea/)
  await sheet.getByRole('radio', { name: 'Other hotels' }).check()
  await choose(sheet.getByRole('combobox', { name: 'Other hotels' }), /^Seaview Hotel/)
  await sheet.getByRole('button', { name: 'Show', exact: true }).click()
  await expect(page.getByText(/^Housekeeping, By the sea, .*compared with Seaview Hotel$/)).toBeVisible()
})

test("a link to hotels without access says so, and leads to the user's own ones", async ({ page, signIn }) => {
  await signIn('manager', '/analytics?type=repair&quorlID=999&dateRange=someDay')
  await expect(page.getByText('You don’t have access to the figures for these hotels.')).toBeVisible()
  await page.getByRole('button', { name: 'Show my hotels' }).click()
  await expect(page.getByText(/last 30 days$/)).toBeVisible()
})

test('the list of repairs links to their statistics, for users with access', async ({ page, signIn }) => {
  await signIn('manager', '/repair')
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Statistics' }).click()
  await expect(page.getByText('Repairs, last 30 days')).toBeVisible()
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page.getByRole('heading', { name: 'Repairs', level: 1 })).toBeVisible()

  await signIn('external', '/statistics/repair')
  await expect(page.getByText('You don’t have access to any figures here.')).toBeVisible()
})
