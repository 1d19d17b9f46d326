import { expect, keepAppNow, keptApp, test } from './test.ts'

const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAIAAAACCAIAAAD91JpzAAAAFklEQVR4nGP8z8DAwMDAxMDAwMDAAAANHQEDasKb6QAAAABJRU5ErkJggg==',
  'base64',
)

test('a repair takes its kind, a picture and one more tap', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 390, height: 780 })
  await signIn('housekeeping', '/repair')
  await page.getByRole('link', { name: /Air conditioning is loud/ }).waitFor()
  await page.goto('/#!/repair/create/1/REPAIR/251')

  await page.getByRole('button', { name: 'Bathroom' }).click()
  await page.getByRole('button', { name: 'Taps' }).click()
  const words = page.getByLabel('In a few words')
  await expect(words).toHaveValue(/^Taps · \d+$/)
  const title = await words.inputValue()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles({ name: 'tap.png', mimeType: 'image/png', buffer: picture })
  await expect(page.getByText('tap.png')).toBeVisible()
  await page.getByRole('button', { name: 'Send' }).click()

  await expect(page.getByRole('heading', { name: title })).toBeVisible()
  await page.reload()
  await expect(page.getByRole('heading', { name: title })).toBeVisible()
  await expect(page.getByText('Technical service').first()).toBeVisible()

  // The next one sees it before she has typed a word.
  await page.goto('/#!/repair/create/1/REPAIR/251')
  await expect(page.getByRole('region', { name: 'Already reported here' })).toContainText(title)
})

test('at a computer, a form begins in its first field, unless that is filled already', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('housekeeping', '/repair/create/1/REPAIR')
  await expect(page.getByRole('combobox', { name: 'Where?' })).toBeFocused()
  await page.goto('/#!/repair')
  await page.getByRole('link', { name: /Air conditioning is loud/ }).waitFor()
  await page.goto('/#!/repair/create/1/REPAIR/251')
  await expect(page.getByLabel('In a few words')).toHaveValue(/\d/)
  await expect(page.getByRole('heading', { name: 'New repair order' })).toBeFocused()
})

test('an entry that is changed keeps what nobody touched, and a refused save keeps what was typed', async ({
  page,
  hotel,
  signIn,
}) => {
  await signIn('manager', '/repair')
  await page.getByRole('link', { name: /Pool lamp is out/ }).click()
  await page.waitForURL(/repair\/detail/)
  const detail = page.url()
  const place = /detail\/(\d+)\/(\d+)/.exec(detail)!
  const people = await page.getByRole('region', { name: /Recipients|People/ }).allTextContents()

  await page.goto(`/#!/repair/edit/${place[1]}/${place[2]}/REPAIR`)
  const title = page.getByLabel('In a few words')
  await expect(title).toHaveValue('Pool lamp is out')
  await title.fill('Both pool lamps are out')
  await page.route('**/tasks2/edit', route => route.fulfill({ status: 500, body: '{}' }), { times: 1 })
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await expect(title).toHaveValue('Both pool lamps are out')
  // What was refused is given up: after a reload the newer words count, and so do those of others.
  await title.fill('Both lamps of the pool are out')
  hotel.sql("UPDATE taskVersions SET text = '<p>Mind the glass</p>' WHERE title = 'Pool lamp is out'")
  await page.reload()
  await page.getByRole('button', { name: 'Go on', exact: true }).click()
  await expect(title).toHaveValue('Both lamps of the pool are out')
  await page.getByRole('button', { name: 'Save' }).click()

  await expect(page.getByRole('heading', { name: 'Both lamps of the pool are out' })).toBeVisible()
  await expect(page.getByText('Mind the glass')).toBeVisible()
  expect(await page.getByRole('region', { name: /Recipients|People/ }).allTextContents()).toEqual(people)
})

test('what is being written is kept as a draft, and goes on where it was', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').fill('Count the towels')
  await page.getByRole('button', { name: 'Checklist' }).click()
  await page.getByRole('textbox', { name: 'What needs to be done?' }).first().fill('Large ones of www.a.example')
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Save draft' }).click()
  await page.getByRole('heading', { name: 'Home' }).waitFor()

  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('link', { name: /^Drafts/ }).click()
  await page.getByRole('link', { name: /Count the towels/ }).click()
  await expect(page.getByLabel('Title')).toHaveValue('Count the towels')
  await page.reload()
  await expect(page.getByText('Large ones')).toBeVisible()
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByRole('group', { name: 'Who may see this entry?' })).toContainText('This field is required!')
  await page.getByRole('radio', { name: 'Everybody in the hotel' }).check()
  await page.getByRole('combobox', { name: 'Who will do it?' }).fill('housek')
  await page.getByRole('listbox').getByRole('option').first().click()
  await page.getByRole('radio', { name: 'One of them' }).check()
  await page.getByRole('button', { name: 'Send' }).click()

  await expect(page.getByRole('heading', { name: 'Count the towels' })).toBeVisible()
  await expect(page.getByText('Large ones')).toBeVisible()
  await expect(page.getByRole('link', { name: 'www.a.example' })).toBeVisible()
  await page.goto('/#!/drafts')
  await expect(page.getByRole('main')).not.toContainText('Count the towels')
})

