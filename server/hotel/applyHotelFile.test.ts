import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import writeExcelFile from 'write-excel-file/node'
import { createApp } from '../app.ts'
import { readChecklist, saveChecklist } from '../checklists/checklists.ts'
import { isMainAdmin } from '../core/org/rights.ts'
import { toUnixTime } from '../core/time/localTime.ts'
import { secondsPerDay, secondsPerHour } from '../core/time/time.ts'
import { setRoomStatus } from '../operations/steps/roomStatus.ts'
import { applyStep } from '../operations/steps/applyStep.ts'
import { todayIn } from '../operations/works/days.ts'
import { planDay, planToday } from '../operations/planning/planDay.ts'
import { noonOf } from '../operations/planning/distributeWorks.ts'
import { plannedCountsOf } from '../operations/works/quorlDays.ts'
import { findWork, worksOfDay, type UnitRow } from '../operations/works/rows.ts'
import { readSettings } from '../settings.ts'
import { taskSeriesKind } from '../tasks/changing/series.ts'
import { addDueOccurrences } from '../tasks/series/addOccurrences.ts'
import { openTaskHotel } from '../tasks/fixture.ts'
import { temporaryFolder } from '../testing/fixture.ts'
import { connectedGroups } from '../account/profile/memberships.ts'
import { createFirstQuorl } from './firstQuorl.ts'
import { applyHotelFile } from './applyHotelFile.ts'
import { importHotels } from './importHotels.ts'

afterEach(() => void vi.useRealTimers())

async function createEmptyHotel() {
  const DATA_DIR = temporaryFolder()
  const settings = readSettings({ DATA_DIR, DEMO: 'none', LOG_LEVEL: 'silent' })
  const app = await createApp(settings)
  onTestFinished(() => app.close())
  await createFirstQuorl(app.db, settings)
  const { db } = app
  const summaries: unknown[] = []
  const names = (sql: string) => db.all<{ name: string }>(sql).map(({ name }) => name)
  return {
    app,
    db,
    /** Imports a hotel file with these rows, and returns the mistakes in it. */
    async read(...rows: string[]) {
      const file = join(DATA_DIR, 'hotel.csv')
      writeFileSync(file, rows.join('\n'))
      const [{ mistakes = [], news } = {}] = await importHotels(app, file)
      summaries.push(news)
      return mistakes
    },
    summaries,
    join(login: string, group: string) {
      const userID = db.insert('users', { login, name: login, homequorlID: 1, lastChange: 1 })
      db.insert('memberships', { quorlID: 1, userID })
      db.run('INSERT INTO groupMembers SELECT ID, ? FROM groups WHERE name = ?', userID, group)
      return userID
    },
    /** Returns today's work as texts with the room, the type of work and the assignee. */
    worksToday() {
      while (planToday(db));
      return worksOfDay(db, 1, 'housekeeping', todayIn(db, 1)).map(
        ({ unitID, routineType, userID }) =>
          `${db.get<{ name: string }>('SELECT name FROM workUnits WHERE ID = ?', unitID)!.name} ${routineType} ${userID}`,
      )
    },
    groups: () => names('SELECT name FROM groups WHERE isPublic != 0 ORDER BY ID'),
    sections: () => names('SELECT name FROM workSections ORDER BY ID'),
    places: () => names("SELECT name FROM treeNodes WHERE tree = 'locations' AND parentID IS NOT NULL ORDER BY ID"),
  }
}

const groups = ['Group;May do;Rooms;Credits a day', 'Maids;rooms;clean;20', 'Porters;Front office;;']
const heads = 'Floor;Number;Kind'

test('the example file creates a hotel with 80 rooms', async () => {
  const { app, db, places } = await createEmptyHotel()
  expect(await importHotels(app, fileURLToPath(new URL('../../docs/hotel.xlsx', import.meta.url)))).toMatchObject([
    { news: ['Groups: 9 added', 'Rooms and places: 86 added'] },
  ])
  expect(places()).toContain('Boiler room')
  expect(db.get("SELECT count(*) AS rooms FROM workUnits WHERE roomType = 'room'")).toEqual({ rooms: 80 })
})

