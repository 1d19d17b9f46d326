import { expectAccessible } from './accessibility.ts'
import { expect, registerServiceWorker, withServiceWorker, test } from './test.ts'

test('a technician takes on unassigned maintenance, and reads a meter', async ({ page, hotel, signIn }) => {
  // Make sure that the work is unassigned: depending on the time of day, the demo data has already assigned it.
  hotel.sql(`UPDATE works SET userID = NULL, isHandedOver = 1
    WHERE status = 'open' AND unitID = (SELECT ID FROM workUnits WHERE name = 'Fire door 6')`)
  await signIn('technician', '/ppm')
  await page.getByRole('button', { name: 'Accept' }).click()
  await expect(page.getByText('Are you sure you want to accept Fire door 6: Fire doors?')).toBeVisible()
  await page.getByRole('dialog').getByRole('button', { name: 'Accept' }).click()
  await expect(page.getByRole('button', { name: 'Fire doors (Mine)' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Accept' })).toHaveCount(0)
  await expectAccessible(page)

  await page.goto('/#!/assets')
  await page.getByRole('link', { name: 'Car park barrier' }).waitFor()
  await page.getByRole('button', { name: 'Filter' }).click()
  await page.getByRole('textbox', { name: 'Search', exact: true }).fill('boiler room')
  await page.getByRole('button', { name: 'Show list' }).click()
  await page.getByRole('link', { name: 'Boiler 2' }).click()
  await expect(page.getByText('Burner service').first()).toBeVisible()

  const form = page.getByRole('dialog')
  const measure = async (reading: string) => {
    await page.getByRole('button', { name: 'Measurement' }).click()
    await form.getByLabel('Meter reading in m³').fill(reading)
    await form.getByRole('button', { name: 'Save' }).dblclick()
    await expect(form).toHaveCount(0)
  }
  await measure('87000')
  await expect(page.getByText('87,000 m³')).toBeVisible()
  await page.getByRole('button', { name: 'Measurement' }).click()
  const field = form.getByLabel('Meter reading in m³')
  await field.fill('12')
  const save = form.getByRole('button', { name: 'Save', exact: true })
  await save.click()
  const question = page.getByRole('dialog', { name: '12 m³' })
  await expect(question.getByText('The last reading was higher: 87,000')).toBeVisible()
  await expectAccessible(page)
  await question.getByRole('button', { name: 'Fix it' }).click()
  await expect(field).toHaveValue('12')
  await save.click()
  await question.getByRole('button', { name: 'Save anyway' }).click()
  await expect(form).toHaveCount(0)
  await expect(page.getByText('The last reading was higher: 87,000')).toBeVisible()

  // Each reading was saved only once, and a wrong reading can be deleted.
  await page.getByRole('link', { name: '12 m³' }).click()
  const readings = page.locator('strong', { hasText: /^(12|87,000) m³$/ })
  await expect(readings).toHaveCount(2)
  await expectAccessible(page)
  await page.getByRole('button', { name: 'More' }).first().click()
  await page.getByRole('menuitem', { name: 'Delete measurement' }).click()
  await form.getByRole('button', { name: 'Delete' }).click()
  await expect(readings).toHaveText(['87,000 m³'])
  await page.reload()
  await expect(readings).toHaveText(['87,000 m³'])
})

test('without a response, a meter reading is compared with the cached previous one', async ({ page, signIn }) => {
  await signIn('technician', '/assets')
  await page.getByRole('link', { name: 'Boiler 2' }).click()
  await expect(page.getByRole('link', { name: /86,\d+ m³/ })).toBeVisible()
  await page.route('**/measurements.json', () => undefined)
  await page.getByRole('button', { name: 'Measurement' }).click()
  await page.getByLabel('Meter reading in m³').fill('12')
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('The last reading was higher')).toBeVisible()
})

test('a reading entered in a checklist appears on the page of the machine', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').fill('Read the meters')
  await page.getByRole('checkbox', { name: 'Everybody in the hotel' }).check()
  await page.getByRole('radio', { name: 'One of them' }).check()
  await page.getByRole('button', { name: 'Checklist' }).click()
  await page.getByRole('button', { name: 'Other' }).click()
  await page.getByRole('menuitem', { name: 'Measurement' }).click()
  await page.getByRole('button', { name: 'Asset: None', exact: true }).click()
  const dialog = page.getByRole('dialog', { name: 'Select asset' })
  await expect(dialog.getByRole('button', { name: /Water meter/ })).toBeVisible()
  await expectAccessible(page)
  await dialog.getByLabel('Search').fill('electr')
  await expect(dialog.getByRole('button', { name: /Water meter/ })).toBeHidden()
  await dialog.getByRole('button', { name: 'Electricity meter Basement' }).click()
  await expect(page.getByRole('button', { name: 'Asset: Electricity meter', exact: true })).toBeFocused()
  const known = page.waitForResponse(/measurements\.json/)
  await page.getByRole('button', { name: 'Send' }).click()
  await known

  const reading = page.getByLabel('Enter meter reading (kWh)')
  await reading.fill('7654321')
  await reading.blur()
  await page.getByRole('button', { name: 'Save anyway' }).click()
  await page.getByRole('dialog', { name: 'Complete task' }).getByRole('button', { name: 'No' }).click()
  await page.goto('/#!/assets')
  await page.getByRole('link', { name: /Electricity meter/ }).click()
  await expect(page.getByText('7,654,321 kWh')).toBeVisible()
})

test('a label asks for a reading, which is saved at the machine of the respective work', async ({
  page,
  hotel,
  signIn,
}) => {
  hotel.sql(
    `UPDATE works SET isHandedOver = 1, userID = (SELECT ID FROM users WHERE login = 'manager') WHERE flavour = 'ppm'`,
  )
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager', '/ppm/overview')
  await page.getByRole('button', { name: 'More' }).last().click()
  await page.getByRole('menuitem', { name: 'Labels' }).click()
  const dialog = page.getByRole('dialog', { name: 'Labels' })
  await dialog.getByRole('button', { name: 'New label' }).click()
  await dialog.getByLabel('Name', { exact: true }).fill('Gas used')
  await dialog.getByRole('checkbox', { name: 'Monthly check' }).click()
  await dialog.getByRole('button', { name: 'Checklist' }).click()
  await page.getByRole('button', { name: 'Other' }).click()
  await page.getByRole('menuitem', { name: 'Measurement' }).click()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('button', { name: /Gas used/ })).toBeVisible()
  await dialog.getByRole('button', { name: 'Close' }).click()

  // Opening the machine's page caches its last reading.
  await page.goto('/#!/assets')
  const known = page.waitForResponse(/measurements\.json/)
  await page.getByRole('link', { name: 'Boiler 2' }).click()
  await known
  await page.goto('/#!/ppm')
  await page.getByRole('link', { name: 'Boiler 2' }).click()
  await page.getByRole('main').getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Labels' }).click()
  await dialog.getByRole('checkbox', { name: 'Gas used' }).click()
  await dialog.getByRole('button', { name: 'Save' }).click()
  const reading = page.getByLabel('Enter meter reading (m³)')
  await reading.fill('12')
  await reading.blur()
  await expect(page.getByText(/^The last reading was higher/)).toBeVisible()
  await page.reload()
  await expect(reading).toHaveValue('12')
  await reading.fill('7654321')
  await reading.blur()
  const sent = page.waitForResponse(/respond$/)
  await page.getByRole('button', { name: 'Save anyway' }).click()
  await sent
  await page.goto('/#!/assets')
  await page.getByRole('link', { name: 'Boiler 2' }).click()
  await expect(page.getByText('7,654,321 m³')).toBeVisible()
})

