import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

test('a user who is added to a cluster finds its analytics in the menu until the cluster is deleted', async ({
  page,
  browser,
  hotel,
  signIn,
}) => {
  const other = await browser.newPage({ baseURL: hotel.address })
  const entry = other.getByRole('link', { name: 'Analytics' })
  await signIn('external', '/', other)
  await other.getByRole('button', { name: 'Menu' }).click()
  await expect(other.getByRole('link', { name: 'Settings' })).toBeVisible()
  await expect(entry).toHaveCount(0)

  await signIn('manager')
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('link', { name: 'Analytics' }).click()
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'New cluster' }).click()
  const dialog = page.getByRole('dialog', { name: 'New cluster' })
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByText('Please enter a name')).toBeVisible()
  await expect(dialog.getByText('Please choose a hotel')).toBeVisible()
  await dialog.getByLabel('Name', { exact: true }).fill('Lifts')
  await dialog.getByRole('button', { name: 'Select all 3' }).click()
  await dialog.getByRole('button', { name: 'Remove Brightquay Head Office' }).click()
  await dialog.getByRole('button', { name: 'Who can see the figures?' }).click()
  const all = page.getByRole('dialog', { name: 'Find recipients' })
  await all.getByLabel('Search').fill('piotr')
  await all.getByRole('option', { name: 'Piotr Zieliński' }).click()
  await all.getByRole('button', { name: 'Select' }).click()
  const tools = dialog.getByRole('group', { name: 'Piotr Zieliński can see the figures for' })
  await tools.getByRole('checkbox', { name: 'Repairs' }).check()
  await expectAccessible(page, '[role=dialog]')
  await dialog.getByRole('button', { name: 'Save' }).dblclick()
  await expect(dialog).toBeHidden()

  await other.reload()
  await other.getByRole('button', { name: 'Menu' }).click()
  await entry.click()
  await expect(other.getByText(/^Repairs, /)).toBeVisible()
  await expect(other.getByRole('button', { name: 'More' })).toHaveCount(0)

  await page.reload()
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Edit Lifts' }).click()
  const savedCluster = page.getByRole('dialog', { name: 'Lifts' })
  await expect(savedCluster.getByRole('checkbox', { name: 'Repairs' })).toBeChecked()
  await expect(savedCluster.getByRole('checkbox', { name: 'Tasks' })).not.toBeChecked()
  await savedCluster.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('dialog', { name: 'Delete this cluster' }).getByRole('button', { name: 'Delete' }).click()
  await expect(savedCluster).toBeHidden()
  await other.reload()
  await expect(other.getByText('You don’t have access to any figures here.')).toBeVisible()
})

test('a link compares with a cluster that the device has not loaded yet', async ({ hotel, page, signIn }) => {
  await signIn('admin', '/analytics')
  await expect(page.getByRole('button', { name: 'Export' })).toBeVisible()
  hotel.sql("INSERT INTO analyticsAreas (ID, name) VALUES (2, 'Lakeside')")
  hotel.sql('INSERT INTO analyticsAreaQuorls (areaID, quorlID) VALUES (2, 1), (2, 2)')
  await page.goto('about:blank')
  await page.goto('/#!/analytics?type=repair&view=benchmark&compareMode=true&area=1&areaCompare=2')
  await expect(page.getByText(/: Brightquay hotels, compared with Lakeside$/)).toBeVisible()
})
