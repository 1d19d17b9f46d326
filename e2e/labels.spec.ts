import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

test('a label for every second day of a stay is shown on tomorrow’s rooms', async ({ page, hotel, signIn }) => {
  // All current guests arrived yesterday, and stay for some days.
  hotel.sql(
    `UPDATE stays SET arrival = unixepoch() / 86400 - 1, departure = unixepoch() / 86400 + 3 WHERE state = 'here'`,
  )
  await signIn('manager', '/housekeeping/overview')
  await page.getByRole('button', { name: 'More' }).last().click()
  await page.getByRole('menuitem', { name: 'Labels' }).click()
  const dialog = page.getByRole('dialog', { name: 'Labels' })
  await dialog.getByRole('button', { name: 'New label' }).click()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByText('Please specify a name')).toBeVisible()
  await dialog.getByLabel('Name', { exact: true }).fill('Fresh fruit')
  await dialog.getByText('Repeat', { exact: true }).click()
  await dialog.getByRole('radio', { name: 'Periodic task' }).check()
  await dialog.getByLabel('Days or months').selectOption('Day of a stayover')
  await dialog.getByLabel('How many').selectOption('2')
  await expectAccessible(page, '[role=dialog]')

  // Going back asks before it discards the input.
  await dialog.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Stay' }).click()
  await dialog.getByRole('button', { name: 'Save' }).dblclick()
  await expect(dialog.getByRole('button', { name: /Fresh fruit.*Every 2 days of a stay/ })).toHaveCount(1)

  const tomorrow = Math.floor(Date.now() / 1000) + 86_400
  await page.goto('/#!/logout')
  await page.getByRole('button', { name: 'Continue' }).waitFor()
  await signIn('housekeeping', `/housekeeping?day=${tomorrow}`)
  await expect(page.getByText('Fresh fruit').first()).toBeVisible()
})

test('Escape closes only what is on top, and discards no input', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager', '/housekeeping/overview')
  await page.getByRole('button', { name: 'More' }).last().click()
  await page.getByRole('menuitem', { name: 'Labels' }).click()
  const dialog = page.getByRole('dialog', { name: 'Labels' })
  await dialog.getByRole('button', { name: 'New label' }).click()
  const name = dialog.getByLabel('Name', { exact: true })
  await name.fill('Fresh fruit')
  await dialog.getByText('Repeat', { exact: true }).click()
  await dialog.getByRole('radio', { name: 'Periodic task' }).check()
  await dialog.getByRole('button', { name: 'Choose date' }).click()
  const days = page.getByRole('dialog', { name: 'From' })
  await expect(days).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(days).toBeHidden()
  const question = page.getByRole('dialog', { name: 'Discard changes?' })
  await expect(question).toBeHidden()
  await page.keyboard.press('Escape')
  await expect(question).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(question).toBeHidden()
  await expect(name).toHaveValue('Fresh fruit')
})

test('a rule without any weekday or attribute to clean by is not saved, and the form says why', async ({
  page,
  signIn,
}) => {
  await signIn('manager', '/housekeeping/overview')
  await page.getByRole('button', { name: 'More' }).last().click()
  await page.getByRole('menuitem', { name: 'Labels' }).click()
  const dialog = page.getByRole('dialog', { name: 'Labels' })
  await dialog.getByRole('button', { name: 'New rule' }).click()
  await page.getByRole('button', { name: 'Interval cleaning' }).click()
  await dialog.getByLabel('Name', { exact: true }).fill('Weekend')
  // Common areas have no stays, so the rule can't apply to them.
  await expect(dialog.getByRole('radio', { name: 'Common areas' })).toHaveCount(0)
  await dialog.getByRole('radio', { name: 'On certain weekdays' }).check()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByText('Please keep at least one weekday')).toBeVisible()
  await dialog.getByRole('checkbox', { name: 'Saturday' }).check()
  await dialog.getByRole('checkbox', { name: 'Green option' }).check()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByText('Please select at least one PMS attribute')).toBeVisible()
  await dialog.getByRole('checkbox', { name: 'Green option' }).uncheck()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('button', { name: /^Weekend/ })).toBeVisible()
})

test('two users edit the same label, and are asked only about a field that both have changed', async ({
  page,
  browser,
  baseURL,
  signIn,
}) => {
  const other = await (await browser.newContext({ baseURL })).newPage()
  await signIn('manager')
  await signIn('admin', '/', other)
  const form = (at: Page) => at.getByRole('dialog', { name: 'Labels' })
  const name = (at: Page) => form(at).getByLabel('Name', { exact: true })
  const save = (at: Page) => form(at).getByRole('button', { name: 'Save' }).click()
  const open = async (at: Page, label: string) => {
    await at.goto('/#!/home')
    // Go to the home page first, which closes a dialog that is still open.
    await at.getByRole('heading', { name: 'Home' }).waitFor()
    await at.goto('/#!/housekeeping/overview')
    await at.getByRole('button', { name: 'More' }).last().click()
    await at.getByRole('menuitem', { name: 'Labels' }).click()
    await form(at).getByRole('button', { name: label }).click()
    await expect(name(at)).toHaveValue(label)
  }
  await open(page, 'Baby cot')
  await open(other, 'Baby cot')
  await name(other).fill('Cot')
  await save(other)
  await expect(name(other)).toHaveCount(0)
  const unfold = () => form(page).getByText('Add or remove by hand').click()
  await unfold()
  const isOffered = form(page).getByRole('checkbox', { name: 'Can be removed from a room' })
  const was = await isOffered.isChecked()
  await isOffered.click()
  await save(page)
  await expect(name(page)).toHaveCount(0)

  await open(page, 'Cot')
  await unfold()
  await expect(isOffered).toBeChecked({ checked: !was })
  await open(other, 'Cot')
  await name(other).fill('Cradle')
  await save(other)
  await expect(name(other)).toHaveCount(0)
  await name(page).fill('Crib')
  await save(page)
  const question = page.getByRole('region', { name: 'Grace Adeyemi also changed this' })
  await expect(question).toContainText('Cradle')
  await question.getByRole('button', { name: 'Keep mine' }).click()
  await save(page)
  await expect(form(page).getByRole('button', { name: 'Crib' })).toBeVisible()
})
