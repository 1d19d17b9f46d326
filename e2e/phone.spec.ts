import type { BrowserContext, Page } from '@playwright/test'
import type { PushPayload } from '../api/entries/notifications.ts'
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { prepareZXingModule, writeBarcode } from 'zxing-wasm/writer'
import { expectAccessible } from './accessibility.ts'
import { fullBrowser } from './browsers.ts'
import { expect, registerServiceWorker, test } from './test.ts'

test.use({ launchOptions: fullBrowser, serviceWorkers: 'allow' })

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/**
 * Mocks the push service of the browser vendor, which tests can't reach. The rest of the browser's push API is real.
 */
async function enablePush(context: BrowserContext) {
  await context.grantPermissions(['notifications'])
  await context.addInitScript(() => {
    const encoded = (bytes: ArrayBuffer) =>
      btoa(String.fromCharCode(...new Uint8Array(bytes)))
        .replaceAll('+', '-')
        .replaceAll('/', '_')
        .replaceAll('=', '')
    const subscribe = async ({ applicationServerKey }: { applicationServerKey: string }) => {
      const { publicKey } = await crypto.subtle.generateKey({ name: 'ECDH', namedCurve: 'P-256' }, true, ['deriveBits'])
      const p256dh = encoded(await crypto.subtle.exportKey('raw', publicKey))
      const endpoint = `https://push.example/${applicationServerKey.length}`
      sessionStorage.setItem(
        'subscription',
        JSON.stringify({ endpoint, keys: { p256dh, auth: 'AAAAAAAAAAAAAAAAAAAAAA' } }),
      )
      return getSubscription()
    }
    const getSubscription = async () => {
      const text = sessionStorage.getItem('subscription')
      return (
        text && {
          options: {},
          toJSON: () => JSON.parse(text),
          unsubscribe: async () => sessionStorage.removeItem('subscription'),
        }
      )
    }
    Object.assign(PushManager.prototype, { subscribe, getSubscription })
  })
}

/** Makes the browser wake the app's service worker with a push message, and waits until the open page knows of it. */
async function sendPush(page: Page, message: PushPayload) {
  const browser = await page.context().newCDPSession(page)
  const registrationId = await new Promise<string>(found => {
    browser.on('ServiceWorker.workerRegistrationUpdated', ({ registrations }) => {
      if (registrations[0]) found(registrations[0].registrationId)
    })
    void browser.send('ServiceWorker.enable')
  })
  const origin = new URL(page.url()).origin
  // Don't call `getNotifications()` while the browser is showing one: that makes the browser forget it.
  const pageMessage = await page.evaluateHandle(() => {
    const { serviceWorker } = navigator
    return { once: new Promise(heard => serviceWorker.addEventListener('message', heard, { once: true })) }
  })
  await browser.send('ServiceWorker.deliverPushMessage', { origin, registrationId, data: JSON.stringify(message) })
  await pageMessage.evaluate(({ once }) => once.then(() => undefined))
}

const shownNotifications = (page: Page) =>
  page
    .evaluate(async () => {
      const worker = await navigator.serviceWorker.ready
      return (await worker.getNotifications()).map(({ title, body }) => `${title}: ${body}`)
    })
    // This fails while the page is reloading.
    .catch(() => undefined)

/** Simulates a tap on the notification. */
async function tapNotification(page: Page) {
  const [worker] = page.context().serviceWorkers()
  await worker!.evaluate(`registration.getNotifications().then(([notification]) =>
    dispatchEvent(new NotificationEvent('notificationclick', { notification })))`)
}

