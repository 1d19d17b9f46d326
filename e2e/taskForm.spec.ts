import { expect, test } from './test.ts'

const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAIAAAACCAIAAAD91JpzAAAAFklEQVR4nGP8z8DAwMDAxMDAwMDAAAANHQEDasKb6QAAAABJRU5ErkJggg==',
  'base64',
)

test('a repair takes its kind, a picture and one more tap', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 390, height: 780 })
  await signIn('housekeeping')
  await page.goto('/#!/repair')
  await page.getByRole('link', { name: /Air conditioning is loud/ }).waitFor()
  await page.goto('/#!/repair/create/1/REPAIR/251')

  await page.getByRole('button', { name: 'Bathroom' }).click()
  await page.getByRole('button', { name: 'Taps' }).click()
  await expect(page.getByLabel('In a few words')).toHaveValue('Taps in 212')
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles({ name: 'tap.png', mimeType: 'image/png', buffer: picture })
  await expect(page.getByText('tap.png')).toBeVisible()
  await page.getByRole('button', { name: 'Send' }).click()

  await expect(page.getByRole('heading', { name: 'Taps in 212' })).toBeVisible()
  await page.reload()
  await expect(page.getByRole('heading', { name: 'Taps in 212' })).toBeVisible()
  await expect(page.getByText('Technical service').first()).toBeVisible()

  // The next one sees it before she has typed a word.
  await page.goto('/#!/repair/create/1/REPAIR/251')
  await expect(page.getByRole('region', { name: 'Already reported here' })).toContainText('Taps in 212')
})

test('an entry that is changed keeps what nobody touched, and a refused save keeps what was typed', async ({
  page,
  signIn,
}) => {
  await signIn('manager')
  await page.goto('/#!/repair')
  await page.getByRole('link', { name: /Pool lamp is out/ }).click()
  await page.waitForURL(/repair\/detail/)
  const detail = page.url()
  const place = /detail\/(\d+)\/(\d+)/.exec(detail)!
  const people = await page.getByRole('region', { name: /Recipients|People/ }).allTextContents()

  await page.goto(`/#!/repair/edit/${place[1]}/${place[2]}/REPAIR`)
  const title = page.getByLabel('In a few words')
  await expect(title).toHaveValue('Pool lamp is out')
  await title.fill('Both pool lamps are out')
  await page.route('**/tasks2/edit', route => route.abort(), { times: 1 })
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await expect(title).toHaveValue('Both pool lamps are out')
  await page.getByRole('button', { name: 'Save' }).click()

  await expect(page.getByRole('heading', { name: 'Both pool lamps are out' })).toBeVisible()
  expect(await page.getByRole('region', { name: /Recipients|People/ }).allTextContents()).toEqual(people)
})

test('what is being written is kept as a draft, and goes on where it was', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager')
  await page.goto('/#!/tasks/create/1')
  await page.getByLabel('Title').fill('Count the towels')
  await page.getByRole('button', { name: 'Checklist' }).click()
  await page.getByRole('textbox', { name: 'What is to be done?' }).first().fill('Large ones')
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Save draft' }).click()
  await page.getByRole('heading', { name: 'Home' }).waitFor()

  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('link', { name: /^Drafts/ }).click()
  await page.getByRole('link', { name: /Count the towels/ }).click()
  await expect(page.getByLabel('Title')).toHaveValue('Count the towels')
  await page.reload()
  await expect(page.getByText('Large ones')).toBeVisible()
  await page.getByRole('radio', { name: 'Everybody here' }).check({ force: true })
  await page.getByRole('combobox', { name: 'Who does it?' }).fill('housek')
  await page.getByRole('option').first().click()
  await page.getByRole('radio', { name: 'One of them' }).check({ force: true })
  await page.getByRole('button', { name: 'Send' }).click()

  await expect(page.getByRole('heading', { name: 'Count the towels' })).toBeVisible()
  await expect(page.getByText('Large ones')).toBeVisible()
  await page.goto('/#!/drafts')
  await expect(page.getByRole('main')).not.toContainText('Count the towels')
})

test('a template fills in what nobody has typed, and becomes an entry with its checklist', async ({ page, signIn }) => {
  await signIn('manager')
  await page.goto('/#!/tasks/create/1')
  await page.getByLabel('Title').fill('My own words')
  await page.getByRole('button', { name: 'Open the pool' }).click()
  await expect(page.getByRole('group', { name: 'Template' }).getByRole('button', { name: 'Other' })).toBeVisible()
  await expect(page.getByLabel('Title')).toHaveValue('My own words')
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByRole('heading', { name: 'My own words' })).toBeVisible()
  await expect(page.getByRole('region', { name: 'Checklist' })).toBeVisible()
})

test('whoever changes what a colleague is changing is warned', async ({ page, browser, baseURL, signIn }) => {
  await signIn('manager')
  await page.goto('/#!/repair')
  await page.getByRole('link', { name: /Pool lamp is out/ }).click()
  await page
    .getByRole('region', { name: 'Pool lamp is out' })
    .getByRole('button', { name: 'More', exact: true })
    .click()
  await page.getByText('Edit', { exact: true }).click()
  await expect(page.getByLabel('In a few words')).toHaveValue('Pool lamp is out')
  const form = page.url()

  const other = await (await browser.newContext({ baseURL })).newPage()
  await signIn('admin', other)
  await other.goto(form)
  const warning = other.getByRole('dialog', { name: 'Post is already being edited' })
  await warning.getByRole('button', { name: 'Edit anyway' }).click()
  await expect(other.getByLabel('In a few words')).toHaveValue('Pool lamp is out')

  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page.getByRole('heading', { name: 'Pool lamp is out' })).toBeVisible()
  await other.getByRole('button', { name: 'Back' }).click()
  await expect(other.getByLabel('In a few words')).toBeHidden()
  await other.goto(form)
  await expect(other.getByLabel('In a few words')).toHaveValue('Pool lamp is out')
  await expect(warning).toBeHidden()
})
