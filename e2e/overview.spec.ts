import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'

test('the overview by sections keeps its filter and its position after opening a room', async ({ page, signIn }) => {
  await signIn('manager', '/housekeeping/overview?overviewType=sections')
  const main = page.getByRole('main')
  const rooms = main.locator('[data-room]')
  await expect(main.getByRole('heading', { name: /^Floor 1/ })).toContainText(/\d+ of \d+ to go/)
  await expectAccessible(page)

  const part = main.getByRole('button', { name: /^Dirty.*: / }).first()
  const outOfOrder = rooms.filter({ hasText: 'Out of order' })
  await expect(outOfOrder).not.toHaveCount(0)
  await part.click()
  await expect(outOfOrder).toHaveCount(0)
  const room = main
    .locator('[data-work]')
    .filter({ hasText: /^\d{3}.*Dirty/ })
    .last()
  await room.scrollIntoViewIfNeeded()
  const scrollPosition = await page.evaluate(() => scrollY)
  await room.click()
  await page.getByRole('button', { name: 'Task: Cleaning' }).click()
  await expect(page).toHaveURL(/housekeeping\/detail\/\d+/)
  await page.goBack()
  await expect(room).toBeInViewport()
  await expect(outOfOrder).toHaveCount(0)
  expect(await page.evaluate(() => scrollY)).toBe(scrollPosition)
  await part.click()
  await expect(outOfOrder).not.toHaveCount(0)
})

test('after changing to another hotel, the overview shows rooms of all types', async ({ page, signIn }) => {
  await signIn('manager', '/housekeeping/overview?overviewType=sections')
  const room = page.getByRole('main').locator('[data-room]').filter({ hasText: /^102/ })
  const filters = page.getByRole('dialog')
  async function showSuites() {
    await expect(room).toHaveCount(1)
    await page.getByRole('button', { name: 'Filter' }).click()
    await filters.getByLabel('Room type').selectOption('Suite')
    await expect(room).toHaveCount(0)
  }
  await showSuites()
  await page.goto('/#!/home')
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  await page.goto('/#!/housekeeping/overview?overviewType=sections')
  await showSuites()
  await filters.getByRole('radio', { name: 'Hotel am Park' }).click()
  await expect(page).toHaveURL(/selectedQuorl=2/)
  await expect(room).toHaveCount(1)
  await filters.getByRole('button', { name: 'Show list' }).click()
  await expect(filters).toHaveCount(0)

  // The first page has no hotel in its address, so it also shows the one that was selected last.
  await page.goBack()
  await expect(page).toHaveURL(/home/)
  await page.goBack()
  await expect(page).toHaveURL(/overview/)
  await expect(room).toHaveCount(1)
})

test('unassigned rooms can be assigned; a part that fails to load is reported, and the rest is shown', async ({
  page,
  hotel,
  signIn,
}) => {
  hotel.sql(`UPDATE works SET userID = NULL, isHandedOver = 1 WHERE ID IN
    (SELECT ID FROM works WHERE quorlID = 1 AND status = 'open' AND previousID IS NULL ORDER BY ID LIMIT 5)`)
  await signIn('manager')
  await page.route('**/workStatusChange.json', route => route.fulfill({ status: 500, body: '{}' }))
  await page.goto('/#!/housekeeping/overview?overviewType=user')
  const main = page.getByRole('main')
  const unassigned = main.getByRole('button', { name: /\d+ unassigned/ })
  await expect(unassigned).toBeVisible()
  await expect(main.getByRole('status')).toContainText('Error loading activity stream')
  await page.unroute('**/workStatusChange.json')
  await main.getByRole('button', { name: 'Try again' }).click()
  await expect(main.getByText('Error loading activity stream')).toHaveCount(0)

  const count = parseInt((await unassigned.textContent())!)
  await unassigned.click()
  const room = main.locator('[data-room]').first()
  const work = await room.getAttribute('data-work')
  await room.click()
  await page.getByRole('button', { name: 'Assign', exact: true }).click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /credits/ })
    .first()
    .click()
  await expect(unassigned).toContainText(`${count - 1} unassigned`)
  await page.reload()
  await expect(unassigned).toContainText(`${count - 1} unassigned`)
  await expect(main.locator(`[data-work="${work}"]`)).toHaveCount(0)
})

