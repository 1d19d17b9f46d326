import { devices } from '@playwright/test'
import { expect, registerServiceWorker, withServiceWorker, test } from './test.ts'

test('a member is opened from far down the list, and the back button returns to the same row', async ({
  page,
  signIn,
}) => {
  await signIn('admin', '/user')
  const rows = page.getByRole('main').getByRole('link')
  await rows.first().waitFor()
  // Scrolls past several blocks of rows, which are rendered only when visible.
  const scrolled = () => page.evaluate(() => window.scrollY)
  await expect(async () => {
    await page.mouse.wheel(0, 500)
    expect(await scrolled()).toBeGreaterThan(3000)
  }).toPass()
  const name = await rows.filter({ visible: true }).nth(20).locator('strong').innerText()
  const row = rows.filter({ hasText: name }).first()
  await row.scrollIntoViewIfNeeded()
  const scrollPosition = await scrolled()
  await row.click()
  await expect(page.getByRole('heading', { name })).toBeVisible()
  await page.reload()
  await expect(page.getByRole('heading', { name })).toBeVisible()
  // A double click goes back only one page.
  await page.getByRole('button', { name: 'Back' }).dblclick()
  await expect(page.getByRole('heading', { name: 'Members' })).toBeVisible()
  await expect.poll(scrolled).toBeGreaterThan(scrollPosition - 400)

  await page.getByLabel('Find a colleague').fill('technical')
  await expect(rows.filter({ hasText: 'Technical service' }).first()).toBeVisible()
})

test('the address of a filtered list shows the same list to another user', async ({ page, browser, hotel, signIn }) => {
  await signIn('admin', '/user')
  await page.getByRole('button', { name: 'Filter' }).click()
  await page.getByRole('radio', { name: 'Hotel am Park' }).click()
  await page.getByRole('radio', { name: 'Küche' }).click()
  await page.getByRole('button', { name: 'Show list' }).click()
  const names = () => page.getByRole('main').getByRole('link').locator('strong').allInnerTexts()
  await expect.poll(names).not.toHaveLength(0)
  const ownNames = await names()

  const other = await browser.newPage({ baseURL: hotel.address })
  await signIn('manager', '/', other)
  await other.goto(page.url())
  await expect(other.getByRole('main').getByRole('link').locator('strong')).toHaveText(ownNames)
})

test('a list with another filter begins at its top, also on an iPhone', async ({ browser, hotel, signIn }) => {
  const { userAgent, viewport, isMobile, hasTouch } = devices['iPhone 14']
  const page = await browser.newPage({ userAgent, viewport, isMobile, hasTouch, baseURL: hotel.address })
  await signIn('reception', '/guest?state=done', page)
  await page.getByRole('main').getByRole('link').first().waitFor()
  const scrollPosition = () => page.evaluate(() => window.scrollY)
  await page.evaluate(() => window.scrollTo(0, 2000))
  await expect.poll(scrollPosition).toBe(2000)

  await page.getByRole('button', { name: 'Filter', exact: true }).click()
  await page.getByRole('radio', { name: 'By me' }).click()
  await page.getByRole('button', { name: 'Show list' }).click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect.poll(scrollPosition).toBe(0)
})

test('exports and new entries from a list of one hotel belong to that hotel', async ({ page, signIn }) => {
  await signIn('manager', '/repair')
  await page.getByRole('button', { name: 'Filter', exact: true }).click()
  await page.getByRole('radio', { name: 'Hotel am Park' }).click()
  await page.getByRole('button', { name: 'Show list' }).click()
  const rows = page.getByRole('main').getByRole('link')
  await expect(rows.filter({ hasText: 'Hotel am Park' }).first()).toBeVisible()
  await expect(rows.filter({ hasText: 'Seaview Hotel' })).toHaveCount(0)

  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Export' }).click()
  const dialog = page.getByRole('dialog', { name: 'Export' })
  await expect(dialog.getByLabel('Hotel')).toHaveValue('1')
  const download = page.waitForEvent('download')
  await dialog.getByRole('button', { name: 'Export' }).click()
  expect((await download).suggestedFilename()).toContain('Repairs_Hotel am Park_')
  await dialog.getByRole('button', { name: 'Close' }).click()

  await page.getByRole('button', { name: 'New' }).click()
  await expect(page).toHaveURL(/repair\/create\/2/)
})

