import type { Page } from '@playwright/test'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { waitForServiceWorker, expect, registerServiceWorker, withServiceWorker, password, test } from './test.ts'

test.use({ usesLoginPage: true })

/**
 * Holds back the requests of a tab until the returned function is called. A request during the logout in another tab
 * would end the session of this one, too.
 */
async function holdRequests(page: Page) {
  const { promise, resolve } = Promise.withResolvers<void>()
  await page.waitForLoadState('networkidle')
  await page.route('**/*', async route => {
    if (route.request().resourceType() === 'fetch') await promise
    await route.continue()
  })
  return resolve
}

/** Signs in on the current page, without loading it again. */
async function signInHere(page: Page, name: string) {
  await page.getByLabel('Name', { exact: true }).fill(name)
  await page.keyboard.press('Enter')
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
}

test('a wrong password keeps the name; a reload keeps the session; a logout leaves no data behind', async ({
  page,
  signIn,
}) => {
  await page.goto('/')
  await page.getByLabel('Name', { exact: true }).fill('reception')
  await page.keyboard.press('Enter')
  await page.getByLabel('Password', { exact: true }).fill('wrong')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('alert')).toHaveText('Wrong name or password')
  await expect(page.getByLabel('Password', { exact: true })).toBeFocused()
  await expect(page.getByLabel('Name', { exact: true })).toHaveValue('reception')

  await signIn('reception')
  await page.reload()
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()

  await page.getByRole('button', { name: 'Menu' }).click()
  await expect(page.getByRole('link', { name: 'Maya Lindholm Seaview Hotel' })).toBeVisible()
  await page.getByRole('button', { name: 'Logout' }).click()
  await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible()
  await expect(page.getByText('Maya Lindholm')).toHaveCount(0)
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('Lindholm')
  await page.goBack()
  await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible()
})

test('offline, the app opens with its cached data, and says so', withServiceWorker, async ({ page, hotel, signIn }) => {
  await signIn('housekeeping')
  await waitForServiceWorker(page)
  await hotel.stop()
  await page.reload()
  await expect(page.getByText('You’re offline')).toBeVisible()
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('link', { name: 'Housekeeping' }).click()
  await expect(page.getByRole('heading', { name: 'Housekeeping', exact: true })).toBeVisible()

  await hotel.restart()
  await page.reload()
  await expect(page.getByRole('heading', { name: 'Housekeeping', exact: true })).toBeVisible()
  await expect(page.getByText('You’re offline')).toBeHidden()
})

test('nothing moves when the connection is lost, and the notice stays visible', async ({ page, signIn }) => {
  await signIn('reception')
  await page.goto('#!/tasks')
  const row = page.getByRole('link', { name: /Count the cash/ }).last()
  await row.waitFor()
  const readPosition = async () => Math.round((await row.boundingBox())!.y)
  await page.waitForLoadState('networkidle')
  const rowPosition = await readPosition()
  await page.context().setOffline(true)
  await expect(page.getByText('You’re offline')).toBeInViewport()
  expect(Math.abs((await readPosition()) - rowPosition)).toBeLessThan(2)
  await page.evaluate(() => window.scrollTo(0, 600))
  await expect(page.getByText('You’re offline')).toBeInViewport()
})