test('without a reservation system, whole floors are set to dirty, and assigned', async ({ page, hotel, signIn }) => {
  hotel.sql(`
    DELETE FROM works; DELETE FROM stays; DELETE FROM apiCustomers; UPDATE workDays SET isStale = 1;
    UPDATE workUnits SET housekeepingStatus = 'inspected', frontOfficeStatus = 'vacant', isDnd = 0`)
  await signIn('manager', '/housekeeping')
  await expect(page).toHaveURL(/overview/)
  const main = page.getByRole('main')
  await main.getByRole('tab', { name: 'Sections' }).click()
  await page.getByRole('button', { name: 'More' }).last().click()
  await page.getByRole('menuitem', { name: 'Select multiple' }).click()
  for (const floor of [1, 2]) await main.getByRole('button', { name: `Floor ${floor}: Select all` }).click()
  await main.locator('[data-room]').first().click()
  const count = parseInt((await page.getByText(/\d+ selected/).textContent())!)
  expect(count).toBeGreaterThan(40)
  await page.getByRole('button', { name: 'Room status' }).click()
  await page.getByRole('button', { name: 'Dirty', exact: true }).click()
  await expect(main.locator('[data-work]').filter({ hasText: /^\d{3}.*(Dirty|Unassigned)/ })).toHaveCount(count)
  await expect(page.getByRole('status').filter({ hasText: 'Room status: Done' })).toBeAttached()

  await page.getByRole('button', { name: 'More' }).last().click()
  await page.getByRole('menuitem', { name: 'Select multiple' }).click()
  await main.getByRole('button', { name: 'Floor 1: Select all' }).click()
  await page.getByRole('button', { name: 'More' }).last().click()
  await page.getByRole('menuitem', { name: 'Assign' }).click()
  await page.getByRole('button', { name: /Jakub Nowak/ }).click()
  await expect(page.getByRole('link', { name: 'My work' })).toBeVisible()
  await page.reload()
  await page.goto('/#!/housekeeping/overview?overviewType=user')
  await expect(main.getByRole('button', { name: /Jakub Nowak/ })).toContainText(/2\d to go/)
})

test('reassigning the inspections of a supervisor leaves the cleaning work where it is', async ({ page, signIn }) => {
  await signIn('manager', '/housekeeping/overview?overviewType=user')
  const people = page.getByRole('main').getByRole('button', { name: /to go/ })
  const cleaners = people.filter({ hasNotText: /Rosa Delgado|Teresa Almeida/ })
  await expect(cleaners.nth(5)).toBeVisible()
  const rooms = async () => (await cleaners.allTextContents()).map(text => /\d+ rooms/.exec(text)?.[0])
  const before = await rooms()

  await page.getByRole('button', { name: 'More' }).last().click()
  await page.getByRole('menuitem', { name: 'Select multiple' }).click()
  await people.filter({ hasText: 'Teresa Almeida' }).click()
  await page.getByRole('button', { name: 'More' }).last().click()
  await page.getByRole('menuitem', { name: 'Assign' }).click()
  await page.getByRole('button', { name: /^Inspection/ }).click()
  await page.getByRole('button', { name: /Rosa Delgado.*credits/ }).click()
  await expect(page.getByRole('link', { name: 'My work' })).toBeVisible()
  await page.reload()
  await expect(people.filter({ hasText: 'Rosa Delgado' })).toContainText(/\d{3} rooms/)
  expect(await rooms()).toEqual(before)
})

test('selection and sort order survive a change of the window width', async ({ page, signIn }) => {
  await signIn('manager', '/housekeeping/overview?overviewType=room')
  const main = page.getByRole('main')
  const sorted = main.locator('th[aria-sort]')
  await main.getByRole('button', { name: 'Cleaning', exact: true }).click()
  await page.setViewportSize({ width: 1280, height: 800 })
  const person = main.getByRole('complementary').getByRole('button', { name: /Jakub Nowak/ })
  await expect(person).toBeVisible()
  await expect(sorted).toHaveText('Cleaning')

  await page.getByRole('button', { name: 'More' }).last().click()
  await page.getByRole('menuitem', { name: 'Select multiple' }).click()
  await person.click()
  const count = await page.getByText(/[1-9]\d* selected/).textContent()
  await page.setViewportSize({ width: 390, height: 780 })
  await expect(main.getByRole('tab', { name: 'Sections' })).toBeVisible()
  await expect(main.locator('[data-room][aria-pressed=true]').first()).toBeVisible()
  await expect(page.getByText(count!)).toBeVisible()
})

test('a late response for another day is ignored', async ({ page, signIn }) => {
  await signIn('manager')
  let release = () => {}
  const held = new Promise<void>(done => (release = done))
  let isFirst = true
  await page.route('**/housekeeping/works.json', async route => {
    const isDelayed = isFirst
    isFirst = false
    if (isDelayed) await held
    await route.continue()
  })
  await page.goto('/#!/housekeeping/overview?overviewType=sections')
  await page.waitForRequest('**/housekeeping/works.json')
  const people = page.waitForResponse('**/workTimeAll.json')
  const tomorrow = new Date()
  tomorrow.setHours(24, 0, 0, 0)
  await page.goto(`/#!/housekeeping/overview?overviewType=sections&day=${tomorrow.getTime() / 1000}`)
  const rooms = page.getByRole('main').locator('[data-room]')
  await people
  await expect(rooms.last()).toContainText('Staff rooms')
  const shown = await rooms.allTextContents()
  const late = page.waitForResponse('**/housekeeping/works.json')
  release()
  await (await late).finished()
  // Wait until the page would have rendered the response.
  await page.evaluate(() => new Promise(done => requestAnimationFrame(() => setTimeout(done))))
  expect(await rooms.allTextContents()).toEqual(shown)
})
