import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

test('a label for every second day of a stay is on tomorrow’s rooms', async ({ page, hotel, signIn }) => {
  // Everybody who is here came yesterday, and stays for some days.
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

  // Nothing typed is lost by the way back.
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