test('a link that was opened while signed out is shown after the login; an unknown address leads to the start page', async ({
  page,
}) => {
  await page.goto('/#!/news/detail/17?from=mail')
  await signInHere(page, 'reception')
  await expect(page).toHaveURL(/#!\/news\/detail\/17\?from=mail$/)
  await page.goto('/#!/nowhere/at/all')
  await expect(page).toHaveURL(/#!\/home$/)
})

test('an ended session leads to the login, and from there back to the same page', async ({ page, signIn }) => {
  // Delay the code of the page, so that the response arrives first.
  await page.route('**/PostDetail*.js', route =>
    new Promise(done => setTimeout(done, 1000)).then(() => route.continue()),
  )
  await signIn('manager', '/news/detail/1')
  // The second time, the device has also lost one of the lists that the app needs to start.
  for (const lost of ['nothing', 'group.json']) {
    await page.getByText('House rules for the staff car park').first().waitFor()
    await page.evaluate(lost => {
      const settings = JSON.parse(localStorage.getItem('settings')!)
      localStorage.setItem('settings', JSON.stringify({ ...settings, sessionID: 'gone' }))
      localStorage.removeItem(settings.user.ID + lost)
    }, lost)
    await page.reload()
    await expect(page.getByRole('alert')).toHaveText('Your session has ended. Please sign in again.')
    // No data of the hotel is left on the device.
    expect(await page.evaluate(() => Object.keys(localStorage).filter(key => key.endsWith('.json')))).toEqual([])
    await signInHere(page, 'manager')
    await expect(page).toHaveURL(/#!\/news\/detail\/1$/)
  }
})

for (const [way, back] of [
  ['the back button of the page', (page: Page) => page.getByRole('button', { name: 'Back' }).click()],
  ['the phone’s back button', (page: Page) => page.goBack()],
] as const) {
  test(`if the session ends while a form is being saved, the login leads back to the form, and ${way} leaves it`, async ({
    page,
    hotel,
    signIn,
  }) => {
    await signIn('manager')
    await page.goto('/#!/news/edit/1')
    const title = page.getByLabel('Title')
    await title.fill('Park in the yard')
    // End the session only when the form is saved, so that no other request fails before.
    await page.route(
      '**/news/change/1',
      route => {
        hotel.sql('DELETE FROM sessions')
        return route.continue()
      },
      { times: 1 },
    )
    await page.getByRole('button', { name: 'Save', exact: true }).click()
    await page.getByRole('alert').waitFor()
    await signInHere(page, 'manager')
    await title.waitFor()
    await back(page)
    await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  })
}

test('an ended session leads to the login on a slow connection, too, whatever the user does meanwhile', async ({
  page,
  hotel,
  signIn,
}) => {
  await signIn('manager')
  await page.waitForLoadState('networkidle')
  await page.evaluate(() => {
    const note = () => document.body.innerText.includes('Please log in') && sessionStorage.setItem('failures', 'shown')
    new MutationObserver(note).observe(document.body, { childList: true, subtree: true })
  })
  const { promise: isTried, resolve: goOn } = Promise.withResolvers<void>()
  await page.route('/', route => isTried.then(() => route.continue()))
  const leaving = () => page.waitForRequest(request => request.isNavigationRequest())
  hotel.sql('DELETE FROM sessions')
  await Promise.all([leaving(), page.goto('/#!/news')])
  // This navigation makes the browser abort the previous one.
  await Promise.all([leaving(), page.goto('/#!/tasks')])
  goOn()
  await expect(page.getByRole('alert')).toContainText('Your session has ended')
  expect(await page.evaluate(() => sessionStorage.getItem('failures'))).toBeNull()
})

test('feedback is kept if the session ends while it is being sent', async ({ page, hotel, signIn }) => {
  await signIn('reception', '/feedback')
  await page.getByRole('radio', { name: 'Ask question' }).check()
  const question = page.getByLabel('What do you want to know?')
  await question.fill('Who has the key of the cellar?')
  await page.route(
    '**/feedback/submit',
    route => {
      hotel.sql('DELETE FROM sessions')
      return route.continue()
    },
    { times: 1 },
  )
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByRole('alert').waitFor()
  await signInHere(page, 'reception')
  await expect(question).toHaveValue('Who has the key of the cellar?')
})

test('after signing in again in a second tab, both tabs work', async ({ page, context, signIn }) => {
  await signIn('reception')
  const goOn = await holdRequests(page)
  const second = await context.newPage()
  await second.goto('/#!/logout')
  await second.getByRole('button', { name: 'Continue' }).waitFor()
  await signIn('reception', '/', second)
  goOn()
  // Several requests with the previous session are rejected at the same time.
  await page.goto('/#!/search?q=room')
  await expect(page.getByRole('main').getByRole('link').first()).toBeVisible()
  await second.reload()
  await expect(second.getByRole('heading', { name: 'Home' })).toBeVisible()
})

test('a tab that was signed out elsewhere returns to its page after a new login in another tab', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('reception')
  // The tab must not notice the logout before it is on another page.
  const goOn = await holdRequests(page)
  const second = await context.newPage()
  await second.goto('/#!/logout')
  await second.getByRole('button', { name: 'Continue' }).waitFor()
  await page.goto('/#!/news')
  await page.getByRole('heading', { name: 'News' }).waitFor()
  goOn()
  await page.getByRole('button', { name: 'Continue' }).waitFor()
  await signIn('reception', '/', second)
  await expect(page.getByRole('heading', { name: 'News' })).toBeVisible()
})

test('if another user signs in in a second tab, the first one says so, and leaves the new session alone', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('reception')
  const goOn = await holdRequests(page)
  const second = await context.newPage()
  await second.goto('/')
  await second.getByRole('button', { name: 'Menu' }).click()
  await second.getByRole('button', { name: 'Logout' }).click()
  await second.getByRole('button', { name: 'Continue' }).waitFor()
  await signIn('housekeeping', '/', second)
  goOn()
  const dialog = page.getByRole('dialog', { name: 'User change' })
  await expect(dialog).toContainText('logged in while this page from Maya Lindholm was still opened')
  const refused = page.waitForResponse(response => response.status() === 400)
  await page.evaluate(() => ['pause', 'resume'].forEach(name => document.dispatchEvent(new Event(name))))
  await refused
  await second.reload()
  await expect(second.getByRole('heading', { name: 'Home' })).toBeVisible()
  await dialog.getByRole('button', { name: 'Ok' }).click()
  await page.getByRole('button', { name: 'Menu' }).click()
  await expect(page.getByRole('link', { name: 'Rosa Delgado Seaview Hotel' })).toBeVisible()
})

test("the app uses the language of the user's own hotel, which the login page still names after the session has ended", async ({
  page,
  hotel,
}) => {
  hotel.sql("UPDATE quorls SET privacyTime = 0, globals = '{}'")
  await page.goto('/')
  await page.getByLabel('Name', { exact: true }).fill('returner')
  await page.keyboard.press('Enter')
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { name: 'Start' })).toBeVisible()
  await expect(page.getByText('Hotel am Park')).toBeVisible()
  hotel.sql('DELETE FROM sessions')
  await page.reload()
  await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible()
  await expect(page.getByText('Hotel am Park')).toBeVisible()
})

