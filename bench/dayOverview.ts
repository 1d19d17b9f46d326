import type { Page } from '@playwright/test'
import type { WorkListAnswer } from '../api/operations/works/records.ts'
import { signInClient } from './client.ts'
import { median, openHotel, repeat, signIn, slowPage, type Row } from './harness.ts'
import { fillLargeHotel } from './largeHotel.ts'
import { slowestTap, watchTaps } from './taps.ts'

const overview = '/#!/housekeeping/overview?overviewType=sections'

/**
 * Measures the six requests of the overview one after the other, then in two parallel rounds, as the app sends them.
 */
async function answers(address: string): Promise<Row[]> {
  const { timeRequest, headers } = await signInClient(address, 'manager')
  const day = new Intl.DateTimeFormat('de', { day: '2-digit', month: '2-digit', year: 'numeric' }).format()
  const quorl = { quorlID: 1 }
  const works = { ...quorl, day, basicSettingsType: 'housekeeping' }
  const answer = await fetch(`${address}/housekeeping/works.json`, {
    method: 'POST',
    headers,
    body: JSON.stringify(works),
  })
  const { workList } = (await answer.json()) as WorkListAnswer
  const users = [...new Set(workList.map(({ userID }) => userID))].filter(Boolean)
  const rounds: [string, object][][] = [
    [
      ['housekeeping/works.json', works],
      ['housekeeping/workUnits.json', quorl],
      ['housekeeping/workSections.json', quorl],
      ['housekeeping/settingGroup/getAll', quorl],
    ],
    [
      ['housekeeping/workStatusChange.json', { ...quorl, startTime: day, count: 'all', sort: 'time_ASC' }],
      ['workTime/workTimeAll.json', { ...quorl, startTime: day, endTime: day, users }],
    ],
  ]
  const singleTimes: number[] = []
  for (const [path, body] of rounds.flat()) {
    const times = await repeat(20, () => timeRequest('POST', path, body))
    singleTimes.push(median(times))
  }
  const totalTimes = await repeat(20, async () => {
    const startTime = performance.now()
    for (const round of rounds) await Promise.all(round.map(([path, body]) => timeRequest('POST', path, body)))
    return performance.now() - startTime
  })
  return [
    { what: 'A day of 600 rooms, slowest response', measured: Math.max(...singleTimes), limit: 50, unit: 'ms' },
    { what: 'All six responses together', measured: median(totalTimes), limit: 150, unit: 'ms' },
  ]
}

/**
 * Stores when the page was last rendered and ready for a tap. Changes to the bar above it don't count, since it also
 * shows other requests.
 */
function watchRendering() {
  const state = { renderTime: 0 }
  const observer = new MutationObserver(changes => {
    const isInScreen = ({ target }: MutationRecord) => {
      const element = target instanceof Element ? target : target.parentElement
      return element?.closest('main')
    }
    if (!changes.some(isInScreen)) return
    requestAnimationFrame(() => setTimeout(() => (state.renderTime = performance.now())))
  })
  observer.observe(document, { subtree: true, childList: true, characterData: true })
  Object.assign(window, { state })
}

/** Returns the time from the last response until the rooms are rendered. */
async function timeRendering(page: Page): Promise<number> {
  await page.goto('about:blank')
  await page.goto(overview)
  await page.locator('[data-room]').first().waitFor()
  await page.waitForLoadState('networkidle')
  return page.evaluate(() => {
    const requests = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
    const roomRequests = requests.filter(({ name }) => /work\w+\.json/i.test(name))
    const lastResponse = Math.max(...roomRequests.map(({ responseEnd }) => responseEnd))
    const { state } = window as unknown as { state: { renderTime: number } }
    return state.renderTime - lastResponse
  })
}

async function tapAround(page: Page) {
  const tap = async (role: 'button' | 'tab', name: string | RegExp) => {
    await page.waitForTimeout(400)
    await page.getByRole(role, { name }).first().click()
  }
  for (const state of [/^Inspected:/, /^Inspected:/, /in progress:/i, /in progress:/i]) await tap('button', state)
  await tap('tab', 'Rooms compact')
  await tap('tab', 'Sections')
  await tap('tab', 'User work')
  await tap('button', /Cleaning/)
  await tap('button', /to go/)
  await page.waitForTimeout(400)
}

/** Measures the pages that a supervisor uses in a hotel with 600 rooms. */
export async function dayOverview(): Promise<Row[]> {
  const hotel = await openHotel(fillLargeHotel)
  try {
    const rows = await answers(hotel.address)
    const visitor = await hotel.newBrowserProfile()
    await signIn(visitor, 'manager')
    const page = await slowPage(visitor)
    await page.addInitScript(watchRendering)
    await page.addInitScript(watchTaps)
    const times = await repeat(5, () => timeRendering(page))
    await tapAround(page)
    return [
      ...rows,
      { what: 'Rendering the rooms, on a slow phone', measured: median(times), limit: 300, unit: 'ms' },
      { what: 'The slowest tap on that page', measured: await slowestTap(page), limit: 100, unit: 'ms' },
    ]
  } finally {
    await hotel.close()
  }
}
