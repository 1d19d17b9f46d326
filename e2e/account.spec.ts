import type { Page } from '@playwright/test'
import { expectAccessible } from './accessibility.ts'
import { expect, password, test } from './test.ts'

test.use({ usesLoginPage: true })

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

async function typeLogin(page: Page, name: string, word = password) {
  await page.goto('/')
  await page.getByLabel('Name', { exact: true }).fill(name)
  await page.keyboard.press('Enter')
  await page.getByLabel('Password', { exact: true }).fill(word)
  await page.keyboard.press('Enter')
}

async function signOut(page: Page) {
  await page.goto('/#!/logout')
  await page.getByRole('button', { name: 'Continue' }).waitFor()
}

/** Fills in one step of the setup, and continues. */
async function completeStep(page: Page, title: string, answer?: () => Promise<void>) {
  await expect(page.getByRole('heading', { name: title })).toBeVisible()
  await answer?.()
  await press(page, 'Continue')
}

test('first sign-in: the setup steps follow one another, and never come back', async ({ page }) => {
  await typeLogin(page, 'newcomer')
  const agree = () => page.getByRole('checkbox').check()
  await completeStep(page, 'Welcome to Seaview Hotel')
  await press(page, 'Continue')
  await expect(page.getByText('This field is required!')).toBeVisible()
  await expectAccessible(page)
  await completeStep(page, 'Terms of use', agree)
  await expect(page.getByText('Hotel am Park', { exact: true })).toBeVisible()
  await completeStep(page, 'Terms of use', agree)
  await completeStep(page, 'Privacy', agree)
  await expect(page.getByText('see anything from Hotel am Park')).toBeVisible()
  await press(page, 'Decline')
  await completeStep(page, 'About you', async () => {
    await page.getByRole('radio', { name: 'Male', exact: true }).check()
    await page.getByRole('radio', { name: 'he / him' }).check()
  })
  await expect(page.getByRole('heading', { name: 'Profile picture' })).toBeVisible()
  await page.goBack()
  await completeStep(page, 'About you')
  await completeStep(page, 'Profile picture')
  await completeStep(page, 'PIN', async () => {
    await page.getByLabel('New PIN', { exact: true }).fill('4711')
    await page.getByLabel('Confirm new PIN').fill('4711')
  })
  await expect(page.getByRole('heading', { name: 'E-mail' })).toBeVisible()
  await page.reload()
  await completeStep(page, 'E-mail')
  await completeStep(page, 'Your own password', async () => {
    await page.getByLabel('Old password').fill('something else')
    await page.getByLabel('New password', { exact: true }).fill('harbour 12 boats')
    await page.getByLabel('Confirm new password').fill('harbour 12 boats')
    await expectAccessible(page)
  })
  await expect(page.getByText('The old password is incorrect.')).toBeVisible()
  await page.getByLabel('Old password').fill(password)
  await press(page, 'Continue')
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()

  await page.reload()
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  await signOut(page)
  await expect(page.getByRole('textbox', { name: 'Name' })).toHaveValue('newcomer')
  await typeLogin(page, 'newcomer', 'harbour 12 boats')
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
})