test('a template fills in what nobody has typed, and becomes an entry with its checklist', async ({ page, signIn }) => {
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').fill('My own words')
  await page.getByText('Reminders, observers, escalation').click()
  const accepted = page.getByRole('checkbox', { name: 'Has to be accepted first' })
  await accepted.click()
  await page.getByRole('button', { name: 'Open the pool' }).click()
  await expect(page.getByRole('group', { name: 'Template' }).getByRole('button', { name: 'Other' })).toBeVisible()
  await expect(page.getByLabel('Title')).toHaveValue('My own words')
  await expect(accepted).toBeChecked()
  await expect(page.getByText(/^Technical service · /)).toBeVisible()
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByRole('heading', { name: 'My own words' })).toBeVisible()
  await expect(page.getByRole('region', { name: 'Checklist' })).toBeVisible()
})

test('nothing leaves without the template that was chosen for it', async ({ page, signIn }) => {
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').fill('My own words')
  let fail!: () => void
  const failed = new Promise<void>(done => (fail = done))
  const hidden = /tasks2\/detail\?/
  await page.route(hidden, route => failed.then(() => route.abort()))
  const asked = page.waitForRequest(hidden)
  const template = page.getByRole('button', { name: 'Open the pool' })
  await template.click()
  await asked
  await page.getByRole('button', { name: 'Send' }).click()
  fail()
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await expect(page.getByLabel('Title')).toHaveValue('My own words')
  await page.unroute(hidden)
  await template.click()
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByRole('region', { name: 'Checklist' })).toBeVisible()
})

test('an inspection has the points of its template, and is left unasked while nobody has touched it', async ({
  page,
  signIn,
}) => {
  await signIn('manager', '/walk/create/1?type=INSPECTION')
  await page.getByRole('button', { name: 'All', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Inspect the fire doors' }).click()
  await expect(page.getByRole('region', { name: 'Checklist' })).toContainText('Ground floor')
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page.getByRole('region', { name: 'Checklist' })).toBeHidden()
})

test('a task becomes an inspection while somebody writes it', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').fill('Look after the pool')
  await page.getByRole('combobox', { name: 'Who will do it?' }).fill('housek')
  await page.getByRole('option').first().click()
  await page.getByRole('radio', { name: 'One of them' }).check()
  await page.getByRole('radio', { name: 'Everybody in the hotel' }).check()
  await page.getByRole('button', { name: 'Inspection' }).click()
  await expect(page.getByRole('heading', { name: 'New inspection' })).toBeVisible()
  await page.getByRole('region', { name: 'Checklist' }).getByRole('textbox').first().fill('The water is clear')
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByRole('heading', { name: 'Look after the pool' })).toBeVisible()
  const [, place] = /detail\/(\d+\/\d+)/.exec(page.url())!
  await page.goto(`/#!/tasks/edit/${place}`)
  await expect(page.getByRole('heading', { name: 'Edit inspection' })).toBeVisible()
  await expect(page.getByRole('region', { name: 'Checklist' })).toContainText('The water is clear')
})