test('a phone shows notifications until the user signs out; a tap opens the entry, also over a dialog', async ({
  page,
  context,
  hotel,
  signIn,
}) => {
  await enablePush(context)
  const isRegistered = page.waitForResponse(/registerMobileClient$/)
  await signIn('technician')
  expect(await (await isRegistered).json()).toEqual({ success: true, isValid: 1 })

  await page.goto('/#!/repair')
  await page.getByRole('link', { name: /Tap drips/ }).click()
  await page.waitForURL(/detail/)
  const [, taskID] = /detail\/(\d+)/.exec(page.url())!
  const lift = { itemType: 'repairEvent', itemID: Number(taskID), info: { taskID: Number(taskID), dayID: 0 } }
  const message = { ...lift, actionID: 1, title: 'Tap drips', text: 'Maya is waiting', tag: 'x', silent: false }

  await page.goto('/#!/settings/emailSettings')
  await page.getByRole('button', { name: 'Change' }).click()
  await sendPush(page, message)
  await expect.poll(() => shownNotifications(page)).toEqual(['Tap drips: Maya is waiting'])
  await tapNotification(page)
  await expect(page).toHaveURL(new RegExp(`detail/${taskID}`))
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect.poll(() => shownNotifications(page)).toEqual([])

  // If there is unsaved input, the app asks before it opens the notification.
  await page.goto('/#!/settings/emailSettings')
  await page.getByRole('button', { name: 'Change' }).click()
  await page.getByLabel('E-mail', { exact: true }).fill('karim@')
  await sendPush(page, message)
  await expect.poll(() => shownNotifications(page)).toHaveLength(1)
  await tapNotification(page)
  await page.getByRole('button', { name: 'Stay' }).click()
  await expect(page.getByLabel('E-mail', { exact: true })).toHaveValue('karim@')
  await expect.poll(() => shownNotifications(page)).toEqual([])
  await sendPush(page, message)
  await expect.poll(() => shownNotifications(page)).toHaveLength(1)
  await tapNotification(page)
  await page.getByRole('button', { name: 'Discard' }).click()
  await expect(page).toHaveURL(new RegExp(`detail/${taskID}`))
  await expect(page.getByRole('dialog')).toBeHidden()

  // Opening the entry in the app removes its notification from the phone.
  await page.goto('/#!/home')
  await sendPush(page, message)
  await expect.poll(() => shownNotifications(page)).toHaveLength(1)
  await page.goto(`/#!/repair/detail/${taskID}`)
  await expect.poll(() => shownNotifications(page)).toEqual([])

  // Starting the app removes the notifications that were read on another device.
  await sendPush(page, message)
  await expect.poll(() => shownNotifications(page)).toHaveLength(1)
  // Block the registration for push messages, as on a bad connection. It is still in progress when the user signs out.
  await page.route(/getSenderID$/, () => undefined)
  await page.reload()
  await expect.poll(() => shownNotifications(page)).toEqual([])

  await sendPush(page, message)
  await expect.poll(() => shownNotifications(page)).toHaveLength(1)
  await page.goto('/#!/logout')
  await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible()
  await expect.poll(() => shownNotifications(page)).toEqual([])
  await expect.poll(() => page.evaluate(() => sessionStorage.getItem('subscription')).catch(() => undefined)).toBeNull()
  hotel.sql(
    'CREATE TABLE nobody (left INTEGER CHECK (left = 0)) STRICT; INSERT INTO nobody SELECT count(*) FROM pushClients',
  )
})

test('a QR code with the address of a tag opens it, whether scanned in the app or by the phone', async ({
  hotel,
  signIn,
  browser,
}) => {
  const file = fileURLToPath(import.meta.resolve('zxing-wasm/writer/zxing_writer.wasm'))
  prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(file)).buffer } })
  const { svg } = await writeBarcode(`${hotel.address}/tag/pool`, { format: 'QRCode', scale: 8 })
  const phone = { isMobile: true, hasTouch: true, viewport: { width: 390, height: 780 } }
  const page = await browser.newPage({ ...phone, baseURL: hotel.address })
  await page.addInitScript(picture => {
    const devices = {
      enumerateDevices: async () => [{ kind: 'videoinput' }],
      async getUserMedia() {
        const image = new Image()
        image.src = `data:image/svg+xml,${encodeURIComponent(picture)}`
        await image.decode()
        const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 480 })
        const paper = canvas.getContext('2d')!
        setInterval(() => {
          paper.fillStyle = 'white'
          paper.fillRect(0, 0, 640, 480)
          paper.drawImage(image, 200, 120, 240, 240)
        }, 50)
        return canvas.captureStream()
      },
    }
    Object.defineProperty(navigator, 'mediaDevices', { value: devices })
  }, svg)
  await signIn('technician', '/search', page)
  await page.getByRole('button', { name: 'Scan QR' }).click()
  await expect(page).toHaveURL(/mobileTag\/brisq\/code\/pool$/)
  await page.goto('/tag/a%26b')
  await expect(page).toHaveURL(/#!\/mobileTag\/brisq\/code\/a%26b$/)
  await page.close()
})