test(
  'all texts follow a change of the language without a reload, also offline',
  withServiceWorker,
  async ({ page, context, signIn }) => {
    await signIn('admin')
    await registerServiceWorker(page)
    await page.goto('/#!/settings')
    await page.getByRole('link', { name: 'Profile' }).click()
    await page.getByText('Language and app').click()
    await page.getByLabel('Language', { exact: true }).selectOption('Deutsch')
    await page.getByRole('button', { name: 'Save' }).click()
    await expect(page).toHaveURL(/user\/detail/)
    await page.goto('/#!/settings')
    await expect(page.getByRole('heading', { name: 'Einstellungen' })).toBeVisible()
    await page.getByRole('button', { name: /^Benachrichtigungen/ }).click()
    await expect(page.getByText(/^Freigabe erbeten von/).first()).toBeVisible()
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: 'Menü' }).click()
    await expect(page.getByRole('link', { name: 'Gästewünsche' })).toBeVisible()
    await context.setOffline(true)
    await page.reload()
    await expect(page.getByRole('heading', { name: 'Einstellungen' })).toBeVisible()
    await expect(page.locator('html')).toHaveAttribute('lang', 'de-DE')
  },
)

test(
  'with full storage, users can change the language and sign out',
  withServiceWorker,
  async ({ page, context, signIn }) => {
    await signIn('admin')
    await registerServiceWorker(page)
    const browser = await context.newCDPSession(page)
    await browser.send('Storage.overrideQuotaForOrigin', { origin: new URL(page.url()).origin, quotaSize: 1 })
    await page.addInitScript(() => {
      Storage.prototype.setItem = () => {
        throw new DOMException('full', 'QuotaExceededError')
      }
    })
    await page.evaluate(() => localStorage.removeItem('1readAhead'))
    await page.goto('/#!/settings')
    await page.reload()
    // Notified entries are prefetched only once, though they can't be stored.
    await page.waitForLoadState('networkidle')
    await page.getByRole('link', { name: 'Profile' }).click()
    await page.getByText('Language and app').click()
    await page.getByLabel('Language', { exact: true }).selectOption('Deutsch')
    await page.getByRole('button', { name: 'Save' }).click()
    await expect(page.getByRole('button', { name: 'Zurück' })).toBeVisible()
    await page.goto('/#!/logout')
    await signInHere(page, 'reception')
    await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
  },
)

test('single sign-on uses the identity provider, and a token in a link signs nobody in', async ({ page }) => {
  const logins: string[] = []
  page.on('request', request => request.url().endsWith('json-login') && logins.push(request.url()))
  await page.goto('/#!/?appToken=abc')
  await page.getByLabel('Name', { exact: true }).fill('headoffice')
  expect(logins).toEqual([])

  await page.keyboard.press('Enter')
  await page.waitForURL(/identity/)
  await page.goBack()
  await page.getByRole('button', { name: 'Continue' }).click()
  await expect(page.getByRole('alert')).toBeHidden()
  await page.waitForURL(/identity/)
  await page.getByLabel('Password').fill(password)
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
})

test('a forgotten password is replaced with the help of a link in an e-mail', async ({ page, hotel }) => {
  await page.goto('/')
  await page.getByRole('button', { name: 'Forgot password?' }).click()
  const request = page.getByRole('button', { name: 'Request new password' })
  await request.waitFor()
  await page.getByLabel('Name', { exact: true }).fill('external')
  await request.click()
  await expect(page.getByRole('status').filter({ hasText: 'the link is now on the server' })).toBeVisible()

  const mails = join(hotel.folder, 'mail')
  // The response doesn't wait for the mail: its delay would reveal which users exist.
  const link = () => {
    const [mail] = existsSync(mails) ? readdirSync(mails) : []
    return (mail && /http\S+newPassword\S+/.exec(readFileSync(join(mails, mail), 'utf8'))?.[0]) ?? ''
  }
  await expect.poll(link).not.toBe('')
  await page.goto(link())
  for (const field of await page.locator('input[type=password]').all()) await field.fill('a new one for me')
  await page.keyboard.press('Enter')
  await page.getByRole('link', { name: 'To the app' }).click()
  await page.getByLabel('Name', { exact: true }).fill('external')
  await page.keyboard.press('Enter')
  await page.getByLabel('Password', { exact: true }).fill('a new one for me')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
})
