import { chromium, type BrowserContext, type Page } from '@playwright/test'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { password } from '../e2e/server.ts'
import { startServer } from './server.ts'

export interface Row {
  what: string
  measured: number
  /** Highest value that still counts as good. */
  limit: number
  unit: 'ms' | 's' | 'kB' | ''
}

/** Starts a browser, and a server with a group of 60 hotels and 5,000 users, or with the data that `fill` creates. */
export async function openHotel(fill?: (folder: string) => Promise<void>) {
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
  const folder = mkdtempSync(join(tmpdir(), 'hotel-bench-'))
  await fill?.(folder)
  const server = await startServer(folder, { DEMO: 'large' })
  return {
    address: server.address,
    folder,
    /** Opens a new browser profile, with nothing stored. */
    newBrowserProfile: () => browser.newContext({ baseURL: server.address, viewport: { width: 390, height: 780 } }),
    async close() {
      await browser.close()
      await server.stop()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

export type Hotel = Awaited<ReturnType<typeof openHotel>>

/**
 * Signs in and waits until the session, lists and files of the app are stored, as on a device that is used every day.
 */
export async function signIn(visitor: BrowserContext, name: string) {
  const page = await visitor.newPage()
  await page.goto('/')
  await page.getByLabel('Name', { exact: true }).fill(name)
  await page.keyboard.press('Enter')
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Home' }).waitFor()
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => undefined))
  await page.waitForLoadState('networkidle')
  await page.close()
}

/** Opens a page as on an old phone, with a processor that is four times slower than the one here. */
export async function slowPage(visitor: BrowserContext): Promise<Page> {
  const page = await visitor.newPage()
  const devTools = await visitor.newCDPSession(page)
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  return page
}

/** Opens a page. Returns the milliseconds until the text is rendered and the page could respond to a tap. */
export async function timeUntil(page: Page, text: string, path = '/'): Promise<number> {
  await page.goto(path, { waitUntil: 'commit' })
  return page.evaluate(
    text =>
      new Promise<number>(resolve => {
        const observer = new MutationObserver(checkText)
        function checkText() {
          if (!document.body?.textContent.includes(text)) return
          observer.disconnect()
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now())))
        }
        observer.observe(document, { subtree: true, childList: true, characterData: true })
        checkText()
      }),
    text,
  )
}

/**
 * Opens a path, or taps the element with the selector `tap`. Returns the milliseconds until an element that matches
 * `selector` is rendered.
 */
export const timeUntilRendered = (page: Page, selector: string, action: { path: string } | { tap: string }) =>
  page.evaluate(
    ({ selector, action }) =>
      new Promise<number>(resolve => {
        const startTime = performance.now()
        const observer = new MutationObserver(() => {
          if (!document.querySelector(selector)) return
          observer.disconnect()
          requestAnimationFrame(() => {
            // This makes the browser calculate the layout now.
            document.body.getBoundingClientRect()
            resolve(performance.now() - startTime)
          })
        })
        observer.observe(document.body, { childList: true, subtree: true })
        if ('path' in action) location.hash = `#!${action.path}`
        else document.querySelector<HTMLElement>(action.tap)!.click()
      }),
    { selector, action },
  )

export async function repeat<T>(times: number, run: () => Promise<T>): Promise<T[]> {
  const results: T[] = []
  while (results.length < times) results.push(await run())
  return results
}

export const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!
