import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

const openFilters = async (page: Page) => {
  await page.goto('/#!/tasks')
  await page.getByRole('button', { name: 'Filter', exact: true }).click()
}

test('with a thumb: a colleague is found without her umlauts, and is still chosen after a reload', async ({
  page,
  signIn,
}) => {
  await signIn('manager')
  await openFilters(page)
  await expectAccessible(page, '[role=dialog]')
  await page.getByRole('button', { name: 'Person or group' }).click()
  const all = page.getByRole('dialog', { name: 'Find recipients' })
  await all.getByLabel('Search').fill('grossschadl')
  await expectAccessible(page, '[role=dialog]')
  await all.getByRole('option', { name: 'Jürgen Großschädl' }).click()
  await expect(all).toBeHidden()
  await page.getByRole('button', { name: 'Show list' }).click()
  await expect(page).toHaveURL(/userID=\d+/)

  await page.reload()
  await page.getByRole('button', { name: 'Filter', exact: true }).click()
  await page.getByRole('button', { name: 'Remove Jürgen Großschädl' }).click()
  await page.getByRole('button', { name: 'Show list' }).click()
  await expect(page).not.toHaveURL(/userID/)
})

test('with the keyboard alone: typing, arrow keys and Enter; names are never markup', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager')
  await openFilters(page)
  await page.getByRole('combobox', { name: 'Person or group' }).focus()
  await page.keyboard.type("o'hara")
  await expect(page.getByRole('listbox').getByRole('option')).toContainText("<b>O'Hara</b>")
  await expectAccessible(page, '[role=dialog]')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('button', { name: /^Remove <b>/ })).toBeVisible()
  await page.keyboard.press('Backspace')
  await expect(page.getByRole('button', { name: /^Remove/ })).toHaveCount(0)
})
