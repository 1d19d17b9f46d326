import { expect, test } from './test.ts'

test('an article is created, found in its category, and gets a new version when it is edited', async ({
  page,
  signIn,
}) => {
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

test('a small change of an article creates no new version that all would have to read', async ({ page, signIn }) => {
  await signIn('manager', '/handbooks')
  await page.getByRole('link', { name: /^Seaview Hotel/ }).click()
  await page.getByRole('link', { name: /^Front office/ }).click()
  await page.getByRole('link', { name: /^Lost property/ }).click()
  const version = page.getByText(/^Version \d+/)
  const before = (await version.textContent())!.slice(0, 10)
  await page.getByRole('main').getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await page.getByLabel('Title').fill('Lost and found')
  const isSmall = page.getByRole('checkbox', { name: 'Only a small change' })
  await isSmall.click()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Save draft' }).click()
  await expect(version).toBeVisible()
  await page.goto('/#!/drafts')
  await page.getByRole('link', { name: /Lost and found/ }).click()
  await expect(isSmall).toBeChecked()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(page.getByRole('heading', { name: 'Lost and found' })).toBeVisible()
  await expect(version).toContainText(before)
})

test('a draft of an article counts as changed if only its files differ', async ({ page, signIn }) => {
  await signIn('manager', '/handbooks/edit/2')
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles({ name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('North') })
  const file = page.getByRole('button', { name: 'Remove plan.txt' })
  await file.waitFor()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Save draft' }).click()
  await expect(file).toBeHidden()
  await page.goto('/#!/drafts')
  await page.getByRole('link', { name: /Leaving the house/ }).click()
  await file.waitFor()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(page.getByRole('heading', { name: 'Leaving the house' })).toBeVisible()
})

test('a file removed in a draft of an older app version stays removed', async ({ page, signIn }) => {
  await signIn('manager', '/handbooks/edit/2')
  const file = page.getByRole('button', { name: 'Remove Fire drill.pdf' })
  await file.click()
  await expect(file).toBeHidden()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Save draft' }).click()
  await page.getByRole('heading', { name: 'Home' }).waitFor()
  // Older app versions didn't store in the draft which files the article had.
  await page.route('**/templates/drafts.json*', async route => {
    const response = await route.fetch()
    await route.fulfill({ response, body: (await response.text()).replaceAll('fileChange', 'unknown') })
  })
  await page.goto('/#!/drafts')
  await page.getByRole('link', { name: /Leaving the house/ }).click()
  await page.getByText(/^Started/).waitFor()
  await expect(file).toBeHidden()
})

test('the selected order also applies to the next category', async ({ page, signIn }) => {
  await signIn('manager', '/handbooks')
  const isLatestFirst = page.getByRole('radio', { name: 'Last Action' })
  await page.getByRole('button', { name: /^Filter/ }).click()
  await isLatestFirst.click()
  await page.getByRole('button', { name: 'Show list' }).click()
  await page.getByRole('link', { name: /^Seaview Hotel/ }).click()
  await page.getByRole('link', { name: /^Safety/ }).click()
  await page.getByRole('button', { name: /^Filter/ }).click()
  await expect(isLatestFirst).toBeChecked()
})

test('a version is declined with a reason, which its author reads; others still see the previous version', async ({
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
  const url = page.url()
  await page.getByRole('main').getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  await expect(page.getByRole('textbox', { name: 'Text' })).toContainText('We meet at the car park')

  // Users who aren't involved see the approved version.
  const other = await browser.newPage({ baseURL })
  await signIn('housekeeping', '/', other)
  await other.goto(url)
  await expect(other.getByText(/Version 1/)).toBeVisible()
  await expect(other.getByText('The bus stop has moved.')).toHaveCount(0)
})

test('the template of articles can be edited from the handbook', async ({ page, signIn }) => {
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

test('wiki pages are imported as articles, and updated later', async ({ page, signIn }) => {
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

test('the draft of a translation stays linked to its original', async ({ page, browser, baseURL, signIn }) => {
  await signIn('manager')
  await page.goto('/#!/handbooks/create/1?langGroup=1&lang=de_DE.utf8.stavora')
  await page.getByLabel('Title').fill('Übersetzt')
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Save draft' }).click()
  await expect(page.getByLabel('Title')).toHaveCount(0)
  await page.goto('/#!/drafts')
  await page.getByRole('main').getByRole('link', { name: 'Übersetzt' }).click()
  await page.getByRole('textbox', { name: 'Text' }).fill('Ein Wort')
  const sent = page.waitForRequest(/article\/create/)
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByRole('button', { name: 'Save in main category' }).click()
  expect((await sent).postDataJSON()).toMatchObject({ langGroup: '1', lang: 'de_DE.utf8.stavora' })

  // After a translation is deleted, its original opens.
  await page.getByRole('main').getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect(page).toHaveURL(/detail\/1$/)

  // Readers aren't offered other languages if there are none left.
  const reader = await browser.newPage({ baseURL })
  await signIn('housekeeping', '/', reader)
  const answered = reader.waitForResponse(/langGroup/)
  await reader.goto('/#!/handbooks/detail/1')
  await answered
  await reader.getByRole('main').getByRole('button', { name: 'More' }).click()
  await expect(reader.getByRole('menuitem', { name: 'Observe' })).toBeVisible()
  await expect(reader.getByRole('menuitem', { name: 'Other languages' })).toHaveCount(0)
})

test('deleting an article opens its remaining translation, not one that was deleted before', async ({
  hotel,
  page,
  signIn,
}) => {
  hotel.sql('UPDATE articles SET langGroup = 1, quorlID = 1 WHERE ID IN (1, 2, 3)')
  await signIn('admin', '/handbooks/detail/1')
  const more = page.getByRole('main').getByRole('button', { name: 'More' })
  await more.click()
  await page.getByRole('menuitem', { name: 'Other languages' }).click()
  await page.getByRole('button', { name: 'Link translations' }).click()
  const languages = page.getByRole('dialog', { name: 'Other languages' })
  await languages.getByRole('button', { name: 'Remove' }).nth(1).click()
  await page.getByRole('button', { name: 'Delete' }).click()
  await expect(languages.getByRole('button', { name: 'Remove' })).toHaveCount(2)
  await languages.getByRole('button', { name: 'Close' }).click()

  await more.click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect(page).toHaveURL(/detail\/3$/)
})

test('a category with a default template fills a blank article at once, and asks before it overwrites input', async ({
  page,
  hotel,
  signIn,
}) => {
  const template = "SELECT ID FROM templates WHERE title = 'Instruction'"
  hotel.sql(`UPDATE treeNodes SET fields = json_set(fields, '$.defaultTemplateID', (${template})) WHERE ID = 6`)
  await signIn('admin', '/handbooks/create/1')
  const dialog = page.getByRole('dialog')
  async function selectCategory(name: string) {
    await page.getByRole('button', { name: 'Category', exact: true }).click()
    await dialog.getByText(name).click()
    await dialog.getByRole('button', { name: 'Select' }).click()
  }
  const text = page.getByRole('textbox', { name: 'Text' })
  const everybody = page.getByRole('radio', { name: 'Everybody' })
  await page.getByText('Who gets notified of new versions?').click()
  await everybody.click()
  await selectCategory('Front office')
  await expect(text).not.toBeEmpty()
  await expect(everybody).toBeChecked()
  await expect(dialog).toHaveCount(0)

  await page.getByLabel('Title').fill('Check-in')
  await page.getByRole('button', { name: 'Remove Front office' }).click()
  await selectCategory('Front office')
  await dialog.getByRole('button', { name: 'Keep inputs' }).click()
  await expect(page.getByLabel('Title')).toHaveValue('Check-in')
})
