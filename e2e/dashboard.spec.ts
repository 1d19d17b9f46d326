import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'
import type { Page } from '@playwright/test'

const modulesIn = (page: Page, column: number) =>
  page.locator(`[data-column="${column}"] > * > section`).evaluateAll(all => all.map(one => one.ariaLabel))

/** What is still being read would push the board away from the mouse. */
const untilRead = (page: Page) => expect(page.locator('[data-module]:has([aria-busy])')).toHaveCount(0)

const choose = async (page: Page, module: string, item: string) => {
  await untilRead(page)
  await page.getByRole('button', { name: `Actions for ${module}` }).click()
  await page.getByRole('menuitem', { name: item }).click()
}

/** Takes a module by its heading to above another one, and holds it there until a place opens. */
async function draw(page: Page, module: string, target: string) {
  await untilRead(page)
  await page.getByRole('region', { name: module, exact: true }).locator('header').hover()
  await page.mouse.down()
  const other = page.getByRole('region', { name: target, exact: true })
  const { x, y } = (await other.boundingBox())!
  await page.mouse.move(x + 150, y + 40, { steps: 12 })
  await page.mouse.move(x + 150, y + 20, { steps: 4 })
  await expect(page.locator('[data-column]', { has: other }).locator('.landing')).toBeVisible()
}

/** What shows is also what the hotel has. */
async function reload(page: Page) {
  await page.waitForLoadState('networkidle')
  await page.reload()
  await expect(page.getByRole('region', { name: 'Overdue tasks' })).toBeVisible()
}

test('the front office puts together what it looks at each morning', async ({ page, signIn }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('reception')
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('link', { name: 'Dashboard' }).click()
  await expect(page.getByRole('region', { name: 'Housekeeping work progress' }).getByText('to go')).toBeVisible()
  await expectAccessible(page)

  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  const panel = page.getByRole('complementary', { name: 'Add module' })
  await panel.getByRole('tab', { name: 'Statistics' }).click()
  await panel.getByRole('button', { name: 'Add Guest requests by priority' }).click()
  await expect(page.getByRole('region', { name: 'Guest requests by priority' })).toBeVisible()
  await expectAccessible(page)

  // By mouse to another column, and by the menu.
  await draw(page, 'Guest requests', 'Overdue tasks')
  await page.mouse.up()
  await expect.poll(() => modulesIn(page, 0)).toEqual(['Housekeeping work progress', 'Memorized'])
  await choose(page, 'Memorized', 'Down')
  await expect.poll(() => modulesIn(page, 0)).toEqual(['Housekeeping work progress'])
  await page.getByRole('button', { name: 'Done', exact: true }).click()
  const middle = await modulesIn(page, 1)
  expect(middle.toSorted()).toEqual(['Guest requests', 'Important', 'Memorized', 'Overdue tasks'])
  await reload(page)
  expect(await modulesIn(page, 1)).toEqual(middle)
  expect(await modulesIn(page, 2)).toEqual(['Current appointments', 'Guest requests by priority'])
})

test('on a phone she arranges the same board, and leads on from it', async ({ page, signIn }) => {
  await signIn('reception', '/dashboard')
  await page.getByRole('button', { name: 'Edit', exact: true }).press('Enter')
  await expect(page.getByRole('button', { name: 'More', exact: true })).toBeFocused()
  await choose(page, 'Overdue tasks', 'Up')
  await expect(page.getByRole('button', { name: 'Actions for Overdue tasks' })).toBeFocused()
  await choose(page, 'Guest requests', 'Delete')
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('button', { name: 'Add module' }).click()
  await page.getByRole('tab', { name: 'Listings of entries' }).click()
  await page.getByRole('button', { name: 'Add Today’s tasks' }).click()
  await expect(page.getByRole('listitem').filter({ hasText: 'Today’s tasks' })).toContainText('On the dashboard')
  await page.getByRole('button', { name: 'Close' }).click()

  await choose(page, 'Today’s tasks', 'Edit')
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Heading').fill('What I have asked for')
  await dialog.getByRole('radio', { name: 'By me' }).check()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('region', { name: 'What I have asked for' })).toBeVisible()
  await page.getByRole('button', { name: 'Done', exact: true }).click()
  await expect(page.getByRole('button', { name: 'Edit', exact: true })).toBeFocused()
  await reload(page)
  await expect(page.getByRole('region', { name: 'What I have asked for' })).toBeVisible()
  await expect(page.getByRole('region', { name: 'Guest requests' })).toBeHidden()

  await page.getByRole('link', { name: 'What I have asked for' }).click()
  await expect(page).toHaveURL(/\/tasks\?.*filter=byMe/)
  await page.goBack()
  await page.getByRole('region', { name: 'Overdue tasks' }).getByRole('listitem').first().getByRole('link').click()
  await expect(page).toHaveURL(/\/tasks\/detail\//)
})

