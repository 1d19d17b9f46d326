import { expect, test } from 'vitest'
import type {
  BoardExport,
  DashboardBoard,
  DashboardModule,
  DashboardModuleSettings,
} from '../../api/dashboard/records.ts'
import { createSharedCalendar } from '../tasks/calendar/calendars.ts'
import { openHotel } from '../testing/fixture.ts'

const [ann, ben] = [1, 2]
const boardType = 'mobileAppBoard'

/** Opens a hotel in which Ann may edit her dashboard and see all metrics, and Ben may do neither. */
async function createBoardHotel() {
  const { app, enter, get, post } = await openHotel()
  app.db.run(`UPDATE quorls SET products = '["dashboard", "analytics", "tasks2", "repairTool"]'`)
  const sessions = new Map([ann, ben].map(userID => [userID, enter(userID)]))
  const call = async (userID: number, path: string, body: object) => {
    const answer = await post(`/dashboard/${path}`, body, sessions.get(userID))
    return { status: answer.statusCode, ...answer.json() }
  }
  const board = async (userID: number): Promise<DashboardBoard> => call(userID, 'getDashboard', { boardType })
  return {
    app,
    call,
    get: async (userID: number, path: string) => (await get(`/dashboard/${path}`, sessions.get(userID))).json(),
    board,
    names: async (userID: number) => {
      const { modules, containers } = await board(userID)
      const nameOf = ({ settings: { config } }: DashboardModule) =>
        'options' in config ? `${config.options.tmType} ${config.type}` : 'type' in config ? config.type : ''
      return containers[0]!.settings.columns.map(IDs => IDs.map(one => nameOf(modules.find(({ ID }) => ID === one)!)))
    },
  }
}

const priorities = (more = {}) => ({
  moduleType: 'statistics',
  config: { type: 'priority-count-statistic-module', options: { tmType: 'REPAIR', range: '30', ...more } },
  columnOptions: [],
})

test('users start with a dashboard of what they may see, and can edit it', async () => {
  const { board, call, names } = await createBoardHotel()
  const places = ['REPAIR type-count-statistic-module', 'tasks']
  const first = [['memorized'], places, ['REPAIR priority-count-statistic-module']]
  expect(await names(ann)).toEqual(first)
  expect(await names(ben)).toEqual([['favored'], ['tasks'], []])

  const { modules, containers } = await board(ann)
  const [, byPlace, tasks] = modules.map(({ ID }) => ID)
  const made = await call(ann, 'editModule', { module: boardType, insertColumnIndex: 0, settings: priorities() })
  expect(made).toMatchObject({ status: 200, container: { ID: containers[0]!.ID } })
  // In another window, the module was at a different place, and its column was longer.
  const from = { fromContainer: 7, fromColumn: 2, fromPosition: 4, toContainer: 7 }
  await call(ann, 'moveModule', { movedModule: byPlace, ...from, toColumn: 0, toPosition: 9 })
  await call(ann, 'deleteModule', { moduleID: tasks })
  expect(await call(ann, 'deleteModule', { moduleID: tasks })).toMatchObject({ status: 404 })
  expect(await names(ann)).toEqual([
    ['memorized', 'REPAIR priority-count-statistic-module', 'REPAIR type-count-statistic-module'],
    [],
    ['REPAIR priority-count-statistic-module'],
  ])

  await call(ann, 'setupDefaultDashboard', { boardType })
  expect(await names(ann)).toEqual(first)
  // Another window still has the ID that the module had before the reset.
  expect(await call(ann, 'deleteModule', { moduleID: byPlace })).toMatchObject({ status: 200 })
})

test('modules that are no longer accessible keep their position', async () => {
  const { app, call, names } = await createBoardHotel()
  const order = async () => (await names(ann))[1]!.map(name => name.split(' ')[0])
  await call(ann, 'editModule', { module: boardType, insertColumnIndex: 1, settings: priorities() })
  const { modules } = await call(ann, 'getDashboard', { boardType })
  app.db.run(`UPDATE quorls SET products = '["dashboard", "analytics", "tasks2"]'`)
  expect(await order()).toEqual(['tasks'])
  const tasks = modules[2]!.ID
  await call(ann, 'moveModule', { movedModule: tasks, toColumn: 1, toPosition: 0 })
  app.db.run(`UPDATE quorls SET products = '["dashboard", "analytics", "tasks2", "repairTool"]'`)
  expect(await order()).toEqual(['REPAIR', 'REPAIR', 'tasks'])
})

test('options and height are changed separately, so that two windows do not overwrite each other', async () => {
  const { board, call, get } = await createBoardHotel()
  const { ID, settings } = (await board(ann)).modules[2]!
  await call(ann, 'editModuleHeight', { moduleID: ID, height: 400 })
  await call(ann, 'toggleAutoHeight', { moduleID: ID, autoHeight: false })
  const config = { ...settings.config, title: 'Mine', unheardOf: '<b>' }
  await call(ann, 'editModule', { moduleID: ID, settings: { ...settings, config } })
  const { module } = await get(ann, `getModule?moduleID=${ID}`)
  expect(module.settings.config).toEqual({ ...settings.config, title: 'Mine', height: 400, autoHeight: false })
})

