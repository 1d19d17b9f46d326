import type { Page } from '@playwright/test'
import { password } from '../e2e/server.ts'
import { signIn, type Hotel } from './harness.ts'

export interface Recorded {
  method: string
  path: string
  body?: object
}

const screens = [
  '/',
  '/tasks',
  '/repair',
  '/guest',
  '/news',
  '/ideas',
  '/handovers',
  '/user',
  '/memorized',
  '/settings',
]

/** Milliseconds on each page, enough for all of its requests. */
const pageMs = 1000

const isRequest = (path: string) =>
  !/^(assets|img|static|uploads|images)\/|^$|\.(js|css|svg|png|webmanifest)$/.test(path)

/** Returns the requests that the app sends while this user opens every list and its first entry. */
export async function recordVisit(hotel: Hotel, name: string): Promise<Recorded[]> {
  const visitor = await hotel.newBrowserProfile()
  await signIn(visitor, name)
  const page: Page = await visitor.newPage()
  const requests: Recorded[] = []
  page.on('request', request => {
    const path = request.url().replace(`${hotel.address}/`, '')
    if (!isRequest(path) || request.url().includes('#')) return
    const body = request.postData()
    // Leave out the sign-in.
    if (body?.includes(password)) return
    requests.push({ method: request.method(), path, body: body ? JSON.parse(body) : undefined })
  })
  for (const screen of screens) {
    await page.goto(`/#!${screen}`)
    await page.waitForTimeout(pageMs)
    await page.evaluate(() => document.querySelector<HTMLElement>('article a')?.click())
    await page.waitForTimeout(pageMs)
  }
  await visitor.close()
  return requests
}
