import { expect, test as base, type Page } from '@playwright/test'
import type { LoginAnswer } from '../api/account/session.ts'
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { DatabaseSync } from 'node:sqlite'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { clockOffsetSeconds, shiftDate } from './clock.ts'
import { startProxy } from './proxy.ts'
import { password, startHost } from './server.ts'

export { expect } from '@playwright/test'
export { password }

interface Hotel {
  address: string
  /** The data folder of the server. */
  folder: string
  /** Runs SQL on the database, for states that can't be reached through the app. */
  sql(text: string): void
  /** Starts the server again, at the same address and with the same data. */
  restart(settings?: Record<string, string>): Promise<void>
  stop(): Promise<void>
}

export interface Options {
  /** Whether `signIn` uses the login page, for tests of the account. Otherwise it puts a session on the device. */
  usesLoginPage: boolean
}

interface Fixtures extends Options {
  hotel: Hotel
  /** Opens the app as this user, on its start page or at another path, such as `/repair`. */
  signIn: (name: string, path?: string, page?: Page) => Promise<void>
}

/** Determines the random edits and delays. Each round of `npm run trials` has another seed. */
export const trialSeed = Number(process.env.LATE_SEED ?? 7)

/** Tag for tests that open the app offline, and therefore need the service worker. */
export const withServiceWorker = { tag: '@kept-app' }

export const waitForServiceWorker = (page: Page) =>
  page.waitForFunction(() => navigator.serviceWorker.ready.then(() => true))

/** Registers the service worker now. The app does so only a while after the first login. */
export async function registerServiceWorker(page: Page) {
  await page.evaluate(() => navigator.serviceWorker.register('/sw.js').then(() => undefined))
  await waitForServiceWorker(page)
}

async function signInWithPassword(page: Page, name: string) {
  await page.goto('/')
  await page.getByLabel('Name', { exact: true }).fill(name)
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Login' }).click()
  await page.getByRole('heading', { name: 'Home' }).waitFor()
}

async function storeSession(page: Page, username: string, address: string) {
  const reply = await fetch(`${address}/user/json-login`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ username, password }),
  })
  const { user, sessionID, xsrf_token } = (await reply.json()) as LoginAnswer
  // Store the session from a page that doesn't start the app. All pages of the same origin share their local storage.
  await page.goto('/img/logo.svg')
  await page.evaluate(settings => localStorage.setItem('settings', JSON.stringify(settings)), {
    stay_logged_in: true,
    user,
    sessionID,
    xsrf_token,
  })
}

/** Each test has a hotel of its own, which it can change at will. */
export const test = base.extend<Fixtures, { host: ReturnType<typeof startHost> }>({
  browser: [
    async ({ browser }, use) => {
      browser.on('context', context => void context.addInitScript(shiftDate, clockOffsetSeconds))
      await use(browser)
    },
    { scope: 'worker' },
  ],

  host: [
    // eslint-disable-next-line no-empty-pattern
    async ({}, use) => {
      const host = startHost()
      await use(host)
      host.end()
    },
    { scope: 'worker' },
  ],

  usesLoginPage: [false, { option: true }],

  hotel: async ({ host }, use, testInfo) => {
    const folder = mkdtempSync(join(tmpdir(), 'hotel-'))
    cpSync(process.env.SEED!, folder, { recursive: true })
    const proxy = await startProxy(trialSeed, trialSeed % 2 === 0)
    const { address } = proxy
    const start = async (settings = {}) =>
      proxy.forwardTo(await host.open(folder, { PUBLIC_URL: address, ...settings }))
    async function stop() {
      proxy.forwardTo()
      await host.close()
    }
    await start()
    await use({
      address,
      folder,
      sql(text) {
        const database = new DatabaseSync(join(folder, 'hotel.sqlite'), { timeout: 5000 })
        database.exec(text)
        database.close()
      },
      stop,
      restart: start,
    })
    await stop()
    if (testInfo.errors.length && proxy.slowRequests.length) {
      await testInfo.attach('slow requests', { body: proxy.slowRequests.join('\n') })
    }
    proxy.stop()
    rmSync(folder, { recursive: true, force: true })
  },
  /** Service workers are allowed only in the tests that need them. */
  // eslint-disable-next-line no-empty-pattern
  serviceWorkers: async ({}, use, { tags }) => use(tags.includes(withServiceWorker.tag) ? 'allow' : 'block'),
  /** Makes a test fail if the app reports an uncaught error, which it does in a dialog. */
  context: async ({ context, browser }, use) => {
    const errors: string[] = []
    context.on('dialog', async dialog => {
      if (dialog.message().startsWith('Fehlermeldung')) errors.push(dialog.message())
      await (dialog.type() === 'beforeunload' ? dialog.accept() : dialog.dismiss())
    })
    await use(context)
    // Close the pages of other users, which would otherwise stay open in the next tests of this worker.
    for (const otherContext of browser.contexts()) {
      if (otherContext !== context) await otherContext.close()
    }
    expect(errors).toEqual([])
  },
  baseURL: async ({ hotel }, use) => use(hotel.address),

  signIn: async ({ page: pageOfTest, hotel, usesLoginPage }, use) => {
    await use(async (name, path = '/', page = pageOfTest) => {
      if (usesLoginPage) await signInWithPassword(page, name)
      else await storeSession(page, name, hotel.address)
      // The login page has already opened the start page.
      if (path !== '/' || !usesLoginPage) await page.goto(`/#!${path}`)
      if (path === '/') await page.getByRole('heading', { name: 'Home' }).waitFor()
    })
  },
})
