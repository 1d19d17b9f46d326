import { afterEach, expect, test, vi } from 'vitest'
import { addNode, type TreeName } from '../../core/org/trees.ts'
import { grantAccess } from '../../core/org/memberRights.ts'
import { ann, ben, cem, dora } from '../../tasks/fixture.ts'
import { at, lostAndFound, createNewYearHotel } from './fixture.ts'

afterEach(() => void vi.useRealTimers())

const days = { minDate: '31.12.2026', maxDate: '02.01.2027' }
const seconds = { start: at('31 0:00'), end: at('2 23:59') }

async function createChartHotel() {
  const hotel = await createNewYearHotel()
  const { db, entry, goTo } = hotel
  const plant = (tree: TreeName, name: string, parentID: number | null) =>
    addNode(db, { tree, quorlID: 1, parentID, name, createTime: 1 })
  const house = plant('locations', 'Seaview', null)
  const floor = plant('locations', 'First floor', house)
  const room = plant('locations', '101', floor)
  const things = plant('tmToolType_lostAndFound', 'Things', null)
  const umbrella = plant('tmToolType_lostAndFound', 'Umbrella', things)
  const colours = plant('tmToolType_colour', 'Colours', null)
  const red = plant('tmToolType_colour', 'Red', colours)
  const colour = (value: object) => ({ basicData: { additionalFields: [{ name: 'colour', value: [value] }] } })

  const high = { priority: 'high' as const }
  // Entries before, during and after the requested days.
  await entry('30 22:10', 'REPAIR', { '31 8:00': 'do' }, { basicData: { ...high, locationID: room } })
  await entry('31 9:00', 'REPAIR', { '31 9:30': 'do' }, { basicData: { ...high, locationID: room } })
  await entry('31 22:30', 'REPAIR', { '1 0:30': 'do' }, { basicData: { locationID: floor, isPublic: 0 } })
  await entry('1 9:05', 'REPAIR', { '4 9:05': 'do' }, { basicData: { ...high, location: 'Behind the bar' } })
  await entry('2 9:50', 'REPAIR', { '2 10:00': 'process' }, { basicData: { location: 'Behind the bar ' } })
  await entry('3 9:00', 'REPAIR', {}, { basicData: { locationID: house } })
  const { eventID } = await entry('2 11:00', 'REPAIR')
  db.run("UPDATE taskDays SET secondaryState = 'spareParts' WHERE eventID = ?", Number(eventID))

  await entry('1 9:00', 'LOSTANDFOUND', {}, { basicData: { categoryID: umbrella, ...colour({ ID: red }).basicData } })
  await entry(
    '1 9:00',
    'LOSTANDFOUND',
    {},
    { basicData: { category: 'Glove', ...colour({ freetext: 'Lilac' }).basicData } },
  )
  goTo('10 9:00')
  const chart = (path: string, body: object = {}, userID: number = ann) =>
    hotel.call(userID, `tmStatistic/${path}`, { type: 'REPAIR', ...body })
  return { ...hotel, chart, nodes: { house, floor, room, umbrella, things, red, colours } }
}

