import type { Page } from '@playwright/test'
import type { BoardExport, DashboardModuleSettings, SettingsOf } from '../api/dashboard/records.ts'
import { asking } from './asking.ts'
import { median, repeat, signIn, slowPage, type Hotel, type Row } from './harness.ts'

const chart = (type: string, options: object) =>
  ({ moduleType: 'statistics', config: { type: `${type}-statistic-module`, options } }) as DashboardModuleSettings
const list = (config: SettingsOf<'list'>['config']) =>
  ({ moduleType: 'list', config, columnOptions: [['title'], ['recipients'], ['state']] }) as DashboardModuleSettings
const own = (settings: object) => settings as DashboardModuleSettings

const repairs = { tmType: 'REPAIR', range: '30', includeDoneInTimespan: true }
const requests = { ...repairs, tmType: 'GUEST' }

/** Twelve modules, among them each that asks for much. */
const columns = [
  [
    chart('housekeeping-work', { type: 'work', routineType: 'housekeeping' }),
    chart('create-done', requests),
    own({ moduleType: 'memorized', config: { type: 'memorized' } }),
  ],
  [
    chart('type-count', { ...repairs, type: 'location', diagramType: 'bar' }),
    list({ type: 'tasks', dateRange: 'custom', customDateRange: { from: -180, to: 'now' }, state: 'expired' }),
    chart('create-done', { ...repairs, groupBy: 'auto' }),
    chart('create-hours', repairs),
    list({ type: 'repair', showDone: 1, sort: 'createTimeDesc' }),
  ],
  [
    own({ moduleType: 'currentAppointments', config: { calendars: [] } }),
    chart('priority-count', repairs),
    chart('tm-states', { tmType: 'GUEST' }),
    chart('housekeeping-work-time', { groupBy: 'auto', routineType: 'housekeeping' }),
  ],
]
const count = columns.flat().length

/** From the tap on, until the frame stands and until all has come, in milliseconds. */
const openBoard = (page: Page) =>
  page.evaluate(
    count =>
      new Promise<{ frame: number; all: number }>(done => {
        const start = performance.now()
        let frame = 0
        const drawn = (step: () => void) => requestAnimationFrame(() => setTimeout(step))
        const passed = () => performance.now() - start
        const observer = new MutationObserver(look)
        function look() {
          const main = document.querySelector('main:has(.board), main:has([aria-busy])')
          if (main && !frame) {
            frame = -1
            drawn(() => (frame = passed()))
          }
          const modules = document.querySelectorAll('[data-module] section')
          if (modules.length < count || document.querySelector('[data-module] [aria-busy=true]')) return
          observer.disconnect()
          drawn(() => done({ frame, all: passed() }))
        }
        observer.observe(document.body, { subtree: true, childList: true, attributes: true })
        location.hash = '#!/dashboard'
      }),
    count,
  )

/** Opens the board and comes back to it, five times. Also tells how often something was asked for that had been already. */
async function openAgainAndAgain(page: Page) {
  const asked: string[] = []
  page.on('request', request => asked.push(`${request.url()} ${request.postData()}`))
  async function leave() {
    await page.waitForLoadState('networkidle')
    await page.evaluate(() => void (location.hash = '#!/settings'))
    await page.getByRole('heading', { name: 'Settings' }).waitFor()
  }
  const times = await repeat(5, async () => {
    await page.goto('about:blank')
    await page.goto('/#!/settings')
    await leave()
    asked.length = 0
    const { frame, all } = await openBoard(page)
    const again = asked.length - new Set(asked).size
    await leave()
    const { frame: back } = await openBoard(page)
    return { frame, all, again, back }
  })
  return (name: keyof (typeof times)[number]) => median(times.map(time => time[name]))
}

/** Somebody who looks after sixty houses opens the board that she looks at each morning. */
export async function board(hotel: Hotel): Promise<Row[]> {
  const { ask } = await asking(hotel.address, 'admin')
  const dashboardJson: BoardExport = { boardType: 'mobileAppBoard', columns }
  await ask('POST', 'dashboard/importDashboard', { dashboardJson })

  const visitor = await hotel.newVisitor()
  await signIn(visitor, 'admin')
  const onPhone = await openAgainAndAgain(await slowPage(visitor))
  const desk = await visitor.newPage()
  await desk.setViewportSize({ width: 1280, height: 800 })
  const atDesk = await openAgainAndAgain(desk)
  await visitor.close()
  return [
    { what: 'The frame of a board, on a slow phone', measured: onPhone('frame'), wanted: 100, unit: 'ms' },
    { what: 'The same when one comes back to it', measured: onPhone('back'), wanted: 100, unit: 'ms' },
    { what: 'Its twelve modules are filled, at a desk', measured: atDesk('all'), wanted: 1000, unit: 'ms' },
    { what: 'Requests that they send twice', measured: atDesk('again'), wanted: 0, unit: '' },
  ]
}