test('groups and rooms can be in separate sheets, with their columns in any order', async () => {
  const { app, groups: groupNames, places } = await createEmptyHotel()
  const file = join(app.settings.dataDir, 'hotel.xlsx')
  const read = async (number: string | number | { value: Date; type: DateConstructor; format: string }) => {
    const sheets = {
      Notes: [['Floor by floor'], ['We clean from the top']],
      Groups: groups.map(row => row.split(';')),
      Rooms: [
        ['Kind', 'Number', 'Floor'],
        ['Double', number, '1'],
        ['Suite', 102, 1],
      ],
    }
    const written = Object.entries(sheets).map(([sheet, data]) => ({ sheet, data }))
    await writeExcelFile(written).toFile(file)
    return (await importHotels(app, file))[0]!
  }
  expect(await read('101')).toMatchObject({ news: ['Groups: 2 added', 'Rooms and places: 2 added'] })
  expect(groupNames()).toEqual(['Maids', 'Porters'])
  expect(places()).toEqual(['1', '101', '102'])
  // The spreadsheet has turned the room number 1/2 into a date.
  const { mistakes } = await read({ value: new Date('2026-01-02'), type: Date, format: 'd\\-mmm' })
  expect(mistakes).toEqual([expect.stringMatching(/^Row 2 of "Rooms": .* date/)])
})

test('rooms and groups follow their file, and new members of a group get rooms', async () => {
  const { db, read, join, worksToday, groups: groupNames, places } = await createEmptyHotel()
  expect(await read(...groups, '', heads, '1;101;Double', '1;102;Double', '1;1O3;Double', '1;Store;')).toEqual([])
  expect(groupNames()).toEqual(['Maids', 'Porters'])
  expect(worksToday()).toEqual(['101 housekeeping null', '102 housekeeping null', '1O3 housekeeping null'])

  const eva = join('eva', 'Maids')
  join('tom', 'Porters')
  expect(worksToday()).toEqual([`101 housekeeping ${eva}`, `102 housekeeping ${eva}`, '1O3 housekeeping null'])
  const [first] = worksOfDay(db, 1, 'housekeeping', todayIn(db, 1))
  applyStep(db, findWork(db, first!.ID)!, 'in_progress', eva)

  // 101 is removed, 102 becomes a suite on another floor, and 103 was misspelt.
  const changed = [heads, '2;102;Suite', '1;103;Double', '1;Store;']
  expect(await read(...groups, 'Ladies;rooms;inspect;50', ...changed)).toEqual([])
  expect(places()).toEqual(['1', '101', '102', 'Store', '2', '103'])
  expect(worksToday().sort()).toEqual([
    `101 housekeeping ${eva}`,
    `102 housekeeping ${eva}`,
    '102 inspection null',
    '103 housekeeping null',
    '103 inspection null',
  ])
  expect(db.get("SELECT credits FROM works JOIN workUnits ON unitID = workUnits.ID WHERE name = '102'")).toEqual({
    credits: 16,
  })

  // Eva's group was replaced, but she is still in the old one. Nobody inspects any more, though Ida is still in her
  // group.
  join('ida', 'Ladies')
  expect(await read('Group;May do;Rooms;Credits a day', 'Cleaners;rooms;clean;90')).toEqual([])
  expect(groupNames()).toEqual(['Maids', 'Porters', 'Ladies', 'Cleaners'])
  expect(worksToday().join()).not.toContain('inspection')

  // 101 is added again on the same day, and keeps its state. Months later it may have been rebuilt, so it is dirty.
  const state = () => db.get("SELECT housekeepingStatus AS is101 FROM workUnits WHERE name = '101'")
  db.run("UPDATE workUnits SET housekeepingStatus = 'inspected'")
  expect(await read(...changed, '1;101;Suite')).toEqual([])
  expect(state()).toEqual({ is101: 'inspected' })
  expect(await read(...changed)).toEqual([])
  vi.setSystemTime(Date.now() + 70 * 24 * secondsPerHour * 1000)
  worksToday()
  expect(await read(...changed, '1;101;Suite')).toEqual([])
  expect(state()).toEqual({ is101: 'dirty' })
})