test('users without the permission to edit can still choose calendars, and their dashboard follows their access', async () => {
  const { app, board, call, names } = await createBoardHotel()
  app.db.run(`UPDATE quorls SET products = '["dashboard", "calendar2"]'`)
  const calendars = [1, 2].map(quorlID => createSharedCalendar(app.db, { quorlID, name: 'House', color: '#fff' }))
  const [own, foreign] = calendars.map(String)
  const appointments = async () =>
    (await board(ben)).modules.find(({ settings }) => settings.moduleType === 'currentAppointments')!
  const choose = async (calendar: string) => {
    const { ID, settings } = await appointments()
    const { status } = await call(ben, 'editModule', {
      moduleID: ID,
      settings: { ...settings, config: { calendars: [calendar] } },
    })
    return status
  }
  expect(await choose(foreign!)).toBe(403)
  expect(await choose(own!)).toBe(200)
  app.db.run(`UPDATE quorls SET products = '["dashboard", "calendar2", "tasks2"]'`)
  expect(await names(ben)).toEqual([['favored'], ['tasks'], ['']])
  expect((await appointments()).settings.config).toEqual({ calendars: [own] })
})

test('a module of a hotel that is no longer accessible can still be changed', async () => {
  const { app, board, call } = await createBoardHotel()
  const { ID: moduleID } = (await board(ann)).modules[1]!
  const change = async (quorlID: number) =>
    (await call(ann, 'editModule', { moduleID, settings: priorities({ quorlID }) })).status
  expect(await change(99)).toBe(403)
  app.db.run('UPDATE boardModules SET settings = ? WHERE ID = ?', JSON.stringify(priorities({ quorlID: 99 })), moduleID)
  expect(await change(99)).toBe(200)
  expect(await change(98)).toBe(403)
})

test('rejects access to dashboards of other users, and to modules that the user may not see', async () => {
  const { board, call, get } = await createBoardHotel()
  const before = await board(ann)
  const [{ ID: moduleID, settings }, { ID: boardID }] = [before.modules[0]!, before.containers[0]!]
  const own = (await board(ben)).modules[0]!
  const place = { toColumn: 0, toPosition: 0 }
  const cases: [userID: number, path: string, body: object, status: number][] = [
    [ben, 'getDashboard', { ID: boardID }, 404],
    [ben, 'getModulesForContainer', { containerID: boardID }, 404],
    [ben, 'editModule', { moduleID, settings }, 404],
    [ben, 'deleteModule', { moduleID }, 404],
    [ben, 'moveModule', { movedModule: moduleID, ...place }, 404],
    [ben, 'importDashboard', { dashboardJson: {}, dashboardID: boardID }, 403],
    // Ben may not edit his own dashboard, either.
    [ben, 'deleteModule', { moduleID: own.ID }, 403],
    [ben, 'moveModule', { movedModule: own.ID, ...place }, 403],
    [ben, 'editModule', { module: boardType, settings: own.settings }, 403],
    [ben, 'setupDefaultDashboard', { boardType }, 403],
    [ann, 'editModule', { module: boardType, settings: priorities({ quorlID: 99 }) }, 403],
    [ann, 'editModule', { module: boardType, settings: priorities({ tmType: 'GUEST' }) }, 403],
    [ann, 'editModule', { module: boardType, settings: priorities({ range: 'soon' }) }, 400],
    [ann, 'editModule', { module: boardType, settings: { moduleType: 'constructor', config: {} } }, 400],
  ]
  for (const [userID, path, body, status] of cases) {
    expect([path, body, (await call(userID, path, body)).status]).toEqual([path, body, status])
  }
  expect(await get(ben, `getModule?moduleID=${moduleID}`)).toMatchObject({ success: false })
  expect(await board(ann)).toEqual(before)
})

test('imports an exported dashboard, and leaves out modules that the user may not see', async () => {
  const { app, call, names } = await createBoardHotel()
  app.db.run('DELETE FROM memberships WHERE userID = ? AND quorlID = 2', ann)
  const { dashboardExport }: { dashboardExport: BoardExport } = await call(ann, 'exportDashboard', { boardType })
  const unusable = [
    { moduleType: 'game', config: {} },
    priorities({ quorlID: 99 }),
    { moduleType: 'list', config: { type: 'tasks', groupID: 2 } },
  ] as DashboardModuleSettings[]
  const column = [...unusable, dashboardExport.columns[2]![0]!]
  const columns = [...dashboardExport.columns.with(0, column), column]
  const answer = await call(ann, 'importDashboard', { dashboardJson: { ...dashboardExport, columns } })
  expect(answer).toMatchObject({ success: true, leftOut: 7 })
  const importedNames = await names(ann)
  expect(importedNames[0]).toEqual(importedNames[2])

  for (const dashboardJson of [{}, { boardType, columns: [unusable] }, { boardType, columns: 'all' }]) {
    expect(await call(ann, 'importDashboard', { dashboardJson })).toMatchObject({ status: 400 })
  }
  expect(await names(ann)).toEqual(importedNames)
})

test('a dashboard that was edited in one hotel also has modules that only another hotel offers', async () => {
  const { app, enter, post } = await openHotel()
  app.db.run(`UPDATE quorls SET products = iif(ID = 2, '["dashboard", "announcements"]', '["dashboard"]')`)
  const typesIn = async (quorlID: number): Promise<string[]> => {
    const headers = { ...enter(ann), 'x-quorl': String(quorlID) }
    const { modules }: DashboardBoard = (await post('/dashboard/getDashboard', { boardType }, headers)).json()
    return modules.map(({ settings }) => settings.moduleType)
  }
  expect(await typesIn(1)).toEqual(['memorized'])
  const settings = { moduleType: 'memorized', config: { type: 'memorized' } }
  await post('/dashboard/editModule', { module: boardType, insertColumnIndex: 0, settings }, enter(ann))
  expect(await typesIn(1)).toEqual(['memorized', 'memorized'])
  expect(await typesIn(2)).toContain('announcements')
})
