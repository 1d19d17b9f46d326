import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

async function openTypes(page: Page) {
  await page.goto('/#!/repair')
  await page.getByRole('button', { name: 'More' }).first().click()
  await page.getByRole('menuitem', { name: 'Manage repair types' }).click()
  return page.getByRole('dialog', { name: 'Manage repair types' })
}

test('a repair type gets its own recipients, and its subtypes inherit them', async ({ page, signIn }) => {
  await signIn('admin')
  const dialog = await openTypes(page)
  await dialog.getByRole('treeitem', { name: 'Bathroom' }).click()
  await expect(dialog.getByText('From parent type: Technical service')).toBeVisible()
  await dialog.getByRole('switch', { name: 'Priority' }).click()
  await expectAccessible(page, '[role=dialog]')
  await dialog.getByRole('switch', { name: 'Recipients' }).click()
  await dialog.getByRole('button', { name: 'Remove Technical service' }).click()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByText('This field is required!')).toBeVisible()
  await dialog.getByRole('button', { name: 'Recipients' }).click()
  const all = page.getByRole('dialog', { name: 'Find recipients' })
  await all.getByLabel('Search').fill('karim')
  await all.getByRole('option', { name: /^Karim/ }).click()
  await all.getByRole('button', { name: 'Select' }).click()

  // Going back asks before it discards the input.
  await dialog.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Stay' }).click()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await dialog.getByRole('treeitem', { name: 'Taps' }).click()
  await expect(dialog.getByText(/^From parent type: Karim/)).toBeVisible()

  await dialog.getByRole('button', { name: 'Add subtype' }).click()
  await dialog.getByLabel('Name', { exact: true }).fill('Mixer')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('treeitem', { name: 'Taps' })).toBeVisible()

  await page.reload()
  await openTypes(page)
  for (const type of ['Bathroom', 'Taps']) {
    await dialog.getByRole('treeitem', { name: type }).click()
    await dialog.getByRole('button', { name: 'Back' }).click()
  }
  await dialog.getByRole('treeitem', { name: 'Mixer' }).click()
  await expect(dialog.getByText(/^From parent type: Karim/)).toBeVisible()
  await dialog.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('dialog', { name: 'Delete repair type' }).getByRole('button', { name: 'Delete' }).click()
  await expect(dialog.getByRole('treeitem', { name: 'Taps' })).toBeVisible()
  await expect(dialog.getByRole('treeitem', { name: 'Mixer' })).toHaveCount(0)
})

for (const { path, tree, title, above, add, place } of [
  {
    path: 'tasks',
    tree: '**/tasks2/categories',
    title: 'Manage types',
    above: 'Safety',
    add: 'Add subtype',
    place: 'Parent type',
  },
  {
    path: 'assets',
    tree: '**/assetManagement/getTypes',
    title: 'Manage asset types',
    above: 'Lifts',
    add: 'Add subtype',
    place: 'Parent type',
  },
  {
    path: 'handbooks',
    tree: '**/handbook/categories',
    title: 'Categories',
    above: 'Safety',
    add: 'New category',
    place: 'Parent category',
  },
]) {
  test(`${title}: a new one is created, moved to the top level, and deleted`, async ({ page, signIn }) => {
    await signIn('admin', `/${path}`)
    async function open() {
      await page.getByRole('button', { name: 'More' }).first().click()
      await page.getByRole('menuitem', { name: title }).click()
    }
    const dialog = page.getByRole('dialog', { name: title })
    const item = dialog.getByRole('treeitem', { name: 'Spare' })
    // Wait for the response. If it arrived after the dialog was closed, it would also be used when the dialog opens
    // again.
    const read = page.waitForResponse(tree)
    await open()
    await dialog.getByRole('treeitem', { name: above }).waitFor()
    await read
    await dialog.getByRole('button', { name: 'Close' }).click()

    // A form needs the current data, so it doesn't open if they can't be loaded.
    await page.route(tree, route => route.fulfill({ status: 500 }))
    await open()
    await dialog.getByRole('treeitem', { name: above }).click()
    const retryButton = dialog.getByRole('button', { name: 'Try again' })
    await retryButton.waitFor()
    await page.unroute(tree)
    await retryButton.click()
    await dialog.getByRole('button', { name: add }).click()
    await dialog.getByLabel('Name', { exact: true }).fill('Spare')
    await dialog.getByRole('button', { name: 'Save' }).click()
    await expect(item).toHaveAttribute('aria-level', '2')

    await item.click()
    await expect(dialog.getByText(place, { exact: true })).toBeVisible()
    await dialog.getByRole('button', { name: `Remove ${above}` }).click()
    await dialog.getByRole('button', { name: 'Save' }).click()
    await expect(item).toHaveAttribute('aria-level', '1')

    await item.click()
    await dialog.getByRole('button', { name: 'Delete' }).click()
    await page.getByRole('dialog').last().getByRole('button', { name: 'Delete' }).click()
    await expect(dialog.getByRole('treeitem', { name: above })).toBeVisible()
    await expect(item).toHaveCount(0)
  })
}