test('a new privacy policy can be postponed, and has to be accepted only once', async ({ page, hotel }) => {
  hotel.sql("UPDATE users SET language = 'en_US.utf8.stavora'; UPDATE quorls SET globals = '{}'")
  await typeLogin(page, 'returner')
  const later = page.getByRole('button', { name: /^Later \(by/ })
  await later.waitFor()
  // The user opens another page behind the dialog, and only then taps "Later".
  await page.evaluate(() => (location.hash = '#!/news'))
  await page.evaluate(() => (location.hash = '#!/'))
  await later.click()
  await expect(page.getByRole('heading', { name: 'News' })).toBeVisible()
  await page.goto('/#!/home')
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  // A response with the session info arrives after the user has agreed, but was created before that.
  let agree = () => {}
  const agreed = new Promise<void>(done => (agree = done))
  await page.route('**/sessionInfo.json', async route => {
    const response = await route.fetch()
    await agreed
    await route.fulfill({ response })
  })
  hotel.sql('UPDATE quorls SET privacyTime = privacyTime - 30 * 86400')
  await page.reload()
  await press(page, 'I agree')
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  agree()
  await page.unrouteAll({ behavior: 'wait' })
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  // Wait until the app has loaded the user's data again, as it does after each step.
  await page.waitForLoadState('networkidle')
  const sessionRequest = page.waitForRequest(/sessionInfo/)
  await page.reload()
  expect((await (await (await sessionRequest).response())!.json()).info).toBeUndefined()
})

test('a newly required step opens above the page, and nothing typed there is lost', async ({ page, hotel, signIn }) => {
  const requireStep = () =>
    hotel.sql('UPDATE quorls SET privacyTime = 2; UPDATE memberships SET acceptTime = 1 WHERE acceptTime IS NOT NULL')
  await signIn('reception', '/news')
  await page.getByRole('heading', { name: 'News' }).waitFor()
  await page.getByRole('main').getByRole('link').first().click()
  const comment = page.getByRole('textbox', { name: 'Comment' })
  await comment.fill('Vases are in the cellar')
  requireStep()
  // Errors of background requests don't open the dialog.
  const refused = page.waitForResponse(response => response.status() === 401)
  await page.evaluate(() => ['pause', 'resume'].forEach(name => document.dispatchEvent(new Event(name))))
  await refused
  await press(page, 'Comment')
  const step = page.getByRole('dialog', { name: 'We need something from you first' })
  await step.getByRole('button', { name: 'I agree' }).waitFor()
  await expectAccessible(page, '[role=dialog]')
  // Agreeing in one tab closes the dialog in the others.
  const tab = await page.context().newPage()
  await tab.goto('/#!/home')
  await press(tab, 'I agree')
  await expect(comment).toHaveText('')
  await expect(page.getByText('Vases are in the cellar')).toBeVisible()

  await page.goto('/#!/repair/create/1/REPAIR/251')
  await press(page, 'Furniture')
  await page.getByLabel('In a few words').fill('A vase is broken')
  requireStep()
  const chooser = page.waitForEvent('filechooser')
  await press(page, 'Add file')
  await (await chooser).setFiles({ name: 'vase.txt', mimeType: 'text/plain', buffer: Buffer.from('blue') })
  await press(page, 'I agree')
  await expect(page.getByRole('button', { name: 'Remove vase.txt' })).toBeVisible()
  requireStep()
  await press(page, 'Send')
  await press(page, 'I agree')
  await expect(page.getByRole('heading', { name: 'A vase is broken' })).toBeVisible()
})

test('signing out leads to the login, although the privacy policy was renewed meanwhile', async ({
  page,
  hotel,
  signIn,
}) => {
  await signIn('reception')
  await page.waitForLoadState('networkidle')
  hotel.sql('UPDATE quorls SET privacyTime = 2; UPDATE memberships SET acceptTime = 1 WHERE acceptTime IS NOT NULL')
  await page.goto('/#!/logout')
  await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible()
})

test('the lock screen shows nothing of the app until the PIN is right', async ({ page, hotel, signIn }) => {
  hotel.sql("UPDATE quorls SET globals = json_set(globals, '$.mobilePinExpiration', 5)")
  await signIn('reception', '/settings')
  await page.reload()
  await press(page, 'Set up pin code')
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByLabel('New PIN', { exact: true }).fill('2580')
  await page.getByLabel('Confirm new PIN').fill('2580')
  await press(page, 'Save')
  await expect(page.getByRole('heading', { name: 'Settings' })).toBeVisible()

  await page.reload()
  await expect(page.getByText('Input pin to unlock')).toBeVisible()
  await expectAccessible(page)
  for (const digit of '1111') await press(page, digit)
  // The app stays covered while the server checks the PIN.
  await press(page, 'Confirm')
  await expect(page.getByRole('heading', { name: 'Settings' })).toBeHidden()
  await expect(page.getByRole('alert')).toHaveText('Your pin code was incorrect')
  await page.goBack()
  await expect(page.getByText('Input pin to unlock')).toBeVisible()
  await page.keyboard.type('2580')
  await expect(page.getByRole('heading', { name: 'Settings' })).toBeVisible()
})

test.describe('without a service worker', () => {
  test.use({ serviceWorkers: 'block' })

  test('a part of the layout that failed to load is loaded by the next tap', async ({ page, signIn }) => {
    await signIn('technician', '/guest')
    await expect(page.getByRole('heading', { name: 'Guest requests' })).toBeVisible()
    // Wait for the code that shows errors, since no other code can be loaded afterwards.
    await page.waitForLoadState('networkidle')
    await page.route('**/static/*', route => route.abort())
    const bell = page.getByRole('button', { name: /^Notifications/ })
    await bell.click()
    await expect(page.getByText('This could not be opened.')).toBeVisible()
    await press(page, 'OK')
    await page.unrouteAll()
    await bell.click()
    await expect(page.getByRole('dialog', { name: /^Notifications/ })).toBeVisible()
  })

  test('a dialog that fails to load reports an error, and the lock screen opens offline', async ({
    page,
    context,
    hotel,
    signIn,
  }) => {
    hotel.sql("UPDATE quorls SET globals = json_set(globals, '$.mobilePinExpiration', '0')")
    await signIn('technician', '/settings')
    await page.getByRole('link', { name: 'Profile' }).click()
    await page.getByRole('button', { name: 'Change password' }).waitFor()
    await page.route('**/static/*', route => route.abort())
    const errorDialog = page.waitForEvent('dialog')
    await page.getByRole('button', { name: 'Change password' }).click({ noWaitAfter: true })
    await errorDialog
    await page.unrouteAll()
    await press(page, 'Change password')
    await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()

    await context.setOffline(true)
    await page.evaluate(() => ['pause', 'resume'].forEach(name => document.dispatchEvent(new Event(name))))
    await expect(page.getByRole('button', { name: 'Set up pin code' })).toBeVisible()
  })

  test('if an update has removed the file of a dialog, the app reloads with the new version', async ({
    page,
    hotel,
    signIn,
  }) => {
    await signIn('technician', '/settings')
    await page.getByRole('link', { name: 'Profile' }).click()
    await page.getByRole('button', { name: 'Change password' }).waitFor()
    const html = await (await fetch(hotel.address)).text()
    await page.route(/index\.html\?/, route =>
      route.fulfill({ contentType: 'text/html', body: html.replaceAll('/static/', '/static/new-') }),
    )
    await page.route(/\/static\/ChangePassword/, route => route.abort())
    await page.evaluate(() => Object.assign(window, { isOld: true }))
    // The reload waits until no form is being filled in.
    await expect(async () => {
      await press(page, 'Change password')
      const isOld = () => page.evaluate(() => 'isOld' in window).catch(() => true)
      await expect.poll(isOld, { timeout: 6000 }).toBe(false)
    }).toPass()
    await page.unrouteAll()
    await press(page, 'Change password')
    await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  })
})

test('own profile: leaving a half-filled form asks for confirmation, also from the menu', async ({ page, signIn }) => {
  await signIn('technician', '/settings')
  await page.getByRole('link', { name: 'Profile' }).click()
  await page.getByText('Job', { exact: true }).click()
  await page.getByLabel('Position').fill('Head of technics')
  await expectAccessible(page)
  const question = page.getByRole('dialog', { name: 'Exit' })
  await press(page, 'Back')
  await question.getByRole('button', { name: 'Stay' }).click()
  await page.evaluate(() => void (location.hash = '#!/logout'))
  await question.getByRole('button', { name: 'Stay' }).click()
  await expect(page.getByLabel('Position')).toHaveValue('Head of technics')

  await page.getByText('Absence', { exact: true }).click()
  await page.getByLabel('From', { exact: true }).fill('2020-01-01')
  await press(page, 'Save')
  await expect(page.getByText('Please define an end date.')).toBeVisible()
  await press(page, 'Clear')
  await press(page, 'Save')
  await expect(page).toHaveURL(/user\/detail/)
  await page.reload()
  await expect(page.getByText('Head of technics')).toBeVisible()
})

test('a new name is shown before the server has responded', async ({ page, signIn }) => {
  await signIn('technician', '/user/detail')
  await expect(page.getByText('Position')).toBeVisible()
  await page.getByText('Edit profile').click()
  await page.getByLabel('First name').fill('Kim')
  let arrive = () => {}
  const arrived = new Promise<void>(done => (arrive = done))
  await page.route(/\/user(\/\d+)?\.json/, async route => {
    await arrived
    await route.continue()
  })
  await press(page, 'Save')
  await expect(page).toHaveURL(/user\/detail/)
  await expect(page.getByRole('heading', { name: 'Kim Haddad' })).toBeVisible()
  await expect(page.getByText('Position')).toBeVisible()
  arrive()
  await page.unrouteAll({ behavior: 'wait' })
})

test('a language that was already saved on another device is applied on this one, too', async ({
  page,
  browser,
  hotel,
  signIn,
}) => {
  const otherDevice = await browser.newPage({ baseURL: hotel.address })
  const devices = [page, otherDevice]
  for (const device of devices) {
    await signIn('reception', '/settings', device)
    await device.getByRole('link', { name: 'Profile' }).click()
    await device.getByText('Language and app').click()
    await device.getByLabel('Language', { exact: true }).selectOption('Deutsch')
  }
  for (const device of devices) {
    await press(device, 'Save')
    await expect(device.getByRole('link', { name: 'Profil bearbeiten' })).toBeVisible()
  }
})

test('a rejected password lists only the rules that it breaks', async ({ page, hotel, signIn }) => {
  hotel.sql(`UPDATE quorls SET passwordPolicies = '[{"generalSettings":true,"charCount":12,"atLeastOneNumber":true}]'`)
  await signIn('housekeeping', '/settings')
  await page.getByRole('link', { name: 'Profile' }).click()
  await press(page, 'Change password')
  const dialog = page.getByRole('dialog', { name: 'Change password' })
  await dialog.getByLabel('Old password').fill(password)
  await dialog.getByLabel('New password', { exact: true }).fill('linen cupboard')
  await dialog.getByLabel('Confirm new password').fill('linen cupboard')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog.getByText('The Password needs at least one number.')).toBeVisible()
  await expect(dialog.getByText('The password needs at least 12 characters.')).toBeHidden()
  await expectAccessible(page, '[role=dialog]')
  await dialog.getByLabel('New password', { exact: true }).fill('linen cupboard 3')
  await dialog.getByLabel('Confirm new password').fill('linen cupboard 3')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(dialog).toBeHidden()
  await signOut(page)
  await typeLogin(page, 'housekeeping', 'linen cupboard 3')
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
})

