import { photo } from './photo.ts'
import { expect, test } from './test.ts'

const list = Buffer.from('Towels, robes, slippers')

test('a handover reaches its recipient, with its file and the repair that it is about', async ({
  page,
  browser,
  baseURL,
  signIn,
}) => {
  await page.setViewportSize({ width: 390, height: 780 })
  await signIn('reception', '/repair')
  await page.getByRole('link', { name: /Pool lamp is out/ }).click()
  const repair = page.getByRole('region', { name: 'Pool lamp is out' })
  await repair.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByText('Create a follow-up').click()
  await page.getByRole('button', { name: 'Handover' }).click()

  await page.getByLabel('Title').fill('No swimming tonight')
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByText('This field is required!').first()).toBeVisible()
  await page.getByRole('textbox', { name: 'Text' }).fill('The lamp comes tomorrow.')
  const pictureChooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Picture', exact: true }).click()
  await (await pictureChooser).setFiles(await photo('wrong.jpg', 'green'))
  await page.getByRole('textbox', { name: 'Text' }).getByAltText('wrong.jpg').waitFor()
  await page.keyboard.press('Backspace')
  await page.getByRole('button', { name: 'Who is it for?' }).click()
  const people = page.getByRole('dialog', { name: 'Find recipients' })
  await people.getByLabel('Search').fill('tomas')
  await people.getByRole('option', { name: /^Tomás/ }).click()
  await people.getByRole('button', { name: 'Select', exact: true }).click()
  await page.getByRole('radio', { name: 'Recipients only' }).check()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles({ name: 'linen.txt', mimeType: 'text/plain', buffer: list })
  await expect(page.getByText('linen.txt')).toBeVisible()
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByRole('heading', { name: 'No swimming tonight' })).toBeVisible()
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page.getByRole('region', { name: 'Follow-ups' })).toContainText('No swimming tonight')

  const other = await (await browser.newContext({ baseURL })).newPage()
  await signIn('manager', '/handovers', other)
  await other.getByRole('link', { name: /No swimming tonight/ }).click()
  await expect(other.getByText('The lamp comes tomorrow.')).toBeVisible()
  await other.getByText('Attachments (1)').click()
  await expect(other.getByText('linen.txt')).toBeVisible()
})

test('scheduled news are published at their time, and not before', async ({
  page,
  browser,
  baseURL,
  hotel,
  signIn,
}) => {
  await signIn('manager', '/news')
  await page.getByRole('heading', { name: 'News' }).waitFor()
  await page.getByRole('button', { name: 'New', exact: true }).click()
  await page.getByRole('dialog', { name: 'Where?' }).getByRole('button', { name: 'Seaview Hotel' }).click()
  await page.getByLabel('Title').fill('The new uniforms are here')
  await page.getByRole('textbox', { name: 'Text' }).fill('Please fetch yours from the laundry.')
  await page.getByRole('radio', { name: 'Everybody in the hotel' }).check()
  await page.getByText('Publishing, archive, tags').click()
  await page.getByRole('radio', { name: 'Later' }).check()
  // The default publishing time is the next morning.
  await expect(page.getByRole('textbox', { name: 'Time' })).toHaveValue('09:00')
  // News can't be archived before they are published.
  const day = page.getByRole('textbox', { name: 'Publish on' })
  const defaultDay = await day.inputValue()
  await day.fill('2099-12-31')
  await page.getByLabel('Archive', { exact: true }).selectOption('On a specific day')
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByText('The end can’t be before the start.')).toBeVisible()
  await day.fill(defaultDay)
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByRole('heading', { name: 'The new uniforms are here' })).toBeVisible()
  await page
    .getByRole('status')
    .filter({ hasText: 'To be published' })
    .getByRole('link', { name: 'Unpublished' })
    .click()
  await expect(page.getByRole('link', { name: /The new uniforms are here/ })).toBeVisible()

  const other = await (await browser.newContext({ baseURL })).newPage()
  await signIn('reception', '/news', other)
  await expect(other.getByRole('link', { name: /The tap in 214/ })).toBeVisible()
  await expect(other.getByText('The new uniforms are here')).toHaveCount(0)
  hotel.sql("UPDATE posts SET createTime = unixepoch() - 60 WHERE title = 'The new uniforms are here'")
  await other.reload()
  await expect(other.getByRole('link', { name: /The new uniforms are here/ })).toBeVisible()
})

test('the draft of a changed post survives a reload, and changes that post', async ({ page, signIn }) => {
  await signIn('manager', '/news/edit/1')
  const title = page.getByLabel('Title')
  await expect(title).not.toHaveValue('')
  const previousTitle = await title.inputValue()
  await title.fill(`${previousTitle}, again`)
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Save draft' }).click()
  await page.getByRole('heading', { name: 'Home' }).waitFor()

  await page.goto('/#!/drafts')
  await page.getByRole('link', { name: `${previousTitle}, again` }).click()
  await expect(title).toHaveValue(`${previousTitle}, again`)
  await page.reload()
  await expect(title).toHaveValue(`${previousTitle}, again`)
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(page.getByRole('heading', { name: `${previousTitle}, again` })).toBeVisible()
  expect(page.url()).toContain('/news/detail/1')
  await page.goto('/#!/drafts')
  await expect(page.getByRole('main')).not.toContainText(previousTitle)
})

