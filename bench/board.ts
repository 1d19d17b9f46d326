import type { Page } from '@playwright/test'
import type { BoardExport, DashboardModuleSettings, SettingsOf } from '../api/dashboard/records.ts'
import { signInClient } from './client.ts'
import { median, repeat, signIn, slowPage, type Hotel, type Row } from './harness.ts'

const chart = (type: string, options: object) =>
  ({ moduleType: 'statistics', config: { type: `${type}-statistic-module`, options } }) as DashboardModuleSettings
const list = (config: SettingsOf<'list'>['config']) =>
  ({ moduleType: 'list', config, columnOptions: [['title'], ['recipients'], ['state']] }) as DashboardModuleSettings
const moduleSettings = (settings: object) => settings as DashboardModuleSettings

const repairs = { tmType: 'REPAIR', range: '30', includeDoneInTimespan: true }
const requests = { ...repairs, tmType: 'GUEST' }

/** Twelve modules, including all types that send expensive requests. */
const columns = [
  [
    chart('housekeeping-work', { type: 'work', routineType: 'housekeeping' }),
    chart('create-done', requests),
    moduleSettings({ moduleType: 'memorized', config: { type: 'memorized' } }),
  ],
  [
    chart('type-count', { ...repairs, type: 'location', diagramType: 'bar' }),
    list({ type: 'tasks', dateRange: 'custom', customDateRange: { from: -180, to: 'now' }, state: 'expired' }),
    chart('create-done', { ...repairs, groupBy: 'auto' }),
    chart('create-hours', repairs),
    list({ type: 'repair', showDone: 1, sort: 'createTimeDesc' }),
  ],
  [
    moduleSettings({ moduleType: 'currentAppointments', config: { calendars: [] } }),
    chart('priority-count', repairs),
    chart('tm-states', { tmType: 'GUEST' }),
    chart('housekeeping-work-time', { groupBy: 'auto', routineType: 'housekeeping' }),
  ],
]
const count = columns.flat().length

/** Opens the dashboard. Returns the milliseconds until its frame is rendered, and until all modules are filled. */
const timeBoard = (page: Page) =>
  page.evaluate(
    count =>
      new Promise<{ frame: number; all: number }>(resolve => {
        const startTime = performance.now()
        const elapsedTime = () => performance.now() - startTime
        const afterRendering = (callback: () => void) => requestAnimationFrame(() => setTimeout(callback))
        let hasFrame = false
        let frame = 0
        const observer = new MutationObserver(checkProgress)
        function checkProgress() {
          if (!hasFrame && document.querySelector('main:has(.board), main:has([aria-busy])')) {
            hasFrame = true
            afterRendering(() => (frame = elapsedTime()))
          }
          const modules = document.querySelectorAll('[data-module] section')
          const isLoading = document.querySelector('[data-module] [aria-busy=true]')
          if (modules.length < count || isLoading) return
          observer.disconnect()
          afterRendering(() => resolve({ frame, all: elapsedTime() }))
        }
        observer.observe(document.body, { subtree: true, childList: true, attributes: true })
        location.hash = '#!/dashboard'
      }),
    count,
  )

/** Opens the dashboard and returns to it, five times. Also counts requests that are sent twice. */
async function timeOpening(page: Page) {
  const sentRequests: string[] = []
  page.on('request', request => sentRequests.push(`${request.url()} ${request.postData()}`))
  async function leave() {
    await page.waitForLoadState('networkidle')
    await page.evaluate(() => void (location.hash = '#!/settings'))
    await page.getByRole('heading', { name: 'Settings' }).waitFor()
  }
  const times = await repeat(5, async () => {
    await page.goto('about:blank')
    await page.goto('/#!/settings')
    await leave()
    sentRequests.length = 0
    const { frame, all } = await timeBoard(page)
    const again = sentRequests.length - new Set(sentRequests).size
    await leave()
    const { frame: back } = await timeBoard(page)
    return { frame, all, again, back }
  })
  return (name: keyof (typeof times)[number]) => median(times.map(time => time[name]))
}

/** Measures how fast the dashboard opens for a user who manages sixty hotels. */
export async function board(hotel: Hotel): Promise<Row[]> {
  const { timeRequest } = await signInClient(hotel.address, 'admin')
  const dashboardJson: BoardExport = { boardType: 'mobileAppBoard', columns }
  await timeRequest('POST', 'dashboard/importDashboard', { dashboardJson })

  const visitor = await hotel.newBrowserProfile()
  await signIn(visitor, 'admin')
  const onPhone = await timeOpening(await slowPage(visitor))
  const desk = await visitor.newPage()
  await desk.setViewportSize({ width: 1280, height: 800 })
  const atDesk = await timeOpening(desk)
  await visitor.close()
  return [
    { what: 'Frame of a dashboard, on a slow phone', measured: onPhone('frame'), limit: 100, unit: 'ms' },
    { what: 'Frame after returning to it, on a slow phone', measured: onPhone('back'), limit: 100, unit: 'ms' },
    { what: 'All twelve modules, on a desktop', measured: atDesk('all'), limit: 1000, unit: 'ms' },
    { what: 'Requests that the modules send twice', measured: atDesk('again'), limit: 0, unit: '' },
  ]
}