test('a user registered in one hotel can be added to another one', async ({ page, signIn }) => {
  await signIn('admin', '/user?quorlID=2')
  await expect(page.getByRole('heading', { name: 'Members' })).toBeVisible()
  await press(page, 'New')
  await expect(page.getByText('New person · Hotel am Park')).toBeVisible()
  await page.getByLabel('First name').fill('Flora')
  await page.getByLabel('Last name').fill('Green')
  await page.getByRole('radio', { name: 'Female' }).check()
  await page.getByRole('radio', { name: 'she / her' }).check()
  await press(page, 'Show all')
  await page.getByRole('option', { name: 'Küche' }).click()
  await press(page, 'Select')
  await press(page, 'Generate password')
  await press(page, 'Save')
  await press(page, 'OK')
  await expect(page.getByRole('heading', { name: 'Flora Green' })).toBeVisible()
  await page.goto('/#!/user?quorlID=2&search=Flora')
  await page.getByRole('main').getByRole('link', { name: 'Flora Green' }).click()

  const edit = page.getByRole('link', { name: 'Edit profile' })
  await edit.click()
  await expect(page.getByRole('switch', { name: 'Administrator' })).toHaveCount(1)
  await page.getByText('Other hotels').click()
  await press(page, 'Seaview Hotel')
  await page.getByRole('option', { name: 'Kitchen' }).click()
  await press(page, 'Select')
  await press(page, 'Save')
  await expect(page.getByRole('main')).toContainText(/Seaview Hotel\s*Kitchen/)
  await edit.click()
  await expect(page.getByRole('switch', { name: 'Administrator' })).toHaveCount(2)
})