test('renamed rooms and groups keep their data, and the file sets name, time zone and language', async () => {
  const { db, read, summaries, groups: groupNames, places, join } = await createEmptyHotel()
  await read(
    'Hotel;Villa Anna',
    'Time zone;europe/berlin',
    'Language;German',
    ...groups,
    heads,
    '1;104;Double',
    '1;105;Double',
  )
  const eva = join('eva', 'Maids')
  expect(db.get('SELECT name, timezone, language FROM quorls')).toEqual({
    name: 'Villa Anna',
    timezone: 'Europe/Berlin',
    language: 'de_DE.utf8.stavora',
  })
  expect(db.all("SELECT name FROM treeNodes WHERE parentID IS NULL AND name = 'My hotel'")).toEqual([])

  const renamed = [
    'Group;Formerly;May do;Rooms;Credits a day',
    'Floor staff;Maids;rooms;clean;20',
    'Porters;;Front office;;',
  ]
  const rooms = ['Floor;Number;Formerly;Kind', '1;104A;104;Double', '1;104;103;Suite']
  expect(await read(...renamed, ...rooms)).toEqual([])
  expect(await read(...renamed, ...rooms)).toEqual([])
  expect(groupNames()).toEqual(['Floor staff', 'Porters'])
  expect(db.get('SELECT name FROM groups JOIN groupMembers ON groupID = ID WHERE userID = ?', eva)).toEqual({
    name: 'Floor staff',
  })
  expect(places()).toEqual(['1', '104A', '104'])
  expect(summaries.slice(1)).toEqual([['Groups: 1 changed', 'Rooms and places: 1 added, 1 changed, 1 removed'], []])
})

// Seven o’clock in Tokyo is on the previous day in UTC.
test.for([7, 12])('daily tasks at %i o’clock keep their hour when the time zone is corrected', async hours => {
  const { app, create } = await openTaskHotel()
  const { db } = app
  db.run("UPDATE quorls SET timezone = 'UTC'")
  const start = toUnixTime({ day: todayIn(db, 1) + 1, seconds: hours * secondsPerHour }, 'Asia/Tokyo')
  const { taskID } = await create('Count the cash', { timeOptions: { start: `@${start}`, repeatType: 'daily' } })
  applyHotelFile(app, 1, { settings: { timezone: 'Asia/Tokyo' }, groups: [], places: [] })
  vi.setSystemTime((start + 9 * secondsPerDay) * 1000)
  while (addDueOccurrences(db, taskSeriesKind));
  const days = db.all<{ deadline: number }>('SELECT deadline FROM taskDays WHERE taskID = ?', Number(taskID))
  expect(days.map(({ deadline }) => (deadline - start) / secondsPerDay)).toEqual([...days.keys()])
  expect(days.length).toBeGreaterThan(40)
})

test('renumbered rooms keep their data', async () => {
  const { db, read, places } = await createEmptyHotel()
  const header = 'Floor;Number;Formerly;Kind'
  await read(header, '1;101;;Double', '1;102;;Double', '1;103;;Double')
  const { ID } = db.get<{ ID: number }>("SELECT ID FROM treeNodes WHERE name = '103'")!
  const location = [{ type: 'category' as const, ID, name: '1 > 103' }]
  const walk = saveChecklist(db, 1, null, {
    quorlID: 1,
    quests: [{ questType: 'checkpoint', response: 'none', meta: { location } }],
  })
  const moved = [header, '1;101;;Suite', '1;102;101;Double', '1;103;102;Double', '1;104;103;Double']
  expect(await read(...moved)).toEqual([])
  expect(await read(...moved)).toEqual([])
  expect(places()).toEqual(['1', '102', '103', '104', '101'])
  expect(readChecklist(db, walk.ID)!.quests[0]!.meta.location).toMatchObject([{ name: '1 > 104' }])

  // 101 and 102 were merged into one room.
  const merged = [header, '1;101;;Suite', '1;102;103;Double', '1;103;104;Double']
  expect(await read(...merged)).toContainEqual(expect.stringMatching(/^There is a 102 already/))
  expect(await read(...merged, '1;Old 102;102;')).toEqual([])
  expect(places()).toEqual(['1', 'Old 102', '102', '103', '101'])
  expect(db.all("SELECT 1 FROM workUnits WHERE name = '102'")).toHaveLength(1)

  // A single room gets the number of a removed one.
  const single = [header, '1;102;;Double', '1;101;103;Double']
  expect(await read(...single)).toContainEqual(expect.stringMatching(/^There is a 101 already/))
  expect(await read(...single, '1;Old 101;101;')).toEqual([])
  expect(places()).toEqual(['1', '102', '101', 'Old 101'])

  // Two rooms swap their numbers.
  const exchanged = [header, '1;102;101;Double', '1;101;102;Double']
  expect(await read(...exchanged)).toContainEqual(expect.stringMatching(/two starts: 102, 101$/))
  expect(await read(header, '1;New 102;101;Double', '1;New 101;102;Double')).toEqual([])
  expect(await read(header, '1;102;New 102;Double', '1;101;New 101;Double')).toEqual([])
  expect(places()).toEqual(['1', '101', '102'])

  // There was no 103 that could have become 104.
  expect(await read(header, '1;103;102;Double', '1;104;103;Double')).toEqual([])
  expect(places()).toEqual(['1', '103', '104'])
})

