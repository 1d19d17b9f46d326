import { readFileSync } from 'node:fs'
import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

test('cleaning times are shown by person, sorted, and exported as CSV', async ({ page, signIn }) => {
  await signIn('manager', '/analytics?type=housekeeping&tab=cleaningTime')
  await page.getByRole('button', { name: 'Show each person' }).click()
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
  expect(rows.join()).toContain('"Jakub Nowak"')
})

test('the completion of checklists is shown by week, and links to the tasks', async ({ page, signIn }) => {
  await signIn('manager', '/analytics?type=tasks&tab=checklists')
  await page.getByRole('region', { name: 'Task' }).getByRole('button', { name: 'Night round', exact: true }).click()
  const dialog = page.getByRole('dialog', { name: 'Checklist completion' })
  await expect(dialog.getByText('Night round')).toBeVisible()
  await dialog.getByLabel('Group by').selectOption('Weekly')
  await dialog.getByRole('button', { name: /^Week/ }).first().click()
  await expect(page.getByRole('link', { name: 'Night round' }).first()).toBeVisible()
})

test('charts of a single hotel leave out the comparison, also after hotels were compared', async ({ page, signIn }) => {
  await signIn('admin', '/analytics?type=member&quorlID=1&view=benchmark&compareMode=true&quorlIDCompare=2')
  await expect(page.getByRole('rowheader', { name: 'Logged in', exact: true })).toBeVisible()

  await page.goto('/#!/analytics?type=tasks&quorlID=1&view=benchmark&compareMode=true&quorlIDCompare=2')
  await expect(page.getByText(/last 30 days, compared with/)).toBeVisible()
  await page.getByRole('tab', { name: 'Checklists' }).click()
  await expect(page.getByRole('region', { name: 'Task' })).toBeVisible()
  await expect(page.getByText(/compared with/)).toBeHidden()
})

test('a scheduled weekly report keeps its columns and its comparison when its time is changed', async ({
  page,
  signIn,
}) => {
  await signIn('manager', '/analytics?type=repair&dateRange=lastWeek&compareMode=true&dateRangeCompare=weekBefore')
  await page.getByRole('button', { name: 'Export' }).click()
  const offer = page.getByRole('dialog', { name: 'Export figures' })
  await offer.getByRole('checkbox', { name: 'Done (Total)' }).press('Space')
  await offer.getByRole('button', { name: 'Schedule' }).click()

  const dialog = page.getByRole('dialog', { name: 'Schedule report' })
  await dialog.getByRole('radio', { name: 'Weekly' }).press('Space')
  await dialog.getByRole('radio', { name: 'Analytics - reports section' }).press('Space')
  await dialog.getByRole('button', { name: 'Save' }).dblclick()
  await expect(dialog).toBeHidden()

  await page.goto('/#!/reports')
  await page.getByRole('link', { name: /^Repairs – Created and done/ }).click()
  for (const time of ['06:30', '07:30']) {
    await page.getByRole('button', { name: 'Edit' }).click()
    await expect(dialog.getByText('5 of 6')).toBeVisible()
    await dialog.getByText('Filters').click()
    await expect(dialog.getByLabel('Compare with').locator(':checked')).toHaveText('The days before')
    await dialog.getByLabel('Time', { exact: true }).fill(time)
    await dialog.getByRole('button', { name: 'Save' }).click()
    await expect(dialog).toBeHidden()
  }
})