test('the form for a new user warns if the name exists, in case they are already registered', async ({
  page,
  signIn,
}) => {
  await signIn('admin', '/settings/profileSettings')
  await page.getByLabel('First name').fill('Karim')
  await page.getByLabel('Last name').fill('Haddad')
  await expect(page.getByText('There is already a person with this name.')).toBeVisible()
})

test('an administrator registers an external user without access to one area', async ({ page, hotel, signIn }) => {
  await signIn('admin', '/settings')
  await page.getByRole('link', { name: 'New person' }).click()
  await press(page, 'Save')
  await expect(page.getByLabel('First name')).toBeFocused()
  await expectAccessible(page)
  await page.getByLabel('First name').fill('Flora')
  await page.getByLabel('Last name').fill('<b>Green</b>')
  await page.getByRole('radio', { name: 'Female' }).check()
  await page.getByRole('radio', { name: 'she / her' }).check()
  await page.getByLabel('Department').fill('Front office')
  await press(page, 'Reception')
  await press(page, 'Generate password')
  const generated = await page.locator('output').innerText()
  await page.getByLabel('Works for another company').check()
  await page.getByLabel('News').check()
  await press(page, 'Save')
  await press(page, 'Send')
  const loginDialog = page.getByRole('dialog', { name: 'Registered' })
  await expect(loginDialog.locator('strong')).toHaveCount(2)
  const [login = '', password] = await loginDialog.locator('strong').allInnerTexts()
  expect(password).toBe(generated)
  await press(page, 'OK')
  await expect(page.getByText('External', { exact: true }).first()).toBeVisible()
  await page.reload()
  await expect(page.getByRole('heading', { name: 'Flora <b>Green</b>' })).toBeVisible()
  await page.goto(`/#!/settings/profileSettings?userID=${page.url().split('/').at(-1)}`)
  await page.getByText('External person', { exact: true }).click()
  await expect(page.getByRole('checkbox', { name: 'News' })).toBeChecked()
  await expect(page.getByRole('checkbox', { name: 'Tasks' })).not.toBeChecked()

  await signOut(page)
  hotel.sql(
    'UPDATE users SET isNew = 0, needsPassword = 0; UPDATE memberships SET acceptTime = (SELECT max(acceptTime) FROM memberships)',
  )
  await typeLogin(page, login, generated)
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  await press(page, 'Got it')
  await press(page, 'Menu')
  const menu = page.getByRole('navigation')
  await expect(menu.getByRole('link', { name: 'Tasks' })).toBeVisible()
  await expect(menu.getByRole('link', { name: 'News' })).toBeHidden()
  await menu.getByRole('link', { name: 'Handovers' }).click()
  await expect(page.getByRole('link', { name: /^Welcome, Flora!/ })).toBeVisible()
})

