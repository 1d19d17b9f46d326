import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

test('a scheduled report that was created in the analytics of repairs is listed, paused and deleted there', async ({
  page,
  signIn,
}) => {
  await signIn('manager', '/statistics/repair')
  await page.getByRole('tab', { name: 'Scheduled' }).click()
  await page.getByRole('button', { name: 'New', exact: true }).click()

  const dialog = page.getByRole('dialog', { name: 'Schedule report' })
  await dialog.getByLabel('Name', { exact: true }).fill('Monday meeting')
  await dialog.getByLabel('Period').selectOption('Last week')
  await dialog.getByRole('radio', { name: 'Weekly' }).press('Space')
  await dialog.getByRole('radio', { name: 'Analytics - reports section' }).press('Space')
  await dialog.getByRole('radio', { name: 'PDF' }).press('Space')
  await dialog.getByRole('button', { name: 'Save' }).dblclick()
  const row = page.getByRole('link', { name: /Monday meeting/ })
  await expect(row).toContainText('Every week: Monday · Analytics')
  await expectAccessible(page)

  await page.getByRole('button', { name: 'Actions for Monday meeting' }).click()
  await page.getByRole('menuitem', { name: 'Pause' }).click()
  await expect(row).toContainText('Paused')

  await page.getByRole('tab', { name: 'Documents' }).click()
  await page.reload()
  await page.getByRole('button', { name: /Monday meeting/ }).click()
  await expect(page.getByText('No reports yet.')).toBeVisible()

  // The reports of guest requests are in a separate list.
  await page.goto('/#!/statistics/guest?part=scheduling')
  await expect(page.getByText(/^No scheduled reports yet/)).toBeVisible()
  await page.goBack()
  await page.getByRole('tab', { name: 'Scheduled' }).click()
  await page.getByRole('button', { name: 'Actions for Monday meeting' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('dialog', { name: 'Delete schedule report' }).getByRole('button', { name: 'Delete' }).click()
  await expect(row).toBeHidden()
})