test('a file shared from another app is added to the form that was being filled in', async ({
  page,
  context,
  signIn,
}) => {
  await signIn('technician')
  await registerServiceWorker(page)
  await page.waitForFunction(() => navigator.serviceWorker.controller !== null)
  await page.goto('/#!/tasks/create/1')
  await page.getByLabel('Title').fill('Oil below the boiler')
  // Simulates a user who shares a file from another app: the phone then submits a form like this one.
  async function share() {
    await page.evaluate(() => {
      document.body.innerHTML = `<form action="/share" method="post" enctype="multipart/form-data">
        <input type="file" name="files" /><button>Share</button></form>`
    })
    const file = { name: 'Öltank.txt', mimeType: 'text/plain', buffer: Buffer.from('full') }
    await page.locator('input').setInputFiles(file)
    await press(page, 'Share')
  }
  await share()
  await page.getByRole('button', { name: 'Continue with “Oil below the boiler”' }).click()
  await expect(page.getByLabel('Title')).toHaveValue('Oil below the boiler')
  await expect(page.getByText('Öltank.txt')).toBeVisible()
  await expect(page.getByRole('list', { name: 'Attachments' })).toBeVisible()

  const browser = await context.newCDPSession(page)
  await browser.send('Storage.overrideQuotaForOrigin', { origin: new URL(page.url()).origin, quotaSize: 1 })
  await share()
  await expect(page.getByRole('dialog', { name: 'Upload failed' })).toBeVisible()
})

test('an open app updates itself when the user moves to the next page', async ({ page, hotel, signIn }) => {
  const html = await (await fetch(hotel.address)).text()
  const fresh = /index\.html\?/
  await page.route(fresh, route =>
    route.fulfill({ contentType: 'text/html', body: html.replaceAll('/static/', '/static/new-') }),
  )
  await signIn('manager')
  await expect(page.getByText('A new version of this app is available.')).toBeVisible()
  await page.unroute(fresh)
  // The app doesn't reload while requests are in progress.
  await page.waitForLoadState('networkidle')
  await page.evaluate(() => Object.assign(window, { isOld: true }))
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('link', { name: 'Repairs' }).click()
  await expect.poll(() => page.evaluate(() => 'isOld' in window).catch(() => true)).toBe(false)
  await expect(page.getByRole('heading', { name: 'Repairs' })).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible()
})

test('if an NFC tag is required, a phone that cannot read any says so', async ({ page, hotel, signIn }) => {
  hotel.sql(`
    UPDATE checklists SET fixedOrder = 1 WHERE ID IN (SELECT checklistID FROM quests WHERE questType = 'checkpoint');
    UPDATE quests SET meta = json_set(meta, '$.nfcRequired', json('true'), '$.nfcID', '4:' || pos)
    WHERE questType = 'checkpoint';`)
  await signIn('technician', '/tasks?filter=all')
  await page
    .getByRole('link', { name: /Night round/ })
    .first()
    .click()
  await expect(page.getByText('This device can’t read NFC tags.').first()).toBeVisible()
  await expect(page.getByRole('button', { name: 'Scan NFC' })).toBeHidden()
})

