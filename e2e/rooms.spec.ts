import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility.ts'
import { sendInterruptedRepair } from './interruptedRepair.ts'
import { expect, test } from './test.ts'

test('a room is cleaned on a bad connection, rejected with a reason, and cleaned again', async ({
  page,
  context,
  browser,
  baseURL,
  hotel,
  signIn,
}) => {
  // Jakub cleans, Rosa inspects.
  hotel.sql(`
    UPDATE users SET login = 'jakub', password = (SELECT password FROM users WHERE login = 'housekeeping')
      WHERE name = 'Jakub Nowak';
    UPDATE works SET userID = (SELECT ID FROM users WHERE login = 'housekeeping')
      WHERE routineID IN (SELECT ID FROM routines WHERE type = 'inspection');
  `)
  await signIn('jakub', '/housekeeping')
  await page.getByRole('link', { name: /Dirty/ }).first().click()
  const start = page.getByRole('button', { name: 'Start cleaning' })
  await start.waitFor()
  const room = (await page.locator('h2 strong').textContent())!
  await expectAccessible(page, 'main')

  await context.setOffline(true)
  await start.dblclick()
  const pendingNotice = page.getByText('Will be sent as soon as you’re back online')
  await expect(pendingNotice).toBeVisible()
  const clean = page.getByRole('button', { name: 'Clean', exact: true })
  await expect(clean).toBeVisible()
  await context.setOffline(false)
  await expect(pendingNotice).toBeHidden()
  await expect(clean).toBeVisible()

  const checklist = page.getByRole('region', { name: 'Checklist' })
  await context.setOffline(true)
  await checklist.getByRole('checkbox').first().click()
  await expect(checklist.getByRole('status')).toContainText('One answer is waiting')
  await context.setOffline(false)
  await expect(checklist.getByText('One answer is waiting')).toBeHidden()
  const checkAll = checklist.getByRole('button', { name: 'Check off all' })
  while (await checkAll.count()) {
    const left = await checkAll.count()
    await checkAll.first().click()
    await expect(checkAll).toHaveCount(left - 1)
  }
  // Tick the guest's requests for this day one by one: their list has no "Check off all".
  const open = page.getByRole('main').getByRole('checkbox', { checked: false })
  while (await open.count()) {
    const left = await open.count()
    await open.first().click()
    await expect(open).toHaveCount(left - 1)
  }
  const question = page.getByRole('dialog', { name: 'Complete task' })
  await question.getByRole('button', { name: 'Yes' }).click()
  await expect(clean).toBeHidden()
  await page.reload()
  await expect(page.getByRole('button', { name: 'Dirty' })).toBeVisible()

  const rosa = await (await browser.newContext({ baseURL, viewport: { width: 1280, height: 800 } })).newPage()
  await signIn('housekeeping', '/housekeeping', rosa)
  await rosa.getByRole('link', { name: 'My work' }).click()
  await rosa.getByRole('link', { name: new RegExp(`^${room}`) }).click()
  await rosa.getByRole('button', { name: 'Regress' }).click()
  const dialog = rosa.getByRole('dialog', { name: 'Regress' })
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toContainText('This field is required!')
  await dialog.getByLabel('What is wrong?').fill('Hair in the shower')
  await rosa.reload()
  await rosa.getByRole('button', { name: 'Regress' }).click()
  await expect(dialog.getByLabel('What is wrong?')).toContainText('Hair in the shower')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toBeHidden()
  await expect(rosa.getByText('Pickup').first()).toBeVisible()

  await page.goto('/#!/housekeeping')
  await page.getByRole('link', { name: new RegExp(`^${room}.*Pickup`) }).click()
  await expect(page.getByText('Hair in the shower')).toBeVisible()
  await start.click()
  await clean.click()
  await expect(clean).toBeHidden()
  await expect(page.getByText('Hair in the shower')).toBeHidden()
})

test('the list of rooms still shows only the selected hotel after going back from a room', async ({ page, signIn }) => {
  await signIn('manager', '/housekeeping?mine=1')
  const hotels = page.getByRole('main').getByRole('button', { name: /^(Seaview Hotel|Hotel am Park) · / })
  await expect(hotels.filter({ hasText: 'Seaview Hotel' }).first()).toBeVisible()
  await page.getByRole('button', { name: 'Filter' }).click()
  await page.getByRole('radio', { name: 'Hotel am Park' }).click()
  await page.getByRole('button', { name: 'Show list' }).click()
  await expect(hotels.filter({ hasText: 'Seaview Hotel' })).toHaveCount(0)

  await page.getByRole('main').getByRole('link').first().click()
  await expect(page).toHaveURL(/detail/)
  await page.goBack()
  await expect(hotels.first()).toBeVisible()
  await expect(hotels.filter({ hasText: 'Seaview Hotel' })).toHaveCount(0)
})

