import { chromium, type BrowserContext, type Page } from '@playwright/test'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { password } from '../e2e/server.ts'
import { startServer } from './server.ts'

export interface Row {
  what: string
  measured: number
  /** The most that is still good. */
  wanted: number
  unit: 'ms' | 's' | 'kB' | ''
}

/** A group of 60 quorls and 5,000 people, or what `fill` puts into a data folder, and a browser to visit it with. */
export async function openHotel(fill?: (folder: string) => Promise<void>) {
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
  const folder = mkdtempSync(join(tmpdir(), 'hotel-bench-'))
  await fill?.(folder)
  const server = await startServer(folder, { DEMO: 'large' })
  return {
    address: server.address,
    folder,
    /** Somebody whose browser was never here before. */
    newVisitor: () => browser.newContext({ baseURL: server.address, viewport: { width: 390, height: 780 } }),
    async close() {
      await browser.close()
      await server.stop()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

export type Hotel = Awaited<ReturnType<typeof openHotel>>

/** Leaves the browser as it is between two days of work: session, lists and the app's own files are on the device. */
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

/** A page on an old phone: its processor is four times slower than the one here. */
export async function slowPage(visitor: BrowserContext): Promise<Page> {
  const page = await visitor.newPage()
  const devTools = await visitor.newCDPSession(page)
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  return page
}

/** Opens an address, and tells after how many milliseconds this text is drawn and a tap would be answered. */
export async function timeUntil(page: Page, text: string, path = '/'): Promise<number> {
  await page.goto(path, { waitUntil: 'commit' })
  return page.evaluate(
    text =>
      new Promise<number>(done => {
        const observer = new MutationObserver(look)
        function look() {
          if (!document.body?.textContent.includes(text)) return
          observer.disconnect()
          requestAnimationFrame(() => setTimeout(() => done(performance.now())))
        }
        observer.observe(document, { subtree: true, childList: true, characterData: true })
        look()
      }),
    text,
  )
}

export async function repeat<T>(times: number, run: () => Promise<T>): Promise<T[]> {
  const results: T[] = []
  while (results.length < times) results.push(await run())
  return results
}

export const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!