test('counts entries by the day on which they were done, or only those that were created in the period', async () => {
  const { chart } = await createChartHotel()
  const included = { includeDoneInTimespan: true }
  const created = { '31.12.2026': 2, '01.01.2027': 1, '02.01.2027': 2 }
  const cases: [path: string, body: object, answer: object][] = [
    [
      'getCompareCountForDoneTasks',
      { ...seconds, ...included, groupBy: 'Day' },
      { statsCreated: created, statsDone: { '31.12.2026': 2, '01.01.2027': 1 } },
    ],
    [
      'getCompareCountForDoneTasks',
      { ...seconds, groupBy: 'day' },
      { statsCreated: created, statsDone: { '31.12.2026': 2, '01.01.2027': 1 } },
    ],
    [
      'getCompareCountForDoneTasks',
      { ...included, groupBy: 'week' },
      { statsCreated: { '53.2026': 7 }, statsDone: { '53.2026': 3, '1.2027': 1 } },
    ],
    [
      'getCompareCountForDoneTasks',
      { ...included, groupBy: 'month' },
      { statsCreated: { '12.2026': 3, '01.2027': 4 }, statsDone: { '12.2026': 2, '01.2027': 2 } },
    ],
    [
      'getCompareCountForDoneTasks',
      { ...seconds, groupBy: 'year' },
      { statsCreated: { 2026: 2, 2027: 3 }, statsDone: { 2026: 2, 2027: 1 } },
    ],
    [
      'createDoneHoursOfDay',
      { ...days, ...included },
      { statsCreated: { '09': 3, 11: 1, 22: 1 }, statsDone: { '00': 1, '08': 1, '09': 1 } },
    ],
    ['createHoursExport', days, { stats: { '09': 3, 11: 1, 22: 1 } }],
    ['doneByTime', days, { stats: { '00': 1, '09': 2 } }],
    [
      'repairsByPriority',
      days,
      {
        res: [
          { Priorität: 'high', Anzahl: 2, 'Anzahl erledigt': 2, 'Stunden bis erledigt': 36.3 },
          { Priorität: 'normal', Anzahl: 3, 'Anzahl erledigt': 1, 'Stunden bis erledigt': 2 },
        ],
      },
    ],
    [
      'repairsByPriority',
      { ...included, minDate: '03.01.2027' },
      {
        res: [
          { Priorität: 'high', Anzahl: 0, 'Anzahl erledigt': 1, 'Stunden bis erledigt': 72 },
          { Priorität: 'normal', Anzahl: 1, 'Anzahl erledigt': 0, 'Stunden bis erledigt': '' },
        ],
      },
    ],
  ]
  for (const [path, body, answer] of cases)
    expect(await chart(path, body), `${path} ${JSON.stringify(body)}`).toEqual({ success: true, ...answer })

  const percents = async (body: object) =>
    (await chart('doneTimePercent', body)).doneAfterTime.map((row: { donePercent: number }) => row.donePercent)
  expect(await percents(days)).toEqual([20, 40, 40, 40, 40, 40, 60, 60, 60])
  // Six entries: one was created earlier, but done in the period. Another one was done only after it.
  expect(await percents({ ...days, ...included })).toEqual([17, 33, 33, 33, 50, 50, 50, 50, 50])
  expect(await percents({ minDate: '05.01.2027' })).toEqual([])

  const states = async (body: object) => {
    const { data, center } = await chart('getTmStates', body)
    return [center, Object.fromEntries(data.map((row: { state: string; value: number }) => [row.state, row.value]))]
  }
  expect(await states(seconds)).toEqual(['5', { inProgress: 1, inProcess: 1, done: 3 }])
  expect(await states({ ...seconds, hideDone: true })).toEqual(['2', { inProgress: 1, inProcess: 1 }])
})

test('counts entries by tree node, and free text separately', async () => {
  const { chart, nodes, call } = await createChartHotel()
  const { house, floor, room, umbrella, things, red, colours } = nodes
  const found = { type: 'LOSTANDFOUND' }
  const cases: [path: string, body: object, rows: [ID: number | '', count: number, name: string][]][] = [
    [
      'locationCountExport',
      days,
      [
        [house, 2, 'Seaview'],
        ['', 1, ''],
        [room, 1, '101'],
        [floor, 1, 'First floor'],
      ],
    ],
    ['manualLocationsExport', days, [['', 2, 'Behind the bar']]],
    [
      'treeCountExport',
      found,
      [
        [things, 1, 'Things'],
        [umbrella, 1, 'Umbrella'],
      ],
    ],
    ['manualTreesExport', found, [['', 1, 'Glove']]],
    [
      'treeCountExport',
      { ...found, treeKey: 'colour' },
      [
        [colours, 1, 'Colours'],
        [red, 1, 'Red'],
      ],
    ],
    ['manualTreesExport', { ...found, treeKey: 'colour' }, [['', 1, 'Lilac']]],
    ['typeCountExport', { type: 'GUEST' }, []],
  ]
  for (const [path, body, rows] of cases) {
    const { res } = await chart(path, body)
    const read = res.map((row: Record<string, unknown>) => [row.ID, row.Anzahl, row.Ort ?? row.Typ])
    expect(read, `${path} ${JSON.stringify(body)}`).toEqual(rows)
  }
  // The user isn't a member of the hotel, so the response has its tree, without branches that have no entries.
  const { tree } = await chart('locationCountExport', days)
  expect(tree).toEqual({
    1: {
      ID: house,
      name: 'Seaview',
      children: [{ ID: floor, name: 'First floor', children: [{ ID: room, name: '101', children: [] }] }],
    },
  })
  const file = { quorlID: 1, ...days, type: 'location', itemType: 'REPAIR', format: 'csv' }
  expect((await call(ann, 'tmExport/manualTypesExport', file)).csv).toContain('"Behind the bar",2')
})