test('a new task that was left open for days is due on the next one, unless somebody has chosen when', async ({
  page,
  signIn,
}) => {
  await page.clock.install({ time: new Date('2027-03-01T15:00') })
  // The server would date a draft by its own clock.
  await page.route('**/tasks2/edit', () => undefined)
  await signIn('manager', '/tasks/create/1')
  const due = page.getByRole('textbox', { name: 'Due' })
  await expect(due).toHaveValue('2027-03-02')
  await page.clock.fastForward('15:00:00')
  await expect(due).toHaveValue('2027-03-03')
  await page.getByLabel('Title').fill('Count the towels')
  await page.clock.fastForward('24:00:00')
  await expect(due).toHaveValue('2027-03-03')
  await page.clock.fastForward('24:00:00')
  await expect(due).toHaveValue('2027-03-05')
  await page.goto('/img/logo.svg')
  await page.clock.fastForward(72 * 3600_000)
  await page.goto('/#!/tasks/create/1')
  await page.getByRole('button', { name: 'Go on' }).click()
  await expect(page.getByLabel('Title')).toHaveValue('Count the towels')
  await expect(due).toHaveValue('2027-03-08')
  const repeats = page.getByRole('switch', { name: 'Repeat' })
  await repeats.click()
  await page.clock.fastForward('48:00:00')
  await expect(repeats).toBeChecked()
  await expect(due).toHaveValue('2027-03-08')
  await due.fill('2027-03-12')
  await page.clock.fastForward(240 * 3600_000)
  await expect(due).toHaveValue('2027-03-12')
})

test('what somebody writes on a phone outlives it, without a network as well, and arrives once', async ({
  page,
  context,
  browser,
  baseURL,
  signIn,
}) => {
  const phone = { width: 390, height: 780 }
  const stands = (text: string) => expect(page.getByRole('banner').getByText(text)).toBeVisible()
  await page.clock.install()
  await page.setViewportSize(phone)
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').click()
  await expect(page.getByRole('banner')).not.toContainText('Draft')
  await page.keyboard.type('Close the bar')
  await page.getByRole('textbox', { name: 'Anything else?' }).click()
  await page.keyboard.type('Lock the back door')
  await stands('Kept on this device')

  // The draft is there, but nobody tells the phone so.
  await page.route(
    '**/templates/editTemplate_task',
    async route => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  const lost = page.waitForEvent('requestfailed', request => request.url().includes('editTemplate'))
  await page.clock.runFor(60_000)
  await lost
  await page.clock.runFor(10_000)
  await stands('Draft saved')

  await context.setOffline(true)
  await page.keyboard.type(' and the cellar')
  await page.clock.runFor(60_000)
  await stands('Kept on this device')
  await context.setOffline(false)
  await stands('Draft saved')
  await page.close()

  const other = await (await browser.newContext({ baseURL, viewport: phone })).newPage()
  await signIn('manager', '/drafts', other)
  await other.getByRole('link', { name: /Close the bar/ }).click()
  await other.getByText('What and where').click()
  await expect(other.getByText('Lock the back door and the cellar')).toBeVisible()
  await other.getByRole('radio', { name: 'Everybody in the hotel' }).check()
  await other.getByRole('checkbox', { name: 'Everybody in the hotel' }).check()
  await other.getByRole('radio', { name: 'One of them' }).check()
  // It has arrived, but the app ends before anybody tells it so.
  await other.route('**/tasks2/edit', async route => {
    await route.fetch()
    await route.abort()
  })
  const unanswered = other.waitForEvent('requestfailed', request => request.url().includes('tasks2/edit'))
  await other.getByRole('button', { name: 'Send' }).click()
  await unanswered
  // By now it may be on its way once more.
  await other.reload({ waitUntil: 'commit' })
  await other.unrouteAll({ behavior: 'ignoreErrors' })
  await expect(other.getByRole('status').filter({ hasText: 'Sent' })).toContainText('Close the bar')
  await expect(other.getByLabel('Title')).toBeHidden()
  await other.goto('/#!/drafts')
  await expect(other.getByRole('main')).toContainText('Summer party')
  await expect(other.getByRole('main')).not.toContainText('Close the bar')
  await other.goto('/#!/tasks')
  await expect(other.getByRole('link', { name: /Close the bar/ })).toHaveCount(1)
})

test('the files of a template come to those of the form, and what a draft has lost the entry loses, too', async ({
  page,
  signIn,
}) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager')
  const files = page.getByRole('list', { name: 'Attachments' }).getByRole('listitem')
  const add = async (name: string) => {
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Add file' }).click()
    await (await chooser).setFiles({ name, mimeType: 'image/png', buffer: picture })
    await expect(files.filter({ hasText: name })).toBeVisible()
  }
  await page.goto('/#!/tasks/create/1')
  await page.getByLabel('Title').fill('Set the tables')
  await page.getByRole('button', { name: 'Checklist' }).click()
  await page.getByRole('textbox', { name: 'What needs to be done?' }).first().fill('Candles')
  await add('tables.png')
  await page.getByRole('button', { name: 'Save as template' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Title').fill('Set the tables')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toBeHidden()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Discard' }).click()
  await expect(page.getByLabel('Title')).toBeHidden()

  await page.goto('/#!/tasks/create/1')
  await add('own.png')
  await page.getByRole('button', { name: 'All', exact: true }).click()
  await dialog.getByRole('button', { name: 'Set the tables' }).click()
  await expect(files).toHaveCount(2)
  await page.getByRole('radio', { name: 'Everybody in the hotel' }).check()
  await page.getByRole('checkbox', { name: 'Everybody in the hotel' }).check()
  await page.getByRole('radio', { name: 'One of them' }).check()
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByRole('heading', { name: 'Set the tables' })).toBeVisible()
  const entry = page.getByRole('main')
  for (const text of ['own.png', 'tables.png', 'Candles']) await expect(entry.getByText(text)).toBeVisible()

  await page.getByRole('region', { name: 'Set the tables' }).getByRole('button', { name: 'More', exact: true }).click()
  await page.getByText('Edit', { exact: true }).click()
  await page.getByLabel('Title').fill('Set all tables')
  const repeats = page.getByRole('switch', { name: 'Repeat' })
  await repeats.click()
  const keepDraft = async () => {
    await page.getByRole('button', { name: 'Back' }).click()
    await page.getByRole('button', { name: 'Save draft' }).click()
    await expect(page.getByLabel('Title')).toBeHidden()
    await page.goto('/#!/drafts')
    await page
      .getByRole('main')
      .getByRole('link', { name: /Set all tables/ })
      .click()
  }
  await keepDraft()
  await expect(repeats).toBeChecked()
  await files.filter({ hasText: 'own.png' }).getByRole('button', { name: 'Remove own.png' }).click()
  await page.getByRole('button', { name: 'Checklist settings' }).click()
  await page.getByRole('menuitem', { name: 'Remove checklist' }).click()
  await dialog.getByRole('button', { name: 'Remove checklist' }).click()
  await keepDraft()
  await expect(files).toHaveCount(1)
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(page.getByRole('heading', { name: 'Set all tables' })).toBeVisible()
  await expect(entry.getByText('tables.png')).toBeVisible()
  for (const text of ['own.png', 'Candles']) await expect(entry.getByText(text)).toBeHidden()
})

