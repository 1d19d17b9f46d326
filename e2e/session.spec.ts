import type { Page } from '@playwright/test'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { appIsKept, expect, keepAppNow, keptApp, password, test } from './test.ts'

test.use({ signsInByHand: true })

/** What a tab asks while another one signs out would end its session, too: here it asks only afterwards. */
async function holdBack(page: Page) {
  const { promise, resolve } = Promise.withResolvers<void>()
  await page.waitForLoadState('networkidle')
  await page.route('**/*', async route => {
    if (route.request().resourceType() === 'fetch') await promise
    await route.continue()
  })
  return resolve
}

/** Without opening the page anew. */
async function signInHere(page: Page, name: string) {
  await page.getByLabel('Name', { exact: true }).fill(name)
  await page.keyboard.press('Enter')
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
}

test('a wrong password says so and keeps the name; a reload keeps the session; a logout leaves nothing', async ({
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

test('without a network the app opens with what it knows, and says so', keptApp, async ({ page, hotel, signIn }) => {
  await signIn('housekeeping')
  await appIsKept(page)
  await hotel.stop()
  await page.reload()
  await expect(page.getByText('You are offline')).toBeVisible()
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('link', { name: 'Housekeeping' }).click()
  await expect(page.getByRole('heading', { name: 'Housekeeping', exact: true })).toBeVisible()

  await hotel.restart()
  await page.reload()
  await expect(page.getByRole('heading', { name: 'Housekeeping', exact: true })).toBeVisible()
  await expect(page.getByText('You are offline')).toBeHidden()
})

test('nothing moves under the thumb when the network goes, and the notice stays in sight', async ({ page, signIn }) => {
  await signIn('reception')
  await page.goto('#!/tasks')
  const row = page.getByRole('link', { name: /Count the cash/ }).last()
  await row.waitFor()
  const placeOf = async () => Math.round((await row.boundingBox())!.y)
  await page.waitForLoadState('networkidle')
  const place = await placeOf()
  await page.context().setOffline(true)
  await expect(page.getByText('You are offline')).toBeInViewport()
  expect(Math.abs((await placeOf()) - place)).toBeLessThan(2)
  await page.evaluate(() => window.scrollTo(0, 600))
  await expect(page.getByText('You are offline')).toBeInViewport()
})

test('a link that was opened while signed out is where one lands; back from there is the start page', async ({
  page,
}) => {
  await page.goto('/#!/news/detail/17?from=mail')
  await signInHere(page, 'reception')
  await expect(page).toHaveURL(/#!\/news\/detail\/17\?from=mail$/)
  await page.goto('/#!/nowhere/at/all')
  await expect(page).toHaveURL(/#!\/home$/)
})

test('a session that the server ended leads to the login screen and from there back', async ({ page, signIn }) => {
  // The server answers before the page is there.
  await page.route('**/PostDetail*.js', route =>
    new Promise(done => setTimeout(done, 1000)).then(() => route.continue()),
  )
  await signIn('manager', '/news/detail/1')
  // Also when the phone has lost one of the lists from which the app opens.
  for (const lost of ['nothing', 'group.json']) {
    await page.getByText('House rules for the staff car park').first().waitFor()
    await page.evaluate(lost => {
      const settings = JSON.parse(localStorage.getItem('settings')!)
      localStorage.setItem('settings', JSON.stringify({ ...settings, sessionID: 'gone' }))
      localStorage.removeItem(settings.user.ID + lost)
    }, lost)
    await page.reload()
    await expect(page.getByRole('alert')).toHaveText('Your session has ended. Please sign in again.')
    // Whoever finds the phone reads nothing of the hotel on it.
    expect(await page.evaluate(() => Object.keys(localStorage).filter(key => key.endsWith('.json')))).toEqual([])
    await signInHere(page, 'manager')
    await expect(page).toHaveURL(/#!\/news\/detail\/1$/)
  }
})

for (const [way, back] of [
  ['the button', (page: Page) => page.getByRole('button', { name: 'Back' }).click()],
  ['the phone’s own way back', (page: Page) => page.goBack()],
] as const) {
  test(`whose session ends while she writes finds back to her form, and out of it by ${way}`, async ({
    page,
    hotel,
    signIn,
  }) => {
    await signIn('manager')
    await page.goto('/#!/news/edit/1')
    const title = page.getByLabel('Title')
    await title.fill('Park in the yard')
    // Her own tap is to find out, not what is read meanwhile.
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

test('whose session has ended gets to the login on a slow line, too, whatever she does meanwhile', async ({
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
  // For this step the browser gives up the page that is on its way.
  await Promise.all([leaving(), page.goto('/#!/tasks')])
  goOn()
  await expect(page.getByRole('alert')).toContainText('Your session has ended')
  expect(await page.evaluate(() => sessionStorage.getItem('failures'))).toBeNull()
})

test('whose session ends while she writes feedback finds her words again', async ({ page, hotel, signIn }) => {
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

test('who signs in again in a second tab goes on in both', async ({ page, context, signIn }) => {
  await signIn('reception')
  const goOn = await holdBack(page)
  const second = await context.newPage()
  await second.goto('/#!/logout')
  await second.getByRole('button', { name: 'Continue' }).waitFor()
  await signIn('reception', '/', second)
  goOn()
  // Several requests at once are refused for the former session.
  await page.goto('/#!/search?q=room')
  await expect(page.getByRole('main').getByRole('link').first()).toBeVisible()
  await second.reload()
  await expect(second.getByRole('heading', { name: 'Home' })).toBeVisible()
})

test('who was signed out in one tab finds back there when she signs in again in another one', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('reception')
  // Her step is the first to hear of it.
  await page.waitForLoadState('networkidle')
  const second = await context.newPage()
  await second.goto('/#!/logout')
  await second.getByRole('button', { name: 'Continue' }).waitFor()
  await page.goto('/#!/news')
  await page.getByRole('button', { name: 'Continue' }).waitFor()
  await signIn('reception', '/', second)
  await expect(page.getByRole('heading', { name: 'News' })).toBeVisible()
})

test('another person in a second tab: the first one says so, and leaves her session alone', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('reception')
  const goOn = await holdBack(page)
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

test('the app speaks the language of her own hotel, which the login page names when the session has ended', async ({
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

test('every text follows a change of the language, without a reload', keptApp, async ({ page, context, signIn }) => {
  await signIn('admin')
  await keepAppNow(page)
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
})

test(
  'on a full phone one reads the app in another language, and signs out',
  keptApp,
  async ({ page, context, signIn }) => {
    await signIn('admin')
    await keepAppNow(page)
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
    // What is new was read once, and not again and again.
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

test('single sign-on logs in through the identity provider, and a token from a link logs nobody in', async ({
  page,
}) => {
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

test('who forgot the password chooses a new one by a link in a mail', async ({ page, hotel }) => {
  await page.goto('/')
  await page.getByRole('button', { name: 'Forgot password?' }).click()
  const request = page.getByRole('button', { name: 'Request new password' })
  await request.waitFor()
  await page.getByLabel('Name', { exact: true }).fill('external')
  await request.click()
  await expect(page.getByRole('status').filter({ hasText: 'the link is now on the server' })).toBeVisible()

  const mails = join(hotel.folder, 'mail')
  // The answer doesn't wait for the mail, or it would tell who is known.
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