test('a second window finds its module by number, and a refused change goes back', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('manager')
  const other = await context.newPage()
  for (const one of [page, other]) {
    await one.goto('/#!/dashboard')
    await one.getByRole('button', { name: 'Edit', exact: true }).click()
  }
  await choose(page, 'Guest requests', 'Delete')
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByRole('region', { name: 'Guest requests' })).toBeHidden()
  await page.waitForLoadState('networkidle')

  await choose(other, 'Guest requests', 'Up')
  await expect(other.getByRole('dialog')).toContainText('This no longer exists.')
  await other.getByRole('button', { name: 'OK' }).click()
  await expect(other.getByRole('region', { name: 'Guest requests' })).toBeHidden()
  await expect(other.getByRole('region', { name: 'Overdue tasks' })).toBeVisible()
})

test('a change that is refused while she holds another module leaves that one in her hand', async ({
  page,
  signIn,
}) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn('reception', '/dashboard')
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  const { promise: isHeld, resolve: hold } = Promise.withResolvers<void>()
  await page.route(
    '**/dashboard/moveModule',
    async route => {
      await isHeld
      await route.fulfill({ status: 403, json: { success: false, error: 'Not now.' } })
    },
    { times: 1 },
  )
  await draw(page, 'Guest requests', 'Overdue tasks')
  await page.mouse.up()
  await draw(page, 'Memorized', 'Overdue tasks')
  hold()
  await expect(page.getByRole('dialog')).toContainText('Not now.')
  await page.mouse.up()
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await expect.poll(() => modulesIn(page, 0)).toEqual(['Housekeeping work progress', 'Guest requests'])
  await expect
    .poll(async () => (await modulesIn(page, 1)).toSorted())
    .toEqual(['Important', 'Memorized', 'Overdue tasks'])
})

test('whoever leaves the screen while a change is under way finds it made', async ({ page, signIn }) => {
  await signIn('manager', '/dashboard')
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  const { promise: isBack, resolve: comeBack } = Promise.withResolvers<void>()
  await page.route('**/dashboard/deleteModule', async route => {
    await isBack
    await route.continue()
  })
  await choose(page, 'Guest requests', 'Delete')
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await page.goto('/#!/tasks')
  await expect(page.getByRole('button', { name: 'Done', exact: true })).toBeHidden()
  await page.goto('/#!/dashboard')
  await expect(page.getByRole('region', { name: 'Overdue tasks' })).toBeVisible()
  await expect(page.getByRole('region', { name: 'Guest requests' })).toBeHidden()
  comeBack()
  await reload(page)
  await expect(page.getByRole('region', { name: 'Guest requests' })).toBeHidden()
})

test('a board travels as text from one person to another', async ({ page, browser, hotel, signIn }) => {
  await signIn('manager', '/dashboard')
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Import / export' }).click()
  await page.getByRole('button', { name: 'Export' }).click()
  const field = page.getByLabel('The dashboard as text')
  await expect(field).toHaveValue(/^\{/)
  const text = await field.inputValue()

  const elsewhere = await browser.newPage({ baseURL: hotel.address })
  await signIn('reception', '/dashboard', elsewhere)
  await elsewhere.getByRole('button', { name: 'Edit', exact: true }).click()
  await elsewhere.getByRole('button', { name: 'More', exact: true }).click()
  await elsewhere.getByRole('menuitem', { name: 'Import / export' }).click()
  await elsewhere.getByLabel('The dashboard as text').fill(text)
  await elsewhere.getByRole('button', { name: 'Import' }).click()
  // She may not see the figures of repairs.
  await expect(elsewhere.getByRole('dialog')).toContainText('2 modules were left out')
  await elsewhere.close()
})

test('whoever may not arrange her board finds what she keeps and what is on, and chooses the calendars', async ({
  page,
  hotel,
  signIn,
}) => {
  hotel.sql(`UPDATE appointmentDays SET startTime = unixepoch(), endTime = unixepoch() + 7200
    WHERE versionID IN (SELECT ID FROM appointmentVersions WHERE title = 'Lift inspection')`)
  await signIn('housekeeping', '/dashboard')
  await expect(page.getByRole('region', { name: 'Memorized' }).getByRole('link').last()).toContainText(
    'Count the small',
  )
  const appointments = page.getByRole('region', { name: 'Current appointments' })
  const inspection = appointments.getByRole('link', { name: 'Lift inspection' })
  await expect(inspection).toBeVisible()
  await expect(page.getByRole('button', { name: 'Edit', exact: true })).toBeHidden()

  await choose(page, 'Current appointments', 'Edit')
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('checkbox', { name: 'All calendars' }).uncheck()
  await dialog.getByRole('checkbox', { name: 'Weddings' }).check()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(inspection).toBeHidden()
  await page.waitForLoadState('networkidle')
  await page.reload()
  await expect(appointments).toBeVisible()
  await expect(inspection).toBeHidden()
})