test('a failed request can be repeated, and hides the rooms only until then', async ({ page, signIn }) => {
  await signIn('housekeeping')
  const houses = '**/getSetupState.json'
  const fail = () => page.route(houses, route => route.fulfill({ status: 500, body: '' }))
  await fail()
  await page.goto('/#!/housekeeping?mine=1')
  const retryButton = page.getByRole('button', { name: 'Try again' })
  await expect(retryButton).toBeVisible()
  await page.unroute(houses)
  await retryButton.click()
  await expect(page.getByText('rooms to go')).toBeVisible()

  const room = await page
    .getByRole('link', { name: /Dirty|In progress/ })
    .first()
    .getAttribute('href')
  await page.evaluate(() =>
    Object.keys(localStorage).forEach(key => key.includes('getSetupState') && localStorage.removeItem(key)),
  )
  await fail()
  await page.goto('/img/logo.svg')
  await page.goto(`/${room}`)
  await expect(retryButton).toBeVisible()
  await page.unroute(houses)
  await retryButton.click()
  await expect(page.getByRole('region', { name: 'Checklist' }).first()).toBeVisible()
})

/** Opens the form of a repair order from the first room in the list. */
async function openRepairForm(page: Page) {
  await page
    .getByRole('link', { name: /Dirty|In progress/ })
    .first()
    .click()
  await page.getByRole('button', { name: 'Repair order' }).click()
}

test('a repair order leads back to its room and is listed there, even if the phone reloads the page', async ({
  page,
  signIn,
}) => {
  await signIn('housekeeping', '/housekeeping?mine=1')
  await openRepairForm(page)
  await sendInterruptedRepair(page, 'The shelf is loose')
  await expect(page).toHaveURL(/housekeeping\/detail/)
  await expect(page.getByRole('region', { name: 'Reported from here' })).toContainText('The shelf is loose')
})

test('a repair order is created only once, even if its room fails to load afterwards', async ({ page, signIn }) => {
  await signIn('housekeeping', '/housekeeping?mine=1')
  await openRepairForm(page)
  const roomPage = '**/WorkDetailScreen*.js*'
  await page.route(roomPage, route => route.abort())
  await sendInterruptedRepair(page, 'The shelf is loose')
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await page.unroute(roomPage)
  await page.getByRole('button', { name: 'Send' }).click()
  await expect(page).toHaveURL(/housekeeping\/detail/)
  await page.goto('/#!/repair')
  await expect(page.getByText('The shelf is loose')).toHaveCount(1)
})

test('offline: what was taken from a minibar is sent after reconnecting, and charged once', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('manager', '/minibar/1')
  const more = page.getByRole('button', { name: /^One more/ }).first()
  const left = page.getByText(/\d+ left/).first()
  const count = parseInt((await left.innerText()).split('· ')[1]!)
  await more.click()
  await more.click()
  await context.setOffline(true)
  await page.getByRole('button', { name: /^Charge 2/ }).click()
  await expect(page.getByText('Will be sent as soon as you’re back online')).toBeVisible()
  await expect(left).toContainText(`${count - 2} left`)
  await context.setOffline(false)
  await expect(page.getByText('Will be sent as soon as you’re back online')).toBeHidden()
  await expect(page.getByText(/just now|\d+:\d+ · /)).toBeInViewport()
})