test('whoever changes what a colleague is changing is warned', async ({ page, browser, baseURL, signIn }) => {
  await signIn('manager', '/repair')
  await page.getByRole('link', { name: /Pool lamp is out/ }).click()
  await page
    .getByRole('region', { name: 'Pool lamp is out' })
    .getByRole('button', { name: 'More', exact: true })
    .click()
  await page.getByText('Edit', { exact: true }).click()
  await expect(page.getByLabel('In a few words')).toHaveValue('Pool lamp is out')
  const form = page.url()

  const other = await (await browser.newContext({ baseURL })).newPage()
  await signIn('admin', '/', other)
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

test(
  'what is typed without a connection outlives a reload, and is sent when there is one',
  keptApp,
  async ({ page, context, signIn }) => {
    await signIn('technician', '/repair/create/1/REPAIR/251')
    await page.getByRole('button', { name: 'Furniture' }).click()
    const words = page.getByLabel('In a few words')
    await words.fill('A chair wobbles')
    await page.waitForFunction(() => JSON.stringify(localStorage).includes('A chair wobbles'))
    await page.reload()
    await page
      .getByRole('region', { name: 'Go on from where you left off?' })
      .getByRole('button', { name: 'Go on' })
      .click()
    await expect(words).toHaveValue('A chair wobbles')

    await keepAppNow(page)
    await context.setOffline(true)
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Add file' }).click()
    await (await chooser).setFiles({ name: 'chair.png', mimeType: 'image/png', buffer: picture })
    await page.getByRole('button', { name: 'Send' }).click()
    await page.getByRole('dialog', { name: 'Kept on this device' }).getByRole('button', { name: 'OK' }).click()
    await page.getByRole('button', { name: 'Menu' }).click()
    await page.getByRole('link', { name: /^Drafts/ }).click()
    await expect(page.getByRole('link', { name: /A chair wobbles/ })).toContainText('Not sent yet')
    await context.setOffline(false)
    await page.reload()
    const checkAndSend = page.getByRole('button', { name: 'Check and send' })
    await checkAndSend.click()
    await expect(words).toHaveValue('A chair wobbles')
    // The app ends while she looks at it.
    await page.goto('/img/logo.svg')
    await page.goto('/#!/repair')
    await checkAndSend.click()
    await expect(words).toHaveValue('A chair wobbles')
    await page.getByRole('button', { name: 'Send' }).click()
    await expect(page.getByRole('heading', { name: 'A chair wobbles' })).toBeVisible()
    await expect(page.getByRole('button', { name: /chair.png/ })).toBeVisible()
    await page.goto('/#!/drafts')
    await expect(page.getByRole('main')).not.toContainText('A chair wobbles')
  },
)

test('on a full phone a repair waits with its photo as long as the app is open', async ({ page, context, signIn }) => {
  await signIn('technician', '/repair/create/1/REPAIR/251')
  await page.evaluate(() => {
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('full', 'QuotaExceededError')
    }
  })
  await page.getByRole('button', { name: 'Furniture' }).click()
  await context.setOffline(true)
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles({ name: 'chair.png', mimeType: 'image/png', buffer: picture })
  await page.getByRole('button', { name: 'Send' }).click()
  const message = page.getByRole('dialog', { name: 'Not sent yet' })
  await expect(message).toContainText('Keep the app open')
  await message.getByRole('button').click()
  await context.setOffline(false)
  await page.getByRole('button', { name: 'Check and send' }).click()
  await expect(page.getByText('chair.png')).toBeVisible()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(page.getByRole('button', { name: /chair.png/ })).toBeVisible()
})

test('the next start names a repair that still waited for its picture', async ({ page, context, signIn }) => {
  await signIn('technician', '/repair/create/1/REPAIR/251')
  await page.getByRole('button', { name: 'Furniture' }).click()
  await page.getByLabel('In a few words').fill('A chair wobbles')
  await page.route('**/attachement/**', () => undefined)
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles({ name: 'chair.png', mimeType: 'image/png', buffer: picture })
  await page.getByRole('button', { name: 'Send' }).click()
  await page.close()

  const again = await context.newPage()
  await again.goto('/#!/repair')
  await again.getByRole('button', { name: 'Check and send' }).click()
  await again.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(again.getByRole('heading', { name: 'A chair wobbles' })).toBeVisible()
  await expect(again.getByRole('button', { name: /chair.png/ })).toBeVisible()
})

test('whoever has left a form while it was being sent can send the next one', async ({ page, signIn }) => {
  await signIn('technician', '/repair')
  await page.route('**/tasks2/edit', () => undefined, { times: 1 })
  async function send(title: string) {
    await page.goto('/#!/repair/create/1/REPAIR/251')
    await page.getByRole('button', { name: 'Furniture' }).click()
    await page.getByLabel('In a few words').fill(title)
    const isSent = page.waitForRequest('**/tasks2/edit')
    await page.getByRole('button', { name: 'Send', exact: true }).click()
    await isSent
  }
  await send('A chair wobbles')
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page).not.toHaveURL(/create/)
  await send('A table wobbles')
  await expect(page.getByRole('heading', { name: 'A table wobbles' })).toBeVisible()
})

