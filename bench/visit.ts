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

/** How long somebody looks at a screen, in milliseconds: long enough for all that it asks for. */
const pause = 1000

const isAsked = (path: string) => !/^(assets|img|static|uploads|images)\/|^$|\.(js|css|svg|png|webmanifest)$/.test(path)

/** What the app asks while this person looks at every list and opens its first entry. */
export async function recordVisit(hotel: Hotel, name: string): Promise<Recorded[]> {
  const visitor = await hotel.newVisitor()
  await signIn(visitor, name)
  const page: Page = await visitor.newPage()
  const requests: Recorded[] = []
  page.on('request', request => {
    const path = request.url().replace(`${hotel.address}/`, '')
    if (!isAsked(path) || request.url().includes('#')) return
    const sent = request.postData()
    if (sent?.includes(password)) return
    requests.push({ method: request.method(), path, ...(sent && { body: JSON.parse(sent) as object }) })
  })
  for (const screen of screens) {
    await page.goto(`/#!${screen}`)
    await page.waitForTimeout(pause)
    await page.evaluate(() => document.querySelector<HTMLElement>('article a')?.click())
    await page.waitForTimeout(pause)
  }
  await visitor.close()
  return requests
}
