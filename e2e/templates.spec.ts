import type { Page, Route } from '@playwright/test'
import { expect, test } from './test.ts'

test('drafts are counted in the menu, on every device, until they are gone', async ({
  page,
  browser,
  hotel,
  signIn,
}) => {
  const menu = page.getByRole('navigation')
  await signIn('manager')
  await page.getByRole('button', { name: 'Menu' }).click()
  await menu.getByRole('link', { name: 'Drafts 1' }).click()
  const draft = page.getByRole('main').getByRole('link', { name: 'Summer party for the staff' })
  await expect(draft).toContainText('Seaview Hotel')

  const other = await browser.newPage({ baseURL: hotel.address })
  await signIn('manager', '/drafts', other)
  await other.getByRole('button', { name: 'Delete draft' }).click()
  await other.getByRole('button', { name: 'Delete', exact: true }).click()
  await expect(other.getByText('No drafts.')).toBeVisible()

  await page.reload()
  await expect(page.getByText('No drafts.')).toBeVisible()
  await page.getByRole('button', { name: 'Menu' }).click()
  await expect(menu.getByRole('link', { name: 'Bookmarks' })).toBeVisible()
  await expect(menu.getByRole('link', { name: 'Drafts' })).toHaveCount(0)
})

test('what is thrown away where it was offered again is no draft any more', async ({ page, signIn }) => {
  await signIn('manager', '/news/create/1')
  await page.getByLabel('Title').fill('Pool')
  // The phone is put away, and the server has all of it.
  await page.evaluate(() => {
    Object.defineProperty(document, 'hidden', { value: true })
    document.dispatchEvent(new Event('visibilitychange'))
  })
  await expect(page.getByRole('banner')).toContainText('Draft saved')
  await page.goto('/img/logo.svg')
  const offer = page.getByRole('region', { name: 'Go on from where you left off?' })
  // It would take the place of the template.
  await page.goto('/#!/news/create/1?createTemplate=1')
  await page.getByLabel('Title').waitFor()
  await expect(offer).toBeHidden()
  await page.goto('/#!/news/create/1')
  await offer.getByRole('button', { name: 'Delete draft' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect(offer).toBeHidden()
  await page.goto('/#!/drafts')
  await expect(page.getByRole('main')).toContainText('Summer party')
  await expect(page.getByRole('main')).not.toContainText('Pool')
})

test('a template says itself who does it, whatever its type and the one before say', async ({
  page,
  signIn,
  hotel,
}) => {
  const give = (type: string, group: string) =>
    hotel.sql(`UPDATE treeNodes SET fields = json_set(fields, '$.defaultRecipients', json_object('group', json_array(
      (SELECT ID FROM groups WHERE quorlID = 1 AND name = '${group}'))))
      WHERE tree = 'taskCategories' AND quorlID = 1 AND name = '${type}'`)
  give('General', 'Reception')
  give('Groups', 'Housekeeping')
  await signIn('manager', '/tasks/create/1')
  const remove = (group: string) => page.getByRole('button', { name: `Remove ${group}` })
  await expect(remove('Reception')).toBeVisible()
  await page.getByRole('button', { name: 'All', exact: true }).click()
  await page.getByRole('dialog').getByText('Coach group arrives').click()
  await page.getByText('Who, when, how urgent').click()
  await expect(remove('Reception')).toBeVisible()
  await expect(remove('Housekeeping')).toBeHidden()

  // What names nobody leaves it to the type that she has chosen herself.
  hotel.sql(`UPDATE taskVersions SET options = json_set(options, '$.recipients', json('{"user":[],"group":[]}'))
    WHERE title = 'Open the pool'`)
  await page.reload()
  await remove('General').click()
  await page.getByRole('button', { name: 'Type', exact: true }).click()
  await page.getByRole('dialog').getByRole('combobox').fill('Groups')
  await page.getByRole('option', { name: 'Groups' }).click()
  await page.getByRole('button', { name: 'Open the pool' }).click()
  await expect(page.getByText('Switch on the pump')).toBeVisible()
  await expect(page.getByText(/^Housekeeping · /)).toBeVisible()
})

test('templates are found by word, kind and category, and deleted', async ({ page, signIn }) => {
  await signIn('manager', '/tasks')
  const dialog = page.getByRole('dialog', { name: 'Manage templates' })
  const titles = dialog.locator('strong')
  const open = async () => {
    await page.getByRole('button', { name: 'More', exact: true }).click()
    await page.getByRole('menuitem', { name: 'Manage templates' }).click()
  }
  await open()
  await expect(titles).toHaveText(['Coach group arrives', 'Open the pool', 'Prepare a wedding'])
  await dialog.getByLabel('Search').fill('guest morn')
  await expect(titles).toHaveText(['Open the pool'])
  await dialog.getByLabel('Search').fill('')
  await dialog.getByRole('button', { name: 'Category' }).click()
  await page.getByRole('treeitem', { name: 'Events' }).click()
  await expect(titles).toHaveText(['Prepare a wedding'])

  await dialog.getByRole('button', { name: 'Delete Prepare a wedding' }).click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await expect(dialog.getByText('No template matches this.')).toBeVisible()
  await dialog.getByRole('radio', { name: 'Inspection' }).check()
  await expect(titles).toHaveText(['Inspect the fire doors'])
  await dialog.getByRole('radio', { name: 'Task' }).check()
  await expect(titles).toHaveText(['Coach group arrives', 'Open the pool'])
})

test('whoever changes a template finds there when its entries are due', async ({ page, signIn }) => {
  await signIn('manager', '/tasks/create/1?editTemplateID=1')
  await page.getByText('Who, when, how urgent').click()
  await expect(page.getByLabel('Time', { exact: true })).toHaveValue('06:30')
  await expect(page.getByRole('switch', { name: 'Repeat' })).toBeChecked()
})

test('whoever only makes a template of a task has changed nothing of the task', async ({ page, signIn }) => {
  await signIn('manager', '/tasks')
  const title = 'Coach group from Bergen arrives'
  await page.getByRole('main').getByRole('link', { name: title }).click()
  // The list has such a menu, too.
  await page.getByRole('region', { name: title }).getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await page.getByRole('button', { name: 'Save as template' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page.getByRole('heading', { name: 'Edit task' })).toBeHidden()
})

test('a template for a few keeps its settings until it is saved, and nobody else finds it', async ({
  page,
  browser,
  baseURL,
  signIn,
}) => {
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').fill('Close the bar')
  await page.getByRole('button', { name: 'Save as template' }).click()
  const dialog = page.getByRole('dialog', { name: 'Save as template' })
  await expect(dialog.getByLabel('Title')).toHaveValue('Close the bar')
  await dialog.getByRole('radio', { name: 'Only some' }).check()
  await dialog.getByRole('button', { name: 'People and groups who use it' }).click()
  const people = page.getByRole('dialog', { name: 'Find recipients' })
  await people.getByLabel('Search').fill('maya')
  await people.getByRole('option', { name: /^Maya/ }).click()
  await people.getByRole('button', { name: 'Select' }).click()

  await page.route('**/templates/editTemplate_task', route => route.fulfill({ status: 500, body: '{}' }), { times: 1 })
  await dialog.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('dialog', { name: 'Action Failure' }).getByRole('button', { name: 'OK' }).click()
  await expect(dialog.getByRole('button', { name: 'Remove Maya Lindholm' })).toBeVisible()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('group', { name: 'Template', exact: true })).toContainText('Close the bar')

  const other = await (await browser.newContext({ baseURL })).newPage()
  await signIn('technician', '/tasks/create/1', other)
  await other.getByRole('button', { name: 'All', exact: true }).click()
  await expect(other.locator('strong')).toHaveText(['Coach group arrives', 'Open the pool', 'Prepare a wedding'])
})

test('what a device has of a draft opens without a network, and stays whatever another one does with the draft', async ({
  page,
  browser,
  hotel,
  signIn,
}) => {
  hotel.sql('DELETE FROM templates WHERE isDraft = 1')
  const other = await browser.newPage({ baseURL: hotel.address })
  await signIn('manager')
  await signIn('manager', '/', other)
  const title = (at: Page) => at.getByLabel('Title')
  const open = async (at: Page, name: string) => {
    await at.goto('/img/logo.svg')
    await at.goto('/#!/drafts')
    await at.getByRole('main').getByRole('link', { name }).click()
    await expect(title(at)).toHaveValue(name)
  }
  const keep = async (at: Page) => {
    await at.getByRole('button', { name: 'Back' }).click()
    await at.getByRole('button', { name: 'Save draft' }).click()
  }
  const type = async (at: Page, words: string) => {
    await title(at).fill(words)
    await at.waitForFunction(words => JSON.stringify(localStorage).includes(words), words)
  }

  await page.goto('/#!/news/create/1')
  await title(page).fill('Pool')
  await keep(page)
  await expect(title(page)).toHaveCount(0)
  await open(page, 'Pool')
  await type(page, 'Pool is warm')

  // It was kept only once when the other device goes on with it: both stay.
  await open(other, 'Pool')
  await type(other, 'Pool is closed')
  await keep(other)
  await expect(title(other)).toHaveCount(0)
  const isCutOff = (route: Route) => (route.request().resourceType() === 'fetch' ? route.abort() : route.continue())
  await page.route('**/*', isCutOff)
  await open(page, 'Pool is warm')
  await page.unroute('**/*', isCutOff)
  await keep(page)
  await expect(title(page)).toHaveCount(0)
  await open(other, 'Pool is closed')
  await open(page, 'Pool is warm')

  // It was deleted there, and she wants it all the same.
  await type(page, 'Pool is hot')
  await other.goto('/img/logo.svg')
  await other.goto('/#!/drafts')
  const deleted = other.getByRole('button', { name: 'Delete draft' })
  for (let count = 1; count >= 0; count--) {
    await deleted.first().click()
    await other.getByRole('button', { name: 'Delete', exact: true }).click()
    await expect(deleted).toHaveCount(count)
  }
  await open(page, 'Pool is hot')
  await keep(page)
  const question = page.getByRole('dialog', { name: 'This draft was sent or deleted on another device.' })
  await question.getByRole('button', { name: 'Save draft' }).click()
  await expect(title(page)).toHaveCount(0)
  await open(page, 'Pool is hot')
})
