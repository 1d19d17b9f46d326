import { expect, test } from './test.ts'

test('an appointment with people is created, and a failed save keeps the input', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager', '/calendar/createApp/1?date=04.01.2027')
  await page.getByLabel('Title').fill('Tasting of the new menu')
  await page.getByLabel('Calendar').selectOption('Team meetings')
  await page.getByRole('combobox', { name: 'People and groups' }).fill('housek')
  await page.getByRole('option', { name: 'Housekeeping' }).first().click()
  await page.getByRole('switch', { name: 'Ask if they’re coming' }).click()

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

test('small window: a typed date keeps all digits of its year, and the time stays', async ({ page, signIn }) => {
  await signIn('manager', '/calendar/createApp/1?date=04.01.2027')
  const start = page.getByRole('group', { name: 'Start' })
  const time = start.getByLabel('Time')
  await expect(time).toHaveValue(/:/)
  const offered = await time.inputValue()
  await start.getByLabel('Start').focus()
  await page.keyboard.type('11112027')
  await expect(start.getByLabel('Start')).toHaveValue('2027-11-11')
  await expect(time).toHaveValue(offered)
})