test('the menu of a list offers what its hotel has, and opens with that hotel selected', async ({ page, signIn }) => {
  await signIn('admin', '/tmTool/lostAndFound')
  const more = () => page.getByRole('button', { name: 'More', exact: true }).click()
  const item = (name: string) => page.getByRole('menuitem', { name })
  await more()
  await item('Export').click()
  // The dialog offers only the hotel in which lost property can be exported.
  const dialog = page.getByRole('dialog', { name: 'Export' })
  await expect(dialog.getByLabel('Hotel').locator('option')).toHaveText(['Seaview Hotel'])
  await dialog.getByRole('button', { name: 'Close' }).click()

  await page.goto('/#!/tmTool/lostAndFound?quorlID=2')
  await more()
  await expect(item('PDF')).toBeVisible()
  await expect(item('Export')).toHaveCount(0)

  await page.goto('/#!/repair?quorlID=2')
  await expect(page.getByRole('heading', { name: 'Repairs' })).toBeVisible()
  await more()
  await item('Manage repair types').click()
  await expect(page.getByRole('dialog').getByLabel('Hotel').locator('option:checked')).toHaveText('Hotel am Park')
  await page.getByRole('button', { name: 'Close' }).click()
  await more()
  await item('Statistics').click()
  await expect(page.getByRole('banner')).toContainText('Hotel am Park')
})

test('a saved search filter can be applied to another search', async ({ page, signIn }) => {
  await signIn('manager', '/search?q=room')
  await page.getByRole('button', { name: 'Filter', exact: true }).click()
  await page.getByLabel('Filter type').selectOption('Repair')
  await page.getByLabel('Save these filters as').fill('Only repairs')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByRole('button', { name: 'Only repairs', exact: true }).waitFor()
  await page.getByRole('button', { name: 'Show list' }).click()

  await page.getByLabel('Search...').fill('tap')
  await page.keyboard.press('Enter')
  const hits = page.getByRole('main').getByRole('link')
  await expect(hits.filter({ hasText: 'The tap in 214 drips again' })).toBeVisible()
  await page.getByRole('button', { name: 'Filter', exact: true }).click()
  await page.getByRole('button', { name: 'Only repairs', exact: true }).click()
  await expect(hits).toHaveText([/^Tap drips/])
})

test('a filter that opens the list instead of another one does not delete that one', async ({ page, signIn }) => {
  await signIn('manager', '/tasks')
  await page.getByRole('button', { name: 'Filter', exact: true }).click()
  const save = async (title: string) => {
    await page.getByRole('button', { name: 'Save', exact: true }).click()
    await page.getByRole('button', { name: title, exact: true }).waitFor()
  }
  const opensList = page.getByRole('button', { name: 'Open the list with this filter' })
  await page.getByLabel('Save these filters as').fill('Early')
  await save('Early')
  await opensList.click()

  await page.getByLabel('Save these filters as').fill('Late')
  await page.getByRole('checkbox', { name: 'instead of “Early”' }).click()
  await save('Late')
  await expect(page.getByRole('listitem').filter({ has: opensList })).toHaveText(['Late', 'Early'])
  await expect(opensList.first()).toHaveAttribute('aria-pressed', 'true')
  await expect(opensList.last()).toHaveAttribute('aria-pressed', 'false')
})