test('a user who no longer works here is signed out, and their profile says so', async ({
  page,
  browser,
  baseURL,
  signIn,
}) => {
  const karim = await (await browser.newContext({ baseURL })).newPage()
  await signIn('technician', '/', karim)
  await expect(karim.getByRole('heading', { name: 'Home' })).toBeVisible()
  await signIn('admin', '/user/detail/5')
  await page.getByRole('link', { name: 'Edit profile' }).click()
  const hasLeft = page.getByRole('switch', { name: 'No longer works here' })
  await hasLeft.click()
  const question = page.getByRole('dialog', { name: 'Karim Haddad no longer works here?' })
  await expect(question).toContainText(/open entries are only for Karim Haddad/)
  await press(page, 'End access')
  await expect(question).toBeHidden()
  await karim.goto('/#!/tasks')
  await expect(karim.getByText('Your session has ended')).toBeVisible()
  await page.reload()
  await expect(hasLeft).toBeChecked()
  await page.goto('/#!/user/detail/5')
  await expect(page.getByText('No longer works here')).toBeVisible()
})

test('users with a single hotel filter its members by group', async ({ page, signIn }) => {
  await signIn('housekeeping', '/user')
  await press(page, 'Filter')
  await page.getByRole('radio', { name: 'Kitchen' }).check()
  await press(page, 'Show list')
  await expect(page.getByRole('main')).toContainText('Head chef')
  await expect(page.getByRole('main')).not.toContainText('Floor supervisor')
})
