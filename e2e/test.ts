import { expect, test as base, type Page } from '@playwright/test'
import type { LoginAnswer } from '../api/account/session.ts'
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { DatabaseSync } from 'node:sqlite'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ahead, moveDate } from './clock.ts'
import { startProxy } from './proxy.ts'
import { password, startHost } from './server.ts'

export { expect } from '@playwright/test'
export { password }

interface Hotel {
  address: string
  /** Its data folder. */
  folder: string
  /** Changes its database, for what no screen does. */
  sql(text: string): void
  /** Starts again at the same address and on the same data. */
  restart(settings?: Record<string, string>): Promise<void>
  stop(): Promise<void>
}

export interface Options {
  /** For tests of the account: most others find the session on the device, as people do on most days. */
  signsInByHand: boolean
}

interface Fixtures extends Options {
  hotel: Hotel
  /** Opens the app, on its start page or at another path, such as `/repair`. */
  signIn: (name: string, path?: string, page?: Page) => Promise<void>
}

/** Each round of trials takes another way. */
export const lateSeed = Number(process.env.LATE_SEED ?? 7)

/** For a test that opens the app without a network. */
export const keptApp = { tag: '@kept-app' }

export const appIsKept = (page: Page) => page.waitForFunction(() => navigator.serviceWorker.ready.then(() => true))

/** What the app does by itself, but only a while after the first login. */
export async function keepAppNow(page: Page) {
  await page.evaluate(() => navigator.serviceWorker.register('/sw.js').then(() => undefined))
  await appIsKept(page)
}

async function typePassword(page: Page, name: string) {
  await page.goto('/')
  await page.getByLabel('Name', { exact: true }).fill(name)
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Login' }).click()
  await page.getByRole('heading', { name: 'Home' }).waitFor()
}

async function leaveSession(page: Page, username: string, address: string) {
  const reply = await fetch(`${address}/user/json-login`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ username, password }),
  })
  const { user, sessionID, xsrf_token } = (await reply.json()) as LoginAnswer
  // Any page of the same address has the same store.
  await page.goto('/img/logo.svg')
  await page.evaluate(settings => localStorage.setItem('settings', JSON.stringify(settings)), {
    stay_logged_in: true,
    user,
    sessionID,
    xsrf_token,
  })
}

/** Every test has a hotel of its own, which it may turn upside down. */
export const test = base.extend<Fixtures, { host: ReturnType<typeof startHost> }>({
  browser: [
    async ({ browser }, use) => {
      browser.on('context', context => void context.addInitScript(moveDate, ahead))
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

  signsInByHand: [false, { option: true }],

  hotel: async ({ host }, use) => {
    const folder = mkdtempSync(join(tmpdir(), 'hotel-'))
    cpSync(process.env.SEED!, folder, { recursive: true })
    const proxy = await startProxy(lateSeed, lateSeed % 2 === 0)
    const { address } = proxy
    const start = async (settings = {}) => proxy.leadTo(await host.open(folder, { PUBLIC_URL: address, ...settings }))
    async function stop() {
      proxy.leadTo()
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
    proxy.stop()
    rmSync(folder, { recursive: true, force: true })
  },
  /** A browser keeps the app only for the tests that need it. */
  // eslint-disable-next-line no-empty-pattern
  serviceWorkers: async ({}, use, { tags }) => use(tags.includes(keptApp.tag) ? 'allow' : 'block'),
  /** The app tells so of an error that nothing in it has expected. */
  context: async ({ context, browser }, use) => {
    const errors: string[] = []
    context.on('dialog', async dialog => {
      if (dialog.message().startsWith('Fehlermeldung')) errors.push(dialog.message())
      await (dialog.type() === 'beforeunload' ? dialog.accept() : dialog.dismiss())
    })
    await use(context)
    // Those of other people would go on in the worker's next tests.
    for (const other of browser.contexts()) if (other !== context) await other.close()
    expect(errors).toEqual([])
  },
  baseURL: async ({ hotel }, use) => use(hotel.address),

  signIn: async ({ page: own, hotel, signsInByHand }, use) => {
    await use(async (name, path = '/', page = own) => {
      await (signsInByHand ? typePassword : leaveSession)(page, name, hotel.address)
      // By hand she is there already.
      if (path !== '/' || !signsInByHand) await page.goto(`/#!${path}`)
      if (path === '/') await page.getByRole('heading', { name: 'Home' }).waitFor()
    })
  },
})