test('the back button closes what is open, topmost first, and only then leaves the page', async ({ page, signIn }) => {
  await signIn('reception')
  await page.getByRole('button', { name: 'Menu' }).click()
  await expect(page.getByRole('dialog')).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()

  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('link', { name: 'Settings' }).click()
  await expect(page.getByRole('heading', { name: 'Settings' })).toBeVisible()
  await page.getByRole('button', { name: /^Notifications/ }).click()
  await expect(page.getByRole('dialog', { name: /^Notifications/ })).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(page.getByRole('heading', { name: 'Settings' })).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()

  // Without a previous page or any click, "back" still works: a new tab has no previous page, and a notification may
  // open the next one.
  const opened = page.waitForEvent('popup')
  await page.evaluate(() => window.open('/#!/news/detail/1'))
  const tab = await opened
  const entry = tab.getByRole('heading', { name: 'House rules for the staff car park' })
  await entry.click()
  await tab.evaluate(() => window.history.back())
  await tab.waitForFunction(() => !window.history.state.hasCopy)
  await tab.evaluate(() => void (window.location.hash = '#!/news'))
  await tab.getByRole('heading', { name: 'News', exact: true }).waitFor()
  await tab.goBack()
  await entry.waitFor()
  // The app's own button doesn't return to the page that was just left.
  await tab.getByRole('button', { name: 'Back' }).click()
  await tab.getByRole('heading', { name: 'Home', exact: true }).waitFor()
})

test('by keyboard alone, the focus is visible, and returns to where it was', async ({ page, signIn }) => {
  await signIn('manager')
  await page.goto('/#!/repair')
  const row = page.getByRole('main').getByRole('link', { name: /Pool lamp/ })
  await expect(row).toBeVisible()
  await expect(page.getByRole('heading', { name: 'Repairs' })).toBeFocused()
  for (const name of [/^Menu$/, /^Notifications/, /^Filter$/]) {
    const button = page.getByRole('button', { name })
    await button.press('Enter')
    // Neither Tab nor a screen reader can reach the page behind the dialog.
    await expect(page.locator('#app')).toHaveAttribute('inert')
    await page.keyboard.press('Escape')
    await expect(page.locator('.q-dialog')).toHaveCount(0)
    await expect(button).toBeFocused()
  }
  await row.press('Enter')
  await expect(page.getByRole('heading', { name: 'Repair order' })).toBeFocused()
  await expect(page).toHaveTitle('Pool lamp is out · Repair order · Stavora')

  const more = page.getByRole('main').getByRole('button', { name: 'More', exact: true })
  await more.press('Enter')
  const item = (name: string) => page.getByRole('menuitem', { name, exact: true })
  await expect(item('Edit')).toBeFocused()
  await page.keyboard.press('ArrowUp')
  await expect(item('Delete')).toBeFocused()
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('dialog', { name: 'PDF' })).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(more).toBeFocused()
  await expect(more).toHaveCSS('outline-style', 'solid')

  await page.goBack()
  await expect(row).toBeFocused()
  // After a click, the focus isn't outlined.
  await row.click()
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(row).toBeFocused()
  await expect(row).toHaveCSS('outline-style', 'none')
})

test('notifications can be dismissed in quick succession, and stay away', async ({ page, signIn }) => {
  await signIn('manager')
  const bell = page.locator('header').getByRole('button', { name: /^Notifications: / })
  const count = Number(/\d+/.exec((await bell.getAttribute('aria-label'))!)![0])
  await bell.click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /^Hide / })
    .first()
    .dblclick()
  await page.keyboard.press('Escape')
  await expect(bell).toHaveAccessibleName(`Notifications: ${count - 2}`)
  await page.reload()
  await expect(bell).toHaveAccessibleName(`Notifications: ${count - 2}`)
})

test('entries with notifications can be read offline', withServiceWorker, async ({ page, context, signIn }) => {
  await signIn('technician')
  await registerServiceWorker(page)
  await page.goto('/#!/guest')
  // Entries are prefetched one by one, and the newest comes last.
  const newest = /^Lift stops/
  const isKept = () =>
    page.evaluate(() => Object.values(localStorage).some(text => text.includes('title":"Lift stops')))
  await expect.poll(isKept).toBe(true)
  await context.setOffline(true)
  await page.getByRole('button', { name: /^Notifications/ }).click()
  await page.getByRole('dialog').getByText(newest).click()
  await expect(page.getByRole('heading', { name: newest })).toBeVisible()
  await expect(page.getByRole('main').getByText('I carry the small bags up myself')).toBeVisible()
  await page.reload()
  await page.getByRole('button', { name: /^Notifications/ }).click()
  await expect(page.getByRole('dialog').getByRole('button', { name: /^Hide/ }).first()).toBeVisible()
})