test('repairs of a type have custom fields', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('admin', '/repair')
  await page.getByRole('button', { name: 'More' }).first().click()
  await page.getByRole('menuitem', { name: 'Manage data types' }).click()
  const dialog = page.getByRole('dialog', { name: 'Manage data types' })
  await dialog.getByRole('button', { name: 'New field' }).click()
  await dialog.getByLabel('Name', { exact: true }).fill('Bulb')
  await dialog.getByLabel('Type').selectOption('Choice from a list')
  await dialog.getByRole('radio', { name: 'Yes' }).check()
  await dialog.getByRole('textbox', { name: 'Add option' }).fill('LED')
  await page.keyboard.press('Enter')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByText('Please enter at least two choices.')).toBeVisible()
  await expect(dialog.getByRole('textbox', { name: 'Add option' })).toBeFocused()
  await dialog.getByRole('textbox', { name: 'Add option' }).fill('Halogen')
  await page.keyboard.press('Enter')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('button', { name: 'Bulb' })).toBeVisible()

  await dialog.getByRole('button', { name: 'New data type' }).click()
  await dialog.getByLabel('Name', { exact: true }).fill('Lamp')
  await dialog.getByRole('combobox', { name: 'Custom fields' }).fill('bulb')
  await page.keyboard.press('Enter')
  await expectAccessible(page, '[role=dialog]')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await dialog.getByRole('button', { name: 'Lamp' }).click()
  await expect(dialog.getByRole('button', { name: 'Remove Bulb' })).toBeVisible()
  await dialog.getByRole('button', { name: 'Close' }).click()

  const types = await openTypes(page)
  await types.getByRole('treeitem', { name: 'Electrical' }).click()
  await types.getByRole('switch', { name: 'Data type' }).click()
  await types.getByLabel('Data type').last().selectOption('Lamp')
  await types.getByRole('button', { name: 'Save' }).click()
  await types.getByRole('treeitem', { name: 'Sockets' }).click()
  await expect(types.getByText('From parent type: Lamp')).toBeVisible()
})

test('a custom field keeps its limits, and warns before entries lose their values', async ({ page, hotel, signIn }) => {
  hotel.sql(`UPDATE customFields SET meta = '{"min":0}' WHERE name = 'Power in kW'`)
  await signIn('admin', '/assets')
  await page.getByRole('button', { name: 'More' }).first().click()
  await page.getByRole('menuitem', { name: 'Manage data types' }).click()
  const dialog = page.getByRole('dialog', { name: 'Manage data types' })
  await dialog.getByRole('button', { name: 'Power in kW' }).click()
  await expect(dialog.getByLabel('Smallest number')).toHaveValue('0')
  await dialog.getByLabel('Type').selectOption('Short text')
  await dialog.getByRole('button', { name: 'Save' }).click()
  const question = page.getByRole('dialog', { name: 'Power in kW' })
  await expect(question).toContainText('entries will lose what was entered in this field.')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await question.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByRole('button', { name: 'Power in kW' })).toBeVisible()

  await dialog.getByRole('button', { name: 'Heating' }).click()
  await dialog.getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByRole('dialog', { name: 'Delete data type' })).toContainText(
    /Serial number: \d+ entries will lose/,
  )
})

test('editing a repair keeps the values of its custom fields, even if they cannot be loaded', async ({
  page,
  hotel,
  signIn,
}) => {
  hotel.sql(`UPDATE treeNodes SET fields = json_set(fields, '$.dataTypeID', (SELECT min(ID) FROM dataTypes))
    WHERE tree = 'repairTypes' AND parentID IS NULL AND quorlID = 1`)
  await signIn('manager', '/repair/create/1/REPAIR')
  await page.getByRole('button', { name: 'Furniture' }).click()
  await page.getByLabel('Device number').fill('AC-17')
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByText('AC-17')).toBeVisible()
  const [, taskID] = /detail\/(\d+)/.exec(page.url())!

  async function rename(title: string) {
    await page.getByLabel('In a few words').fill(title)
    await page.getByRole('button', { name: 'Save' }).click()
    await expect(page.getByRole('heading', { name: title })).toBeVisible()
    await page.reload()
    await expect(page.getByText('AC-17')).toBeVisible()
  }
  await page.goto(`/#!/repair/edit/${taskID}/0/REPAIR`)
  await expect(page.getByLabel('Device number')).toHaveValue('AC-17')
  await rename('The chair creaks')
  await page.route('**/customField/listCustomFieldValues', route => route.fulfill({ status: 500 }), { times: 1 })
  await page.goto(`/#!/repair/edit/${taskID}/0/REPAIR`)
  await expect(page.getByLabel('In a few words')).toHaveValue('The chair creaks')
  await rename('The chair is broken')
  // The type gets another field that this device doesn't know yet.
  hotel.sql(`INSERT INTO customFields (quorlID, module, name, fieldType) VALUES (1, 'repair', 'Colour', 'string')`)
  hotel.sql(`INSERT INTO dataTypeFields (dataTypeID, pos, customFieldID)
    SELECT (SELECT min(ID) FROM dataTypes), 99, max(ID) FROM customFields`)
  await page.goto(`/#!/repair/edit/${taskID}/0/REPAIR`)
  await page.getByLabel('Colour').fill('Oak')
  await rename('The chair is gone')
  await expect(page.getByText('Oak')).toBeVisible()
})