test('a draft about a machine survives a reload, and changes that machine', async ({ page, signIn }) => {
  await signIn('technician', '/assets/edit/1')
  const name = page.getByLabel('Name')
  await expect(name).toHaveValue('Boiler 1')
  await name.fill('Old boiler')
  await page.goto('/img/logo.svg')
  await page.goto('/#!/drafts')
  await page.getByRole('link', { name: 'Old boiler' }).click()
  await expect(name).toHaveValue('Old boiler')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(page.getByRole('heading', { name: 'Old boiler' })).toBeVisible()
  expect(page.url()).toContain('/assets/detail/1')
})

test('a deleted machine disappears from the list', async ({ page, signIn }) => {
  await signIn('admin', '/assets')
  const machine = page.getByRole('main').getByRole('link', { name: /Car park barrier/ })
  await machine.click()
  await expect(page).toHaveURL(/assets\/detail\/\d+/)
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect(page).toHaveURL(/assets$/)
  await expect(page.getByRole('link', { name: /Water meter/ })).toBeVisible()
  await expect(machine).toHaveCount(0, { timeout: 5000 })
})

test('without any asset type, the form links to where types are created', async ({ page, hotel, signIn }) => {
  hotel.sql("DELETE FROM treeNodes WHERE tree = 'assetTypes' AND parentID IS NOT NULL")
  // The user's permissions arrive only after the tap.
  let tap!: () => void
  const tapped = new Promise<void>(done => (tap = done))
  await page.route('**/rightInfo.json', route => tapped.then(() => route.continue()))
  await signIn('admin', '/assets/create/1')
  await page.getByRole('button', { name: 'Type', exact: true }).click()
  tap()
  await page.getByRole('button', { name: 'Manage asset types' }).click()
  const types = page.getByRole('dialog', { name: 'Manage asset types' })
  await types.getByRole('button', { name: 'Add subtype' }).click()
  await types.getByLabel('Name', { exact: true }).fill('Boilers')
  await types.getByRole('button', { name: 'Save' }).click()
  await types.getByRole('treeitem', { name: 'Boilers' }).waitFor()
  await types.getByRole('button', { name: 'Close' }).click()
  await page.getByRole('treeitem', { name: 'Boilers' }).click()
  await expect(page.getByRole('button', { name: 'Remove Boilers' })).toBeVisible()
})