test('steps whose responses got lost count once, even if the phone kills the app', async ({
  page,
  context,
  hotel,
  signIn,
}) => {
  await signIn('housekeeping')
  // The server carries out the steps, but its responses get lost.
  const steps = /allocatedWork\/status|workTimeSet/
  await context.route(steps, async route => void (await route.fetch()))
  await page.goto('/#!/housekeeping?mine=1')
  await page.getByRole('link', { name: /Dirty/ }).first().click()
  await page.getByRole('button', { name: 'Start cleaning' }).click()
  await page.getByRole('button', { name: 'Clean', exact: true }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await expect(page.getByText('Will be sent as soon as you’re back online')).toHaveCount(2)
  await page.goBack()
  await expect(page.getByRole('link', { name: /Not sent yet/ })).toContainText('Clean')
  await page.getByRole('button', { name: 'End work' }).click()
  await expect(page.getByRole('button', { name: 'Start work' })).toBeVisible()
  await page.close()

  await context.unroute(steps)
  const again = await context.newPage()
  const ended = again.waitForResponse('**/workTimeSet')
  await again.goto('/#!/housekeeping?mine=1')
  expect(await (await ended).json()).toMatchObject({ success: true })
  await expect(again.getByText('Not sent yet')).toBeHidden()
  hotel.sql(`
    CREATE TABLE once (steps TEXT CHECK (steps = 'in_progress inspection_pending')) STRICT;
    INSERT INTO once SELECT group_concat(newStatus, ' ') FROM workChanges WHERE createTime > unixepoch() - 120 AND userID =
      (SELECT ID FROM users WHERE login = 'housekeeping')`)
})

test('automatic logout sends queued changes first', async ({ page, context, hotel, signIn }) => {
  hotel.sql("UPDATE users SET options = json_set(options, '$.autoLogout', '15') WHERE login = 'housekeeping'")
  await signIn('housekeeping', '/housekeeping?mine=1')
  await page.getByRole('link', { name: /Dirty/ }).first().click()
  const start = page.getByRole('button', { name: 'Start cleaning' })
  await start.waitFor()
  await context.setOffline(true)
  await start.click()
  await expect(page.getByText('Will be sent as soon as you’re back online')).toBeVisible()
  await page.close()

  await context.setOffline(false)
  const again = await context.newPage()
  await again.goto('/manifest.webmanifest')
  await again.evaluate(() => localStorage.setItem('lastActive', '1'))
  const change = '**/allocatedWork/status'
  // Until the change is sent, the app loads no notifications, and reloading the page doesn't prevent the logout.
  await again.route(change, () => undefined, { times: 1 })
  const stepRequest = again.waitForRequest(change)
  await again.goto('/')
  await stepRequest
  await expect(again.getByRole('button', { name: /^Notifications/ })).toBeHidden()
  const stepResponse = again.waitForResponse(change)
  await again.reload()
  expect(await (await stepResponse).json()).toMatchObject({ success: true })
  await expect(again.getByRole('button', { name: 'Continue' })).toBeVisible()
})

test('a room goes on with its confirmed steps, even if no other request succeeds', async ({ page, hotel, signIn }) => {
  // Assign all departures to this user: on some days, the demo data gives them only stayovers.
  hotel.sql(`UPDATE works SET userID = (SELECT ID FROM users WHERE login = 'housekeeping')
    WHERE status = 'open' AND conditions LIKE '%checkout%'`)
  await signIn('housekeeping', '/housekeeping?mine=1')
  await page
    .getByRole('link', { name: /Dirty.*Departure/ })
    .first()
    .click()
  const rush = page.getByRole('button', { name: 'Add: Rush' })
  await rush.waitFor()
  await page.route(/work\/(details|assignLabels)/, () => undefined)
  await rush.click()
  await page.getByRole('button', { name: 'Start cleaning' }).click()
  await page.getByRole('button', { name: 'Clean', exact: true }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await expect(page.getByRole('button', { name: 'Dirty', exact: true })).toBeVisible()
  await expect(page.getByText('Clean', { exact: true }).first()).toBeVisible()
  await expect(page.getByText('Will be sent as soon as you’re back online')).toHaveCount(0)
})

test('answers entered before the tag at the door was scanned are sent after that', async ({ page, hotel, signIn }) => {
  hotel.sql(`
    UPDATE workModules SET settings = json_set(settings, '$.basicSettings.forceMobileTagIfAvailable', 1);
    UPDATE quests SET response = 'optional' WHERE questType = 'quest';
    INSERT INTO smartTags VALUES (9999, 1, 'nfc', 'door', 1);
    INSERT INTO tagObjects SELECT 9999, 'roomLocation', objID FROM workUnits WHERE quorlID = 1 AND type = 'location';`)
  await page.addInitScript(() => {
    const device = { onTag: (hold: unknown) => Object.assign(window, { hold }) }
    Object.assign(window, { nativeDevice: device })
  })
  const sentAnswers: string[] = []
  page.on(
    'request',
    request => void (request.url().endsWith('respond') && sentAnswers.push(request.postDataJSON().response)),
  )

  await signIn('housekeeping', '/housekeeping?mine=1')
  const room = page.getByRole('link', { name: /Dirty/ }).first()
  await room.click()
  const notes = page.getByRole('region', { name: 'Checklist' }).getByLabel('Note (optional)')
  await notes.first().fill('The tap drips')
  await notes.first().blur()
  const tagDialog = page.getByRole('dialog', { name: 'NFC tag needed' })
  await tagDialog.getByRole('button', { name: 'OK' }).click()
  await notes.last().fill('No soap left')
  await page.goBack()
  await expect(page.getByText('rooms to go')).toBeVisible()
  await expect(tagDialog).toBeHidden()

  await page.reload()
  await room.click()
  await expect(notes.first()).toHaveValue('The tap drips')
  await expect(notes.last()).toHaveValue('No soap left')
  expect(sentAnswers).toEqual([])
  await page.evaluate(() => Object(window).hold({ nfcID: 'door' }))
  await expect(page.getByRole('button', { name: 'Clean', exact: true })).toBeVisible()
  await expect.poll(() => sentAnswers).toEqual(['The tap drips', 'No soap left'])
})
