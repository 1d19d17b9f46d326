import { expect, registerServiceWorker, withServiceWorker, test } from './test.ts'

const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAIAAAACCAIAAAD91JpzAAAAFklEQVR4nGP8z8DAwMDAxMDAwMDAAAANHQEDasKb6QAAAABJRU5ErkJggg==',
  'base64',
)

test('a repair order needs only its type, a picture and one more tap', async ({ page, signIn }) => {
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

  // The form for another repair in this room shows the reported one before the user types anything.
  await page.goto('/#!/repair/create/1/REPAIR/251')
  await expect(page.getByRole('region', { name: 'Already reported here' })).toContainText(title)
})

test('on a computer, the first field of a form has the focus, unless it is already filled', async ({
  page,
  signIn,
}) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('housekeeping', '/repair/create/1/REPAIR')
  await expect(page.getByRole('combobox', { name: 'Where?' })).toBeFocused()
  await page.goto('/#!/repair')
  await page.getByRole('link', { name: /Air conditioning is loud/ }).waitFor()
  await page.goto('/#!/repair/create/1/REPAIR/251')
  await expect(page.getByLabel('In a few words')).toHaveValue(/\d/)
  await expect(page.getByRole('heading', { name: 'New repair order' })).toBeFocused()
})

test('editing an entry keeps what was not changed, and a rejected save keeps the input', async ({
  page,
  hotel,
  signIn,
}) => {
  await signIn('manager', '/repair')
  await page.getByRole('link', { name: /Pool lamp is out/ }).click()
  await page.waitForURL(/repair\/detail/)
  const detail = page.url()
  const taskPath = /detail\/(\d+)\/(\d+)/.exec(detail)!
  const people = await page.getByRole('region', { name: /Recipients|People/ }).allTextContents()

  await page.goto(`/#!/repair/edit/${taskPath[1]}/${taskPath[2]}/REPAIR`)
  const title = page.getByLabel('In a few words')
  await expect(title).toHaveValue('Pool lamp is out')
  await title.fill('Both pool lamps are out')
  await page.route('**/tasks2/edit', route => route.fulfill({ status: 500, body: '{}' }), { times: 1 })
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await expect(title).toHaveValue('Both pool lamps are out')
  // The rejected request isn't sent again: after a reload, the newer text counts, and so do the changes of other users.
  await title.fill('Both lamps of the pool are out')
  hotel.sql("UPDATE taskVersions SET text = '<p>Mind the glass</p>' WHERE title = 'Pool lamp is out'")
  await page.reload()
  await page.getByRole('button', { name: 'Continue', exact: true }).click()
  await expect(title).toHaveValue('Both lamps of the pool are out')
  await page.getByRole('button', { name: 'Save' }).click()

  await expect(page.getByRole('heading', { name: 'Both lamps of the pool are out' })).toBeVisible()
  await expect(page.getByText('Mind the glass')).toBeVisible()
  expect(await page.getByRole('region', { name: /Recipients|People/ }).allTextContents()).toEqual(people)
})

test('if the next page fails to load after saving, another click on Save opens it', async ({ page, signIn }) => {
  await signIn('manager', '/repair')
  const entryUrl = await page.getByRole('link', { name: /Pool lamp is out/ }).getAttribute('href')
  await page.goto(`/${entryUrl!.replace('detail', 'edit')}/REPAIR`)
  await page.reload()
  await page.getByLabel('In a few words').fill('Both pool lamps are out')
  await page.route('**/TasksDetail*.js', route => route.abort())
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await page.unroute('**/TasksDetail*.js')
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('heading', { name: 'Both pool lamps are out' })).toBeVisible()
})