test('a rejected setting changes back with an error; one whose response got lost is saved later', async ({
  page,
  hotel,
  signIn,
}) => {
  await signIn('reception', '/settings')
  await page.getByRole('link', { name: /^Push notifications/ }).click()
  const sound = page.getByRole('switch', { name: 'Sound' })
  const ideas = page.getByRole('switch', { name: 'Ideas' })
  await expectAccessible(page)
  await ideas.click()
  await expect(ideas).not.toBeChecked()
  await page.route('**/updatePushSettings', route => route.fulfill({ status: 500, body: '{}' }), { times: 1 })
  await sound.click()
  await press(page, 'OK')
  await expect(sound).toBeChecked()
  await hotel.stop()
  await sound.click()
  await expect(page.getByText('Still waiting for a response')).toBeVisible()
  const isSaved = page.waitForResponse(response => response.url().includes('updatePushSettings') && response.ok())
  // Restart with a mail server: without one, the email settings are hidden.
  await hotel.restart({ SMTP_URL: 'smtp://127.0.0.1:9', LOG_LEVEL: 'silent' })
  await isSaved
  await page.reload()
  await expect(sound).not.toBeChecked()
  await expect(ideas).not.toBeChecked()

  await page.goto('/#!/settings/emailSettings')
  await page.getByRole('switch', { name: /^Daily summary/ }).click()
  await press(page, 'Change')
  await page.getByLabel('E-mail', { exact: true }).fill('desk@hotel.example')
  await page.getByLabel('Confirm e-mail address').fill('desk@hotel.example')
  await press(page, 'Save')
  await expect(page.getByText('desk@hotel.example')).toBeVisible()
  await expectAccessible(page)
  await page.reload()
  await expect(page.getByText('desk@hotel.example')).toBeVisible()
  await expect(page.getByRole('switch', { name: /^Daily summary/ })).toBeChecked()
})

test('a blank tag gets a code and is linked to a machine; scanning it then leads to reports about that machine', async ({
  hotel,
  signIn,
  browser,
}) => {
  const phone = { isMobile: true, hasTouch: true, viewport: { width: 390, height: 780 } }
  const page = await browser.newPage({ ...phone, baseURL: hotel.address })
  await page.addInitScript(() => {
    let write: (() => void) | undefined
    class NDEFReader extends EventTarget {
      scan = async () =>
        window.addEventListener('tag', () =>
          write
            ? write()
            : this.dispatchEvent(
                Object.assign(new Event('reading'), { serialNumber: '04:07', message: { records: [] } }),
              ),
        )
      write = () => new Promise<void>(done => (write = done))
    }
    Object.assign(window, { NDEFReader })
  })
  const holdToTag = () => page.evaluate(() => void window.dispatchEvent(new Event('tag')))
  await signIn('technician', '/search', page)
  await press(page, 'Scan QR')
  await page.getByLabel('Code or address on the tag').waitFor()
  await holdToTag()
  await expect(page).toHaveURL(/mobileTag\/nfc\/code\/4%3A7$/)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expectAccessible(page)

  await press(page, 'With a new code')
  await page.getByText('Please hold your phone near the tag.').waitFor()
  await holdToTag()
  await expect(page).toHaveURL(/mobileTag\/brisq\/code\/\w{10}$/)
  const code = page.url().slice(-10)
  await press(page, 'Seaview Hotel')
  await press(page, 'Add an asset')
  await page.getByRole('dialog').getByLabel('Search').fill('pool pump')
  await page.getByRole('button', { name: /^Pool pump/ }).click()
  await expect(page.getByRole('heading', { name: 'Pool pump' })).toBeVisible()

  await page.goto('/#!/search')
  await page.getByRole('searchbox').fill(code.toLowerCase())
  await page.getByRole('searchbox').press('Enter')
  await expect(page.getByRole('heading', { name: 'Pool pump' })).toBeVisible()
  await press(page, 'Report')
  await press(page, 'Repair order')
  await expect(page.getByRole('button', { name: /Pool pump/ })).toBeVisible()
  await page.close()
})