test(
  'offline on the next morning: the maintenance list and its machines can still be opened',
  withServiceWorker,
  async ({ page, context, signIn }) => {
    await page.clock.install()
    const tag = page.waitForRequest(/mobileTags\/get$/)
    const machine = page.waitForResponse(/workPerWorkUnit/)
    await signIn('technician', '/ppm')
    const { code } = (await tag).postDataJSON() as { code: string }
    await machine
    await registerServiceWorker(page)
    await page.goto('/#!/home')
    await context.setOffline(true)
    await page.clock.fastForward('24:00:00')
    await page.goto('/#!/ppm')
    await expect(page.getByRole('link', { name: 'Electricity meter' })).toBeVisible()
    await page.goto(`/#!/mobileTag/brisq/code/${code}`)
    await expect(page.getByRole('heading', { name: 'Next maintenance' })).toBeVisible()
  },
)

test("offline: yesterday's empty list is not shown as today's", async ({ page, context, signIn }) => {
  await page.clock.install()
  await page.route(/workGroups\/mine/, route => route.fulfill({ json: { success: true, workGroups: [] } }))
  await signIn('technician', '/ppm')
  const nothing = page.getByText('You have nothing to do right now.')
  await nothing.waitFor()
  await page.goto('/#!/home')
  await page.unroute(/workGroups\/mine/)
  await context.setOffline(true)
  await page.clock.fastForward('24:00:00')
  await page.goto('/#!/ppm')
  await expect(page.getByText('The list could not be retrieved.')).toBeVisible()
  await expect(nothing).toBeHidden()
})
