import { expect, test } from './test.ts'

test('an article is written, found, and becomes a new version when it is changed', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 390, height: 780 })
  await signIn('manager', '/handbooks')
  await page.getByRole('link', { name: /^Seaview Hotel/ }).click()
  await page.getByRole('link', { name: /^Safety/ }).click()
  await page.getByRole('button', { name: 'New', exact: true }).click()
  await expect(page.getByRole('button', { name: 'Remove Safety' })).toBeVisible()
  await page.getByLabel('Title').fill('Towels by the pool')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(page.getByText('This field is required!')).toBeVisible()
  await page.getByRole('textbox', { name: 'Text' }).fill('Blue ones only.')
  await page.route('**/article/create', route => route.fulfill({ status: 500, body: '{}' }), { times: 1 })
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  const title = (name: string) => page.getByRole('heading', { name })
  await expect(title('Towels by the pool')).toBeVisible()

  await page.getByRole('main').getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByRole('dialog', { name: 'Nothing has changed' }).getByRole('button', { name: 'Cancel' }).click()
  await page.getByLabel('Title').fill('Towels and loungers')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(title('Towels and loungers')).toBeVisible()
  await page.reload()
  await expect(page.getByText(/Version 2/)).toBeVisible()
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page.getByRole('link', { name: /Towels and loungers/ })).toBeVisible()
})

test('what waits for approval is declined with a reason, and its author reads it', async ({
  page,
  browser,
  baseURL,
  signIn,
}) => {
  await signIn('manager', '/handbooks')
  await page.getByRole('link', { name: /^Seaview Hotel/ }).click()
  await page.getByRole('link', { name: /^Safety/ }).click()
  await page.getByRole('link', { name: /^Fire/ }).click()
  await page.getByRole('link', { name: /Leaving the house in an emergency/ }).click()
  await page.getByRole('button', { name: 'What has changed?' }).click()
  await expect(page.getByText('What changed from version 1 to 2')).toBeVisible()
  await page.getByRole('button', { name: 'Decline' }).click()
  await page.getByRole('dialog').getByRole('textbox').fill('The bus stop has moved.')
  await page.getByRole('dialog').getByRole('button', { name: 'Decline' }).click()
  await expect(page.getByText('Declined')).toBeVisible()
  await page.reload()
  await expect(page.getByText('The bus stop has moved.')).toBeVisible()

  // Who has no part in it reads what is in force.
  const other = await browser.newPage({ baseURL })
  await signIn('housekeeping', '/', other)
  await other.goto(page.url())
  await expect(other.getByText(/Version 1/)).toBeVisible()
  await expect(other.getByText('The bus stop has moved.')).toHaveCount(0)
})

test('the template of an article is changed where the handbook is', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager', '/handbooks')
  const open = async () => {
    await page.getByRole('button', { name: 'More', exact: true }).click()
    await page.getByRole('menuitem', { name: 'Manage templates' }).click()
    await page.getByRole('dialog', { name: 'Manage templates' }).getByText('Instruction', { exact: true }).click()
  }
  await open()
  await page.getByRole('textbox', { name: 'Text' }).fill('What you need, then step by step')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
  await page.getByRole('treeitem', { name: 'Front office' }).click()
  await expect(page.getByRole('link', { name: /^Lost property/ })).toBeVisible()
  await page.reload()
  await open()
  await expect(page.getByRole('textbox', { name: 'Text' })).toHaveText('What you need, then step by step')
})

test('pages of the wiki become articles, and keep up with it', async ({ page, signIn }) => {
  await signIn('manager', '/handbooks')
  await page.getByRole('link', { name: /^Seaview Hotel/ }).click()
  await page.getByRole('link', { name: /^Staff/ }).click()
  const dialog = page.getByRole('dialog')
  const open = async () => {
    await page.getByRole('button', { name: 'More', exact: true }).click()
    await page.getByRole('menuitem', { name: 'Import from the wiki' }).click()
  }
  await open()
  await dialog.getByLabel('Tag in the wiki').fill('unheard of')
  await dialog.getByRole('button', { name: 'Import' }).click()
  await expect(dialog.getByText('The wiki has no page with this tag.')).toBeVisible()
  await dialog.getByLabel('Tag in the wiki').fill('service')
  await dialog.getByRole('button', { name: 'Import' }).click()
  await expect(dialog.getByText('4 new articles.')).toBeVisible()
  await dialog.getByRole('button', { name: 'OK' }).click()
  const outdated = page.getByRole('link', { name: /Summer menu 2024/ })
  await expect(outdated).toBeVisible()

  await open()
  await dialog.getByRole('button', { name: 'Update Staff' }).click()
  await expect(dialog.getByText('1 article has a new version.')).toBeVisible()
  await expect(dialog.getByText('1 article is no longer in the wiki')).toBeVisible()
  await dialog.getByRole('button', { name: 'OK' }).click()
  await expect(outdated).toHaveCount(0)
  await page.reload()
  await page.getByRole('link', { name: /How we answer the phone/ }).click()
  await expect(page.getByText('Thank them for calling.')).toBeVisible()
  await expect(page.getByText(/Version 2/)).toBeVisible()
  await page.getByRole('button', { name: 'Back' }).click()

  await open()
  await dialog.getByRole('button', { name: '1 inactive' }).click()
  await outdated.click()
  await expect(page.getByText('Cold soups, and fish from the market.')).toBeVisible()
})