test('what somebody goes on with stays as she had it, though the types come later', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager', '/repair/create/1/REPAIR')
  const team = page.getByRole('button', { name: 'Remove Technical service' })
  await page.getByRole('button', { name: 'Bathroom' }).click()
  await team.click()
  await page.getByLabel('In a few words').fill('The bath leaks')
  await page.waitForFunction(() => JSON.stringify(localStorage).includes('The bath leaks'))
  // As after a new login: nothing else of hers is left on the device.
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage)) if (key.includes('/')) localStorage.removeItem(key)
  })
  let tell!: () => void
  const told = new Promise<void>(done => (tell = done))
  await page.route('**/repairTypes/get', route => told.then(() => route.continue()))
  await page.reload()
  await page.getByRole('button', { name: 'Go on', exact: true }).click()
  tell()
  await expect(page.getByRole('button', { name: 'Taps' })).toBeVisible()
  await expect(page.getByLabel('In a few words')).toHaveValue('The bath leaks')
  await expect(team).toHaveCount(0)
})

test('whoever sends before it is known what she may do has sent nothing when that fails', async ({ page, signIn }) => {
  let fail!: () => void
  const failed = new Promise<void>(done => (fail = done))
  await page.route('**/rightInfo.json', route => failed.then(() => route.abort()), { times: 1 })
  const sent: string[] = []
  page.on('request', request => void (request.url().endsWith('/tasks2/edit') && sent.push(request.url())))
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').fill('Water the palms')
  await page.getByRole('button', { name: 'Send' }).click()
  fail()
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByLabel('Title')).toHaveValue('Water the palms')
  // By now it is asked who does it.
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByText('This field is required!').first()).toBeVisible()
  expect(sent).toEqual([])
})
