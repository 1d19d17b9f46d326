import { expectAccessible } from './accessibility.ts'
import { expect, test } from './test.ts'
import type { Page } from '@playwright/test'

const moduleNames = (page: Page, column: number) =>
  page.locator(`[data-column="${column}"] > * > section`).evaluateAll(all => all.map(one => one.ariaLabel))

/** Waits until all modules have loaded, since they still move while others are loading. */
const waitUntilLoaded = (page: Page) => expect(page.locator('[data-module]:has([aria-busy])')).toHaveCount(0)

const selectMenuItem = async (page: Page, module: string, item: string) => {
  await waitUntilLoaded(page)
  await page.getByRole('button', { name: `Actions for ${module}` }).click()
  await page.getByRole('menuitem', { name: item }).click()
}

/** Drags a module by its header above another one, and holds it there until the drop target appears. */
async function dragModule(page: Page, module: string, target: string) {
  await waitUntilLoaded(page)
  await page.getByRole('region', { name: module, exact: true }).locator('header').hover()
  await page.mouse.down()
  const other = page.getByRole('region', { name: target, exact: true })
  const { x, y } = (await other.boundingBox())!
  await page.mouse.move(x + 150, y + 40, { steps: 12 })
  await page.mouse.move(x + 150, y + 20, { steps: 4 })
  await expect(page.locator('[data-column]', { has: other }).locator('.landing')).toBeVisible()
}

/** Reloads the page, so that it shows what the server has stored. */
async function reload(page: Page) {
  await page.waitForLoadState('networkidle')
  await page.reload()
  await expect(page.getByRole('region', { name: 'Overdue tasks' })).toBeVisible()
}

test('a dashboard is arranged by mouse and by menu, and stays so after a reload', async ({ page, signIn }) => {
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

  // One module is moved by mouse, one by its menu.
  await dragModule(page, 'Guest requests', 'Overdue tasks')
  await page.mouse.up()
  await expect.poll(() => moduleNames(page, 0)).toEqual(['Housekeeping work progress', 'Memorized'])
  await selectMenuItem(page, 'Memorized', 'Down')
  await expect.poll(() => moduleNames(page, 0)).toEqual(['Housekeeping work progress'])
  await page.getByRole('button', { name: 'Done', exact: true }).click()
  const middle = await moduleNames(page, 1)
  expect(middle.toSorted()).toEqual(['Guest requests', 'Important', 'Memorized', 'Overdue tasks'])
  await reload(page)
  expect(await moduleNames(page, 1)).toEqual(middle)
  expect(await moduleNames(page, 2)).toEqual(['Current appointments', 'Guest requests by priority'])
})

test('on a phone, the same dashboard can be arranged, and links to lists and entries', async ({ page, signIn }) => {
  await signIn('reception', '/dashboard')
  await page.getByRole('button', { name: 'Edit', exact: true }).press('Enter')
  await expect(page.getByRole('button', { name: 'More', exact: true })).toBeFocused()
  await selectMenuItem(page, 'Overdue tasks', 'Up')
  await expect(page.getByRole('button', { name: 'Actions for Overdue tasks' })).toBeFocused()
  await selectMenuItem(page, 'Guest requests', 'Delete')
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('button', { name: 'Add module' }).click()
  await page.getByRole('tab', { name: 'Listings of entries' }).click()
  await page.getByRole('button', { name: 'Add Today’s tasks' }).click()
  await expect(page.getByRole('listitem').filter({ hasText: 'Today’s tasks' })).toContainText('On the dashboard')
  await page.getByRole('button', { name: 'Close' }).click()

  await selectMenuItem(page, 'Today’s tasks', 'Edit')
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

test('moving a module that was deleted in another window fails, and removes it here, too', async ({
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
  await selectMenuItem(page, 'Guest requests', 'Delete')
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByRole('region', { name: 'Guest requests' })).toBeHidden()
  await page.waitForLoadState('networkidle')

  await selectMenuItem(other, 'Guest requests', 'Up')
  await expect(other.getByRole('dialog')).toContainText('This no longer exists.')
  await other.getByRole('button', { name: 'OK' }).click()
  await expect(other.getByRole('region', { name: 'Guest requests' })).toBeHidden()
  await expect(other.getByRole('region', { name: 'Overdue tasks' })).toBeVisible()
})

test('a rejected change does not interrupt dragging another module', async ({ page, signIn }) => {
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
  await dragModule(page, 'Guest requests', 'Overdue tasks')
  await page.mouse.up()
  await dragModule(page, 'Memorized', 'Overdue tasks')
  hold()
  await expect(page.getByRole('dialog')).toContainText('Not now.')
  await page.mouse.up()
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await expect.poll(() => moduleNames(page, 0)).toEqual(['Housekeeping work progress', 'Guest requests'])
  await expect
    .poll(async () => (await moduleNames(page, 1)).toSorted())
    .toEqual(['Important', 'Memorized', 'Overdue tasks'])
})

test('a change that is still being saved survives leaving the page', async ({ page, signIn }) => {
  await signIn('manager', '/dashboard')
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  const { promise: isBack, resolve: comeBack } = Promise.withResolvers<void>()
  await page.route('**/dashboard/deleteModule', async route => {
    await isBack
    await route.continue()
  })
  await selectMenuItem(page, 'Guest requests', 'Delete')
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

test('a dashboard is exported as text, and imported by another user', async ({ page, browser, hotel, signIn }) => {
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
  // Reception has no access to the analytics of repairs.
  await expect(elsewhere.getByRole('dialog')).toContainText('2 modules were left out')
  await elsewhere.close()
})

test('a user who cannot arrange the dashboard sees saved items and appointments, and can select the calendars', async ({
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

  await selectMenuItem(page, 'Current appointments', 'Edit')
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