test('unfinished input is stored as a draft, and can be continued', async ({ page, signIn }) => {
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
  await expect(page.getByRole('group', { name: 'Who can see this entry?' })).toContainText('This field is required!')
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

test('a template fills only what was not typed yet, and adds its checklist', async ({ page, signIn }) => {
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

test('a form is not sent if the selected template fails to load', async ({ page, signIn }) => {
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').fill('My own words')
  let fail!: () => void
  const failed = new Promise<void>(done => (fail = done))
  const hidden = /tasks2\/detail\?/
  await page.route(hidden, route => failed.then(() => route.abort()))
  const templateRequest = page.waitForRequest(hidden)
  const template = page.getByRole('button', { name: 'Open the pool' })
  await template.click()
  await templateRequest
  await page.getByRole('button', { name: 'Send' }).click()
  fail()
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await expect(page.getByLabel('Title')).toHaveValue('My own words')
  await page.unroute(hidden)
  await template.click()
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByRole('region', { name: 'Checklist' })).toBeVisible()
})

for (const isSending of [false, true]) {
  const title = isSending
    ? 'a task that is already being sent is not saved as a draft as well'
    : 'a task that is saved as a draft while its checklist is uploaded is not sent'
  test(title, async ({ page, signIn }) => {
    await signIn('manager', '/tasks/create/1')
    await page.getByLabel('Title').fill('Not yet')
    await page.getByRole('button', { name: 'Open the pool' }).click()
    await expect(page.getByText(/^Technical service · /)).toBeVisible()
    /** Delays the first of these requests. Returns a function that lets it continue. */
    async function hold(url: string) {
      let release = () => {}
      const released = new Promise<void>(done => (release = done))
      await page.route(url, route => released.then(() => route.continue()), { times: 1 })
      return { started: page.waitForRequest(url), release }
    }
    const savedDrafts: boolean[] = []
    page.on('request', request => {
      if (request.url().endsWith('/tasks2/edit')) savedDrafts.push(request.postDataJSON().basicData.isDraft)
    })
    const upload = await hold('**/checklists/save/*')
    const save = await hold('**/tasks2/edit')
    await page.getByRole('button', { name: 'Send' }).click()
    await upload.started
    await page.getByRole('button', { name: 'Back' }).click()
    if (isSending) {
      upload.release()
      await save.started
    }
    await page.getByRole('button', { name: 'Save draft' }).click()
    upload.release()
    save.release()
    await page.getByRole('heading', { name: 'Home' }).waitFor()
    expect(savedDrafts).toEqual([!isSending])
  })
}

test('what a user types while a draft is being saved is part of the draft', async ({ page, signIn }) => {
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').fill('Water the roof')
  let release = () => {}
  const released = new Promise<void>(done => (release = done))
  await page.route('**/tasks2/edit', route => released.then(() => route.continue()), { times: 1 })
  const started = page.waitForRequest('**/tasks2/edit')
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Save draft' }).click()
  await started
  await page.getByLabel('Title').fill('Water the roof garden')
  release()
  await page.getByRole('heading', { name: 'Home' }).waitFor()
  await page.goto('/#!/drafts')
  await expect(page.getByRole('link', { name: /Water the roof garden/ })).toBeVisible()
})

test('an inspection has the items of its template, and closes without a question while nothing was changed', async ({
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

test('a task can be turned into an inspection while it is being written', async ({ page, signIn }) => {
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
  const [, savedPath] = /detail\/(\d+\/\d+)/.exec(page.url())!
  await page.goto(`/#!/tasks/edit/${savedPath}`)
  await expect(page.getByRole('heading', { name: 'Edit inspection' })).toBeVisible()
  await expect(page.getByRole('region', { name: 'Checklist' })).toContainText('The water is clear')
})

test('a new task that was left open for days is due on the next day, unless the user has selected a date', async ({
  page,
  signIn,
}) => {
  await page.clock.install({ time: new Date('2027-03-01T15:00') })
  // Block requests that save drafts: the server's clock isn't simulated, so it would date the drafts differently.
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
  const reopenAfter = async (hours: number) => {
    await page.goto('/img/logo.svg')
    await page.clock.fastForward(hours * 3600_000)
    await page.goto('/#!/tasks/create/1')
    await page.getByRole('button', { name: 'Continue' }).click()
    await expect(page.getByLabel('Title')).toHaveValue('Count the towels')
  }
  await reopenAfter(24)
  await expect(due).toHaveValue('2027-03-05')
  await page.clock.fastForward('24:00:00')
  await expect(due).toHaveValue('2027-03-07')
  await reopenAfter(48)
  await expect(due).toHaveValue('2027-03-09')
  const repeats = page.getByRole('switch', { name: 'Repeat' })
  await repeats.click()
  await page.clock.fastForward('48:00:00')
  await expect(repeats).toBeChecked()
  await expect(due).toHaveValue('2027-03-09')
  await due.fill('2027-03-12')
  await page.clock.fastForward(240 * 3600_000)
  await expect(due).toHaveValue('2027-03-12')
})

test('input on a phone survives lost connections, can be continued on another device, and is sent once', async ({
  page,
  context,
  browser,
  baseURL,
  signIn,
}) => {
  const phone = { width: 390, height: 780 }
  const expectNotice = (text: string) => expect(page.getByRole('banner').getByText(text)).toBeVisible()
  await page.clock.install()
  await page.setViewportSize(phone)
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').click()
  await expect(page.getByRole('banner')).not.toContainText('Draft')
  await page.keyboard.type('Close the bar')
  await page.getByRole('textbox', { name: 'Anything else?' }).click()
  await page.keyboard.type('Lock the back door')
  await expectNotice('Saved on this device')

  // The server stores the draft, but its response gets lost.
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
  await expectNotice('Draft saved')

  await context.setOffline(true)
  await page.keyboard.type(' and the cellar')
  await page.clock.runFor(60_000)
  await expectNotice('Saved on this device')
  await context.setOffline(false)
  await expectNotice('Draft saved')
  await page.close()

  const other = await (await browser.newContext({ baseURL, viewport: phone })).newPage()
  await signIn('manager', '/drafts', other)
  await other.getByRole('link', { name: /Close the bar/ }).click()
  await other.getByText('What and where').click()
  await expect(other.getByText('Lock the back door and the cellar')).toBeVisible()
  await other.getByRole('radio', { name: 'Everybody in the hotel' }).check()
  await other.getByRole('checkbox', { name: 'Everybody in the hotel' }).check()
  await other.getByRole('radio', { name: 'One of them' }).check()
  // The server creates the entry, but the app is closed before the response arrives.
  let isClosed = false
  await other.route('**/tasks2/edit', async route => {
    if (isClosed) return route.continue()
    await route.fetch()
    await route.abort()
  })
  const unanswered = other.waitForEvent('requestfailed', request => request.url().includes('tasks2/edit'))
  await other.getByRole('button', { name: 'Send' }).click()
  await unanswered
  // By now, the app may be sending it again.
  await other.reload({ waitUntil: 'commit' })
  // Don't remove the route while the page loads: the browser would never get the files that it is waiting for.
  isClosed = true
  await expect(other.getByRole('status').filter({ hasText: 'Sent' })).toContainText('Close the bar')
  await expect(other.getByLabel('Title')).toBeHidden()
  await other.goto('/#!/drafts')
  await expect(other.getByRole('main')).toContainText('Summer party')
  await expect(other.getByRole('main')).not.toContainText('Close the bar')
  await other.goto('/#!/tasks')
  await expect(other.getByRole('link', { name: /Close the bar/ })).toHaveCount(1)
})

test('files of a template are added to those of the form, and what was removed in a draft is removed from the entry', async ({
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

test('editing what another user is editing shows a warning', async ({ page, browser, baseURL, signIn }) => {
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
  'offline: a repair order survives a reload, and can be sent after reconnecting',
  withServiceWorker,
  async ({ page, context, signIn }) => {
    await signIn('technician', '/repair/create/1/REPAIR/251')
    await page.getByRole('button', { name: 'Furniture' }).click()
    const words = page.getByLabel('In a few words')
    await words.fill('A chair wobbles')
    await page.waitForFunction(() => JSON.stringify(localStorage).includes('A chair wobbles'))
    await page.reload()
    await page
      .getByRole('region', { name: 'Continue where you left off?' })
      .getByRole('button', { name: 'Continue' })
      .click()
    await expect(words).toHaveValue('A chair wobbles')

    await registerServiceWorker(page)
    await context.setOffline(true)
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Add file' }).click()
    await (await chooser).setFiles({ name: 'chair.png', mimeType: 'image/png', buffer: picture })
    await page.getByRole('button', { name: 'Send' }).dblclick()
    await page.getByRole('dialog', { name: 'Saved on this device' }).getByRole('button', { name: 'OK' }).click()
    await page.getByRole('button', { name: 'Menu' }).click()
    await page.getByRole('link', { name: /^Drafts/ }).click()
    await expect(page.getByRole('link', { name: /A chair wobbles/ })).toContainText('Not sent yet')
    await context.setOffline(false)
    await page.reload()
    const checkAndSend = page.getByRole('button', { name: 'Check and send' })
    await checkAndSend.click()
    await expect(words).toHaveValue('A chair wobbles')
    // The app is closed while the form is open.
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

test('with full storage, an unsent repair order and its photo are kept as long as the app is open', async ({
  page,
  context,
  signIn,
}) => {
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
  await expect(message).toContainText('Please keep the app open')
  await message.getByRole('button').click()
  await context.setOffline(false)
  await page.getByRole('button', { name: 'Check and send' }).click()
  await expect(page.getByText('chair.png')).toBeVisible()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(page.getByRole('button', { name: /chair.png/ })).toBeVisible()
})

test('with full storage, the user is told to keep the app open after saving a draft offline', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').fill('Count the towels')
  // The dialog is loaded while there is a connection.
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Stay' }).click()
  await context.setOffline(true)
  await page.evaluate(() => {
    Storage.prototype.setItem = () => {
      throw new DOMException('full', 'QuotaExceededError')
    }
  })
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Save draft' }).click()
  const message = page.getByRole('dialog', { name: 'Not sent yet' })
  await expect(message).toContainText('as soon as you’re back online. Please keep the app open until then.')
  await message.getByRole('button').click()
  await context.setOffline(false)
  await page.getByRole('button', { name: 'Check and send' }).click()
  await expect(page.getByLabel('Title')).toHaveValue('Count the towels')
})

test('the next start offers a repair order that was still waiting for its picture', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('technician', '/repair/create/1/REPAIR/251')
  await page.getByRole('button', { name: 'Furniture' }).click()
  await page.getByLabel('In a few words').fill('A chair wobbles')
  await page.route('**/attachement/**', () => undefined)
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Add file' }).click()
  await (await chooser).setFiles({ name: 'chair.png', mimeType: 'image/png', buffer: picture })
  await page.getByRole('button', { name: 'Send' }).click()
  await page.close()

  const reopenedPage = await context.newPage()
  await reopenedPage.goto('/#!/repair')
  await reopenedPage.getByRole('button', { name: 'Check and send' }).click()
  await reopenedPage.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(reopenedPage.getByRole('heading', { name: 'A chair wobbles' })).toBeVisible()
  await expect(reopenedPage.getByRole('button', { name: /chair.png/ })).toBeVisible()
})

test('leaving a form while it is being sent does not block the next one', async ({ page, signIn }) => {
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

test('a restored draft does not change when the repair types are loaded later', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('manager', '/repair/create/1/REPAIR')
  const team = page.getByRole('button', { name: 'Remove Technical service' })
  await page.getByRole('button', { name: 'Bathroom' }).click()
  await team.click()
  await page.getByLabel('In a few words').fill('The bath leaks')
  await page.waitForFunction(() => JSON.stringify(localStorage).includes('The bath leaks'))
  // Delete everything else that the device stores about the user, as after a new login.
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage)) if (key.includes('/')) localStorage.removeItem(key)
  })
  let releaseTypes!: () => void
  const typesReleased = new Promise<void>(done => (releaseTypes = done))
  await page.route('**/repairTypes/get', route => typesReleased.then(() => route.continue()))
  await page.reload()
  await page.getByRole('button', { name: 'Continue', exact: true }).click()
  releaseTypes()
  await expect(page.getByRole('button', { name: 'Taps' })).toBeVisible()
  await expect(page.getByLabel('In a few words')).toHaveValue('The bath leaks')
  await expect(team).toHaveCount(0)
})

test('a form sent before the permissions have loaded is not sent if they fail to load', async ({ page, signIn }) => {
  let fail!: () => void
  const failed = new Promise<void>(done => (fail = done))
  await page.route('**/rightInfo.json', route => failed.then(() => route.abort()), { times: 1 })
  const sent: string[] = []
  page.on('request', request => void (request.url().endsWith('/tasks2/edit') && sent.push(request.url())))
  await signIn('manager', '/tasks/create/1')
  await page.getByLabel('Title').fill('Water the palms')
  await page.getByRole('button', { name: 'Send' }).click()
  const loadedAgain = page.waitForResponse('**/rightInfo.json')
  fail()
  await loadedAgain
  await expect(page.getByLabel('Title')).toHaveValue('Water the palms')
  // Now that the permissions are loaded, the form also requires recipients.
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page.getByText('This field is required!').first()).toBeVisible()
  expect(sent).toEqual([])
})