test('the lists that charts link to contain the counted entries', async () => {
  const { chart, titles, nodes } = await createChartHotel()
  const body = { ...days, includeDoneInTimespan: true }
  const sum = (counts: Record<string, number>) => Object.values(counts).reduce((all, one) => all + one, 0)
  const { statsCreated, statsDone } = await chart('createDoneHoursOfDay', body)
  const { statsDone: ofCreated } = await chart('createDoneHoursOfDay', days)
  const [high] = (await chart('repairsByPriority', body)).res
  const { data } = await chart('getTmStates', seconds)
  const place = (await chart('locationCountExport', days)).res.find(({ Ort }: { Ort: string }) => Ort === '101')

  const done = { state: 'done', includeDoneInTimespan: 'true' }
  const ofHigh = { priorityMin: 'high', priorityMax: 'high' }
  const cases: [metric: number, filters: object][] = [
    [sum(statsCreated), { showDone: 1 }],
    [sum(statsDone), done],
    [sum(ofCreated), { state: 'done' }],
    [high.Anzahl, { showDone: 1, ...ofHigh }],
    [high['Anzahl erledigt'], { ...done, ...ofHigh }],
    [place.Anzahl, { showDone: 1, locationID: nodes.room }],
    ...data.map(({ state, value }: { state: string; value: number }) => [value, { state, sort: 'newestState' }]),
  ]
  const period = { quorlID: 1, parkingState: 'normal', periodStart: days.minDate, periodEnd: days.maxDate }
  for (const [metric, filters] of cases) {
    expect(metric).toBeGreaterThan(0)
    expect(await titles(ann, { ...period, ...filters }, 'tasks2/repairs.json'), JSON.stringify(filters)).toHaveLength(
      metric,
    )
  }
})

test('counts only entries of tools whose metrics the user may see', async () => {
  const { chart, db } = await createChartHotel()
  const all = { groupBy: 'year', type: undefined }
  expect((await chart('getCompareCountForDoneTasks', all)).statsCreated).toEqual({ 2026: 3, 2027: 6 })
  expect(await chart('getCompareCountForDoneTasks', all, ben)).toMatchObject({ error: expect.any(String) })
  db.insert('rights', { quorlID: 1, groupID: 3, module: lostAndFound.accessedType, action: 'statistic' })
  expect((await chart('getCompareCountForDoneTasks', all, ben)).statsCreated).toEqual({ 2027: 2 })
  expect(await chart('createHoursExport', {}, ben)).toMatchObject({ error: expect.any(String) })
  expect(await chart('createHoursExport', { quorlID: 2 }, ben)).toMatchObject({ error: expect.any(String) })
})

test('a metric equals the length of the list that it links to, plus the private entries', async () => {
  const { db, call, chart, nodes } = await createChartHotel()
  grantAccess(db, 1, null, { repair: ['statistic'] })
  const asked = { quorlID: 1, showDone: 1, parkingState: 'normal', periodStart: days.minDate, periodEnd: days.maxDate }
  const listed = async (more: object = {}) => {
    const { events } = await call(dora, 'tasks2/repairs.json', { ...asked, ...more })
    const { count } = await chart('unreadableCount', { ...asked, ...more }, dora)
    return [events.length, count]
  }
  expect(await listed()).toEqual([4, 1])
  expect(await listed({ locationID: nodes.floor })).toEqual([1, 1])
  expect(await listed({ locationID: nodes.floor, nodeOnly: 1 })).toEqual([0, 1])
  expect(await listed({ state: 'done', includeDoneInTimespan: 1 })).toEqual([2, 1])
  expect(await chart('unreadableCount', asked, cem)).toHaveProperty('error')
})