test('a draft has the photos that the form had last, even if responses got lost', async ({ page, signIn }) => {
  const isThere = (name: string) => page.getByRole('button', { name: `Remove ${name}` })
  async function add(name: string, background: string) {
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Add file' }).click()
    await (await chooser).setFiles(await photo(name, background))
    await isThere(name).waitFor()
  }
  /** Hides and reloads the page, as phones do when they open the camera. The response to the saved draft gets lost. */
  async function reloadMidway(path: string) {
    const isStored = Promise.withResolvers<void>()
    await page.route(path, async route => (await route.fetch(), isStored.resolve()), { times: 1 })
    await page.evaluate(() => {
      Object.defineProperty(document, 'hidden', { value: true })
      document.dispatchEvent(new Event('visibilitychange'))
    })
    await isStored.promise
    await page.reload()
    await page.getByRole('button', { name: 'Continue', exact: true }).click()
  }
  await signIn('manager', '/news/create/1')
  await page.getByLabel('Title').fill('The garden is open')
  await add('rain.jpg', 'grey')
  await reloadMidway('**/news/create')
  await isThere('rain.jpg').click()
  await add('sun.jpg', 'yellow')
  await reloadMidway('**/news/change/*')
  await add('moon.jpg', 'white')
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Save draft' }).click()
  await page.getByRole('heading', { name: 'Home' }).waitFor()

  await page.goto('/#!/drafts')
  await page.getByRole('link', { name: 'The garden is open' }).click()
  await isThere('sun.jpg').waitFor()
  await isThere('moon.jpg').waitFor()
  await expect(isThere('rain.jpg')).toBeHidden()
})

test('a draft for one person keeps its recipient, even if the form was opened for somebody else', async ({
  page,
  signIn,
}) => {
  await signIn('manager', '/handovers/create/1?userID=3')
  await page.getByLabel('Title').fill('Only for Maya')
  // Hiding the page stores the draft on the server.
  await page.evaluate(() => {
    Object.defineProperty(document, 'hidden', { value: true })
    document.dispatchEvent(new Event('visibilitychange'))
  })
  await expect(page.getByRole('banner')).toContainText('Draft saved')
  await page.goto('about:blank')
  await page.goto('/#!/handovers/create/1?userID=5')
  await page.getByRole('button', { name: 'Continue' }).click()
  await expect(page.getByLabel('Title')).toHaveValue('Only for Maya')
  await expect(page.getByRole('button', { name: /^Remove / })).toHaveAccessibleName('Remove Maya Lindholm')
})

test('news that are discarded during an upload are not published', async ({ page, signIn }) => {
  await signIn('manager', '/news/create/1')
  await page.getByLabel('Title').fill('Too early')
  await page.getByRole('radio', { name: 'Everybody in the hotel' }).check()
  let arrive = () => {}
  const arrival = new Promise<void>(done => (arrive = done))
  await page.route('**/attachement/**', route => arrival.then(() => route.continue()))
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles({ name: 'menu.txt', mimeType: 'text/plain', buffer: list })
  // On a busy machine, the app asks about the unfinished upload before the test has left the form.
  await page.addLocatorHandler(page.getByRole('button', { name: 'Wait' }), wait => wait.click())
  await page.getByRole('button', { name: 'Send' }).click()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Discard' }).click()
  arrive()
  await page.getByRole('heading', { name: 'Home' }).waitFor()
  await page.goto('/#!/news')
  await expect(page.getByRole('main').getByRole('link').first()).toBeVisible()
  await expect(page.getByRole('main')).not.toContainText('Too early')
})

test('a saved template fills the next post, including its file', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager', '/news/create/1')
  const title = page.getByLabel('Title')
  await title.fill('Meals this week')
  await page.getByRole('radio', { name: 'Everybody in the hotel' }).check()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles({ name: 'menu.txt', mimeType: 'text/plain', buffer: list })
  await expect(page.getByText('menu.txt')).toBeVisible()
  const more = page.getByText('Publishing, archive, tags')
  await more.click()
  const tells = page.getByRole('checkbox', { name: 'Notify people now' })
  await tells.click()
  await page.getByRole('button', { name: 'Save as template' }).click()
  const dialog = page.getByRole('dialog', { name: 'Save as template' })
  await dialog.getByLabel('Title').fill('The menu')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('group', { name: 'Template' })).toContainText('The menu')
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: /^(Discard|Delete draft)$/ }).click()
  await page.getByRole('heading', { name: 'Home' }).waitFor()

  await page.goto('/#!/news/create/1')
  await page.getByRole('group', { name: 'Template' }).getByRole('button', { name: 'All' }).click()
  await page.getByRole('dialog').getByText('The menu').click()
  await expect(title).toHaveValue('Meals this week')
  await expect(page.getByText('menu.txt')).toBeVisible()
  await more.click()
  await expect(tells).not.toBeChecked()
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByRole('heading', { name: 'Meals this week' })).toBeVisible()
  await expect(page.getByText('Attachments (1)')).toBeVisible()
})