test('a renamed floor is recognized by its rooms', async () => {
  const { read, places, sections } = await createEmptyHotel()
  await read(heads, 'Floor 1;101;Double', 'Floor 1;102;Double', 'Floor 2;201;Double')
  await read(heads, 'Floor 2;101;Double', 'Floor 2;102;Double', 'Floor 3;201;Double')
  expect([places(), sections()]).toEqual([
    ['Floor 2', '101', '102', 'Floor 3', '201'],
    ['Floor 2', 'Floor 3'],
  ])
  // A floor stays if only some of its rooms have moved.
  await read(heads, 'Floor 2;101;Double', 'Annex;102;Double', 'Floor 3;201;Double')
  expect(sections()).toEqual(['Floor 2', 'Floor 3', 'Annex'])
})

test('a renamed room type keeps its minibars and labels', async () => {
  const { db, read } = await createEmptyHotel()
  await read(...groups, heads, '1;101;Duoble', '1;102;Suite')
  const [double] = db.all<{ ID: number }>("SELECT ID FROM roomTypes WHERE flavour = 'housekeeping' ORDER BY ID")
  const typeID = db.insert('minibarTypes', { quorlID: 1, title: 'Minibar' })
  db.insert('minibarRooms', { typeID, roomTypeID: double!.ID })
  db.insert('workLabels', {
    quorlID: 1,
    flavour: 'housekeeping',
    name: 'Windows',
    color: '#ff7777',
    activationStatus: 'activated',
    roomTypes: JSON.stringify([double!.ID]),
  })
  const equipped = () =>
    db.all(`SELECT workUnits.name, title FROM workUnits JOIN roomTypeUnits ON unitID = workUnits.ID
      JOIN minibarRooms USING (roomTypeID) JOIN minibarTypes ON minibarTypes.ID = typeID
      WHERE roomTypeID IN (SELECT value FROM workLabels, json_each(roomTypes))`)
  await read(...groups, heads, '1;101;Double', '1;102;Suite')
  expect(equipped()).toEqual([{ name: '101', title: 'Minibar' }])
  // A room that changes its type gets the minibars and labels of the new type, and a common area has none.
  await read(...groups, heads, '1;102;Double', '1;101;Suite')
  expect(equipped()).toEqual([{ name: '102', title: 'Minibar' }])
  await read(...groups, heads, '1;102;Common area', '1;101;Suite')
  expect(equipped()).toEqual([])
})

test('other hotels cannot add members to a group once it has the permissions of the management', async () => {
  const { db, read } = await createEmptyHotel()
  await read(...groups)
  await read(groups[0]!, 'Maids;management;;', 'Porters;Front office;;')
  expect(db.all('SELECT name, isOpen FROM groups WHERE isPublic = 1')).toEqual([
    { name: 'Maids', isOpen: 0 },
    { name: 'Porters', isOpen: 1 },
  ])
})

test('without a reservation system, each guest room is cleaned every day', async () => {
  const { db, read, join, worksToday } = await createEmptyHotel()
  await read(...groups, 'Ladies;rooms;inspect;50', heads, '1;101;Double', '1;102;Double', '1;Lobby;Common area')
  const eva = join('eva', 'Maids')
  const morning = worksToday()
  const today = todayIn(db, 1)
  expect(morning).toContain(`101 housekeeping ${eva}`)
  const rooms = db.all<UnitRow>("SELECT * FROM workUnits WHERE roomType = 'room'")
  setRoomStatus(db, rooms, 'inspected', eva)

  planDay(db, 1, 'housekeeping', today + 1)
  expect(worksOfDay(db, 1, 'housekeeping', today + 1)).toHaveLength(morning.length)
  vi.setSystemTime(noonOf(db, 1, today + 1) * 1000)
  expect(worksToday()).toEqual(morning)
  expect(plannedCountsOf(db, 1, today + 1)).toMatchObject({ checkoutsToClean: 2, previousToClean: 0 })
  // 102 was not used, so Eva has time for the lobby.
  setRoomStatus(db, rooms.slice(1), 'inspected', 1)
  while (planToday(db));
  const open = db.all(
    "SELECT name, userID FROM works JOIN workUnits ON workUnits.ID = unitID WHERE day = ? AND status = 'open' ORDER BY name",
    today + 1,
  )
  expect(open).toEqual(['101', 'Lobby'].map(name => ({ name, userID: eva })))
})

