import { readFileSync } from 'node:fs'
import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

test('a head housekeeper sees who needed how long, and takes the table with her', async ({ page, signIn }) => {
  await signIn('manager')
  await page.goto('/#!/analytics?type=housekeeping&tab=cleaningTime')
  await page.getByRole('button', { name: 'Each person' }).click()
  const people = page.getByRole('region', { name: 'Person' })
  await expect(people.getByRole('row').nth(2)).toBeVisible()
  await people.getByRole('button', { name: /^Checkout/ }).click()
  await expect(people.getByRole('columnheader', { name: /^Checkout/ })).toHaveAttribute('aria-sort', 'descending')
  await expectAccessible(page)

  await page.getByRole('button', { name: 'Export' }).click()
  const dialog = page.getByRole('dialog', { name: 'Export figures' })
  await dialog.getByRole('checkbox', { name: /^Measured/ }).click()
  await dialog.getByRole('radio', { name: 'CSV' }).check()
  const download = page.waitForEvent('download')
  await dialog.getByRole('button', { name: 'Export' }).click()
  const file = await download
  expect(file.suggestedFilename()).toMatch(/^Housekeeping .*\.csv$/)
  const [head, ...rows] = readFileSync(await file.path(), 'utf8').split('\r\n')
  expect(head).toContain('"All cleanings (Minutes)"')
  expect(head).not.toContain('Measured')
  expect(rows.join()).toContain('"Seaview Hotel"')
})

test('a task tells how complete its checklists were', async ({ page, signIn }) => {
  await signIn('manager')
  await page.goto('/#!/analytics?type=tasks&tab=checklists')
  await page.getByRole('region', { name: 'Task' }).getByRole('button', { name: 'Night round', exact: true }).click()
  await expect(page.getByRole('dialog', { name: 'Completion of checklists' }).getByText('Night round')).toBeVisible()
})
