import { expect, test } from './test.ts'

test('an appointment is written with people, and a refused save keeps what was typed', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager', '/calendar/createApp/1?date=04.01.2027')
  await page.getByLabel('Title').fill('Tasting of the new menu')
  await page.getByLabel('Calendar').selectOption('Team meetings')
  await page.getByRole('combobox', { name: 'People and groups' }).fill('housek')
  await page.getByRole('option', { name: 'Housekeeping' }).first().click()
  await page.getByRole('switch', { name: 'Ask them whether they come' }).click()

  await page.route('**/calendar2/edit', route => route.fulfill({ status: 500, body: '{}' }), { times: 1 })
  await page.getByRole('button', { name: 'Send' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await expect(page.getByLabel('Title')).toHaveValue('Tasting of the new menu')
  await page.getByRole('button', { name: 'Send' }).click()

  await expect(page.getByRole('heading', { name: 'Tasting of the new menu' })).toBeVisible()
  await page.reload()
  await expect(page.getByRole('heading', { name: 'Tasting of the new menu' })).toBeVisible()
  await page.goto(page.url().replace('detail', 'edit'))
  await expect(page.getByRole('group', { name: 'Start' }).getByLabel('Start')).toHaveValue('Mon 04.01.2027')
  await expect(page.getByRole('region', { name: 'Who is coming' })).toContainText('Housekeeping')
})