test('mistakes are reported with their rows, and nothing changes', async () => {
  const { read, places } = await createEmptyHotel()
  expect(await read(heads, '1;101;Double')).toEqual([])
  const mistakes = await read(
    'Time zone;Berlin',
    'Language;Klingon',
    'Group;May do;Rooms;Credits a day',
    'Maids;cleaning;clean;many',
    'Admin;office;sweep;',
    '',
    heads,
    '1;201;Double',
    ';202;Double',
    '1;;Double',
    '2;201;',
    'Floor;Nummer;Kind',
  )
  expect(mistakes).toEqual([
    'Row 1: "Berlin" is no time zone such as Europe/Berlin',
    expect.stringMatching(/^Row 2: "Klingon" is none of Bosnian, .*German, .*Simplified Chinese/),
    'Row 4: "cleaning" is none of management, frontOffice, rooms, food, technics, outside, office',
    'Row 4: how many credits a day does one of Maids clean? A departure counts 10',
    'Row 5: a group can’t be called Admin',
    'Row 5: "sweep" is neither clean nor inspect',
    'Row 9: on which floor is 202?',
    'Row 10: the room or place has neither number nor name',
    'Row 11: 201 stands in row 8 already',
    'Row 12: here the columns floor, number, kind are needed; number is missing',
  ])
  expect(places()).toEqual(['1', '101'])
  expect(await read('a;b')).toHaveLength(1)
})

test('each file of a folder is a hotel, and one administrator can add users to all of them', async () => {
  const { app, db } = await createEmptyHotel()
  const folder = temporaryFolder()
  const read = async (files: Record<string, string[]>) => {
    for (const [file, rows] of Object.entries(files)) writeFileSync(join(folder, file), rows.join('\n'))
    return (await importHotels(app, folder)).map(({ news, mistakes }) => news ?? mistakes)
  }
  const rooms = [...groups, heads, '1;101;Double']
  const anna = ['Hotel;Anna', 'Stays;guests.csv', ...rooms]
  // A mistake in one file doesn't affect other hotels, and the list of stays beside it isn't read as a hotel file.
  const first = {
    'anna.csv': ['Colour;blue', ...anna],
    'berg.csv': ['Hotel;Berg', 'Time zone;Asia/Tokyo', ...rooms],
    'guests.csv': ['Room;Arrival;Departure'],
    '~$anna.xlsx': ['open in Excel'],
  }
  expect(await read(first)).toEqual([
    ['Row 1: "blue" is no colour such as #0b6b62'],
    ['A new hotel', 'Above the tables: time zone changed', 'Groups: 2 added', 'Rooms and places: 1 added'],
  ])
  const more = {
    'anna.csv': anna,
    'office.csv': ['Hotel;Office', 'Kind;Head office', groups[0]!, 'Finance;office;;', heads, '1;101;Double'],
  }
  expect(await read(more)).toEqual([
    [expect.stringContaining('hotel, stays'), 'Groups: 2 added', 'Rooms and places: 1 added'],
    [],
    ['A head office has no rooms and places'],
  ])
  more['office.csv'].splice(-2)
  expect(await read(more)).toEqual([[], [], ['A new hotel', 'Groups: 1 added']])
  expect(await read({})).toEqual([[], [], []])

  const quorls = db.all(
    `SELECT name, timezone = 'Asia/Tokyo' AS isInTokyo, products LIKE '%"housekeeping"%' AS hasRooms,
       (SELECT count(*) FROM workUnits WHERE quorlID = quorls.ID) AS rooms
     FROM quorls ORDER BY ID`,
  )
  expect(quorls).toEqual([
    { name: 'Anna', isInTokyo: 0, hasRooms: 1, rooms: 1 },
    { name: 'Berg', isInTokyo: 1, hasRooms: 1, rooms: 1 },
    { name: 'Office', isInTokyo: 0, hasRooms: 0, rooms: 0 },
  ])
  expect([1, 2, 3].map(quorlID => isMainAdmin(db, 1, quorlID))).toEqual([true, true, true])
  expect(connectedGroups(db, 1, 1).map(({ name, isOpen }) => [name, isOpen])).toEqual([
    ['Maids', 1],
    ['Porters', 1],
    ['Finance', 1],
  ])
})
