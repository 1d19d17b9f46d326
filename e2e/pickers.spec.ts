import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

const openFilters = async (page: Page) => {
  await page.goto('/#!/tasks')
  await page.getByRole('button', { name: 'Filter', exact: true }).click()
}

test('on a phone: a member is found without typing umlauts, and stays selected after a reload', async ({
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

test('on a phone: "Select" takes the room or member that was typed, and asks if several match', async ({
  page,
  signIn,
}) => {
  await signIn('manager')
  await page.goto('/#!/tasks/create/1')
  const all = page.getByRole('dialog')
  const select = all.getByRole('button', { name: 'Select', exact: true })
  await page.getByRole('button', { name: 'Where?' }).click()
  await all.getByRole('combobox').fill('409')
  await select.click()
  await expect(page.getByRole('button', { name: 'Remove Floor 4 > 409' })).toBeVisible()

  await page.getByRole('button', { name: 'Who will do it?' }).click()
  await all.getByRole('combobox').fill('ma')
  await select.click()
  await expect(all.getByText('Please choose one from the list.')).toBeVisible()
  await all.getByRole('combobox').fill('rosa')
  await select.click()
  await expect(page.getByRole('button', { name: 'Remove Rosa Delgado' })).toBeVisible()
})

test('the back button closes the list and keeps its selection, and only then leaves the form', async ({
  page,
  signIn,
}) => {
  await signIn('manager', '/tasks/create/1')
  await page.getByRole('button', { name: 'Who will do it?' }).click()
  await page.getByRole('option', { name: 'Rosa Delgado' }).click()
  await page.goBack()
  await expect(page.getByRole('button', { name: 'Remove Rosa Delgado' })).toBeVisible()
  await expect(page.getByRole('dialog')).toBeHidden()
  await page.goBack()
  await expect(page.getByRole('dialog')).toContainText('Do you really want to leave')
})

test('by keyboard alone: typing, arrow keys and Enter select a name, which is never interpreted as HTML', async ({
  page,
  hotel,
  signIn,
}) => {
  hotel.sql(`UPDATE users SET name = '<b>O''Hara</b> & "Sons"' WHERE givenName = 'Edith'`)
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager')
  await openFilters(page)
  await page.getByRole('combobox', { name: 'Person or group' }).focus()
  await page.keyboard.type("o'hara")
  await expect(page.getByRole('listbox').getByRole('option')).toContainText("<b>O'Hara</b>")
  await expectAccessible(page, '[role=dialog]')
  await page.keyboard.press('Enter')
  const announcement = page.getByRole('status').filter({ hasText: 'Person or group:' })
  await expect(announcement).toContainText('<b>')
  await expect(page.getByRole('button', { name: /^Remove <b>/ })).toBeVisible()
  await page.keyboard.press('Backspace')
  await expect(announcement).toContainText('Nothing')
  await expect(page.getByRole('button', { name: /^Remove/ })).toHaveCount(0)
})

test('moving on to the next field selects nothing in the previous one', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('admin', '/repair')
  await page.getByRole('button', { name: 'Filter', exact: true }).click()
  await page.getByRole('combobox', { name: 'Person or group' }).click()
  await page.keyboard.type('housekeeping')
  await expect(page.getByRole('listbox').getByRole('option').first()).toBeVisible()
  await page.getByRole('combobox', { name: 'Filter location' }).click()
  await page.keyboard.type('214 seaview')
  const room = page.getByRole('listbox').getByRole('option', { name: '214 Seaview Hotel' })
  await room.click()
  await expect(page.getByRole('button', { name: /^Remove/ })).toHaveCount(1)
})

test('a filter with an invalid date is not applied', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('reception')
  await openFilters(page)
  const filters = page.getByRole('dialog', { name: 'Filter' })
  const end = filters.getByRole('textbox', { name: 'To' })
  await end.fill('32.13.2026')
  await filters.getByRole('button', { name: 'Show list' }).click()
  await expect(filters.getByText('This isn’t a valid date.')).toBeVisible()
  await end.fill('')
  await filters.getByRole('button', { name: 'Show list' }).click()
  await expect(filters).toBeHidden()
})

test('the dialog for memorizing an entry stays open until it is saved, with every tag that was typed', async ({
  page,
  signIn,
}) => {
  await signIn('reception', '/repair')
  await page.getByText('Tap drips').click()
  // Look for this button within the entry, since the list also has one called "More".
  const entry = page.getByRole('region', { name: 'Tap drips' })
  await entry.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByText('Memorize for later').click()
  const dialog = page.getByRole('dialog', { name: 'Memorize options' })
  await dialog.getByLabel('Notes').fill('Ask Ann')
  await page.mouse.click(20, 20)
  // The click outside doesn't close the dialog, but shakes it. Wait for the end of this animation, since the dialog
  // then takes the focus again.
  await expect(page.locator('.q-animate--scale')).toHaveCount(0)

  await dialog.getByRole('button', { name: 'Tags' }).click()
  const words = page.getByRole('dialog', { name: 'Select tags' })
  await words.getByRole('combobox').focus()
  for (const typed of ['Pool', 'Enter', 'Wichtig', 'Enter']) {
    if (typed === 'Enter') await page.keyboard.press(typed)
    else await page.keyboard.type(typed)
  }
  await page.keyboard.type('noise,leak')
  await words.getByRole('button', { name: 'Select', exact: true }).click()

  await dialog.getByLabel('Remind me...').selectOption('In a few days')
  await dialog.getByLabel('Days').fill('-3')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByText('At least 1')).toBeVisible()
  await dialog.getByLabel('Days').fill('3')
  const sent = page.waitForRequest(request => request.postData()?.includes('Ask Ann') ?? false)
  await dialog.getByRole('button', { name: 'Save' }).click()
  expect((await sent).postDataJSON()).toMatchObject({ notes: 'Ask Ann', tags: 'Pool,Wichtig,noise,leak' })
  await expect(dialog).toBeHidden()
})

test('the notes of a memorized task can be changed in the list of memorized entries', async ({ page, signIn }) => {
  await signIn('reception', '/memorized')
  const row = page.locator('[data-row]', { hasText: 'Lift stops between floors' })
  await row.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Options' }).click()
  const dialog = page.getByRole('dialog', { name: 'Memorize options' })
  await dialog.getByLabel('Notes').fill('Use the service lift')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toBeHidden()
  await expect(row).toContainText('Use the service lift')
})

test('deleting a bookmarked entry updates the number of bookmarks in the menu', async ({ page, signIn }) => {
  await signIn('admin', '/news')
  const title = page.getByText('Welcome, Leo!')
  const menu = page.getByRole('button', { name: 'Menu', exact: true })
  const bookmarks = page.getByRole('link', { name: 'Bookmarks' })
  await title.click()
  await page.getByRole('button', { name: 'Bookmark', exact: true }).click()
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await menu.click()
  await expect(bookmarks).toContainText('1')
  await page.goBack()

  await title.click()
  await page.getByRole('button', { name: 'More', exact: true }).last().click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await menu.click()
  await expect(bookmarks).toBeVisible()
  await expect(bookmarks).not.toContainText('1')
})