test('outside of the allowed networks the app is locked, and goes on once they allow it again', async ({
  page,
  hotel,
  signIn,
}) => {
  await signIn('technician')
  hotel.sql('UPDATE quorls SET networks = \'["10.9.9.0/24"]\'')
  await page.goto('/#!/notifications')
  const dialog = page.getByRole('dialog', { name: 'IP lock' })
  await expect(dialog).toContainText('Your current IP is: 127.0.0.1')
  hotel.sql("UPDATE quorls SET networks = '[]'")
  await dialog.getByRole('button', { name: 'Try again' }).click()
  await expect(dialog).toHaveCount(0)
  await expect(page.getByRole('main').getByRole('link').first()).toBeVisible()
})

test('a list opens the form for a new entry, and asks for the hotel only if the user has several', async ({
  page,
  browser,
  hotel,
  signIn,
}) => {
  await signIn('housekeeping', '/repair')
  // Wait for the list, since the start page has a button "New", too.
  await page.getByRole('heading', { name: 'Repairs' }).waitFor()
  await page.getByRole('button', { name: 'New', exact: true }).click()
  await expect(page).toHaveURL(/\/repair\/create\/1\/REPAIR$/)

  const other = await browser.newPage({ baseURL: hotel.address })
  await signIn('manager', '/tasks', other)
  await other.getByRole('heading', { name: 'Tasks' }).waitFor()
  await other.getByRole('button', { name: 'New', exact: true }).click()
  await other.getByRole('button', { name: 'Inspection' }).click()
  const places = other.getByRole('dialog', { name: 'Where?' }).getByRole('button')
  await expect(places.first()).toHaveText('Seaview Hotel')
  await places.filter({ hasText: 'Hotel am Park' }).click()
  await expect(other).toHaveURL(/\/walk\/create\/2\?type=INSPECTION$/)
})

test('the visible rows keep their position when a new entry appears above them, also in Safari', async ({
  page,
  hotel,
  signIn,
}) => {
  await page.addInitScript(() => {
    const supports = CSS.supports.bind(CSS)
    CSS.supports = (name: string) => name !== 'overflow-anchor: auto' && supports(name)
  })
  await signIn('manager', '/news')
  await expect(page.getByRole('heading', { name: 'News' })).toBeVisible()
  await page.addStyleTag({ content: 'html { overflow-anchor: none }' })
  const row = page.locator(`[data-row="${await page.locator('.entry-row').nth(7).getAttribute('data-row')}"]`)
  const rowPosition = () => row.evaluate(element => element.getBoundingClientRect().top)
  await row.evaluate(element => element.scrollIntoView())
  const before = await rowPosition()

  hotel.sql(`UPDATE posts SET title = 'The lift is out of order', lastAction = 2 * lastAction WHERE ID =
    (SELECT ID FROM posts WHERE kind = 'news' AND quorlID = 1 AND readPublic = 2 ORDER BY lastAction LIMIT 1)`)
  await page.evaluate(() => ['pause', 'resume'].forEach(name => document.dispatchEvent(new Event(name))))
  await expect(page.locator('.entry-row').first()).toContainText('The lift is out of order')
  expect(await rowPosition()).toBeCloseTo(before, -1)
})

test('a stored session whose data could not be loaded opens its page at the second try, without a password', async ({
  page,
  signIn,
}) => {
  await page.route('**/user.json*', route => route.fulfill({ status: 500, body: '{}' }))
  await signIn('reception', '/repair')
  await expect(page.getByText('Loading data failed')).toBeVisible()
  await page.unroute('**/user.json*')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByRole('heading', { name: 'Repairs' })).toBeVisible()
})
