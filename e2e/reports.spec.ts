import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

test('a weekly report about ideas is scheduled by e-mail, changed, paused and deleted', async ({
  page,
  hotel,
  signIn,
}) => {
  // Without a mail server, reports can't be sent by e-mail.
  await hotel.restart({ SMTP_URL: 'smtp://127.0.0.1:9', LOG_LEVEL: 'silent' })
  await signIn('manager', '/ideas')
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Export' }).click()
  await page.getByRole('dialog', { name: 'Export' }).getByRole('button', { name: 'Schedule' }).click()

  const dialog = page.getByRole('dialog', { name: 'Schedule report' })
  await dialog.getByLabel('Name', { exact: true }).fill('Ideas of the week')
  await dialog.getByRole('radio', { name: 'Weekly' }).press('Space')
  await dialog.getByLabel('Time', { exact: true }).fill('06:30')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByText('Please choose a period')).toBeVisible()
  await expect(dialog.getByText('Please enter an e-mail address')).toBeVisible()
  await dialog.getByLabel('Period').selectOption('Last week')
  await dialog.getByLabel('Email address').fill('maya@hotel.example')
  await dialog.getByLabel('Add another email address').fill('team@hotel.example')
  await expect(dialog.getByText('Every week: Monday at 06:30, by e-mail to 2 addresses')).toBeVisible()
  await expect(dialog.getByText(/^Next report: \d+ \w+ · Period: the week before$/)).toBeVisible()
  await expectAccessible(page, '[role=dialog]')
  await dialog.getByRole('button', { name: 'Save' }).dblclick()
  await expect(dialog).toBeHidden()

  await page.goto('/#!/analytics')
  await expect(page.getByRole('heading', { name: 'Analytics' })).toBeVisible()
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Reports' }).click()
  const row = page.getByRole('link', { name: /Ideas of the week/ })
  await expect(row).toBeVisible()
  await page.reload()
  await expect(row).toContainText('Every week: Monday · E-mail recipients: 2')
  await row.click()

  await page.getByRole('button', { name: 'Pause' }).click()
  await expect(page.getByText('Paused')).toBeVisible()
  await page.getByRole('button', { name: 'Resume' }).click()
  await expect(page.getByText('Active')).toBeVisible()
  await page.getByRole('button', { name: 'Edit' }).click()
  await expect(dialog.getByLabel('Period')).toHaveValue('1')
  await dialog.getByRole('checkbox', { name: 'Friday' }).press('Space')
  await dialog.getByRole('button', { name: 'Remove team@hotel.example' }).click()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('Every week: Monday and Friday')).toBeVisible()
  await expect(page.getByText('maya@hotel.example', { exact: true })).toBeVisible()

  await page.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('dialog', { name: 'Delete schedule report' }).getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByText(/^No scheduled reports yet/)).toBeVisible()
})
