import { utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { formatDay } from '../../../api/time/days.ts'
import type { StayListState } from '../../../api/operations/works/pmsFields.ts'
import { createApp } from '../../app.ts'
import { localTime } from '../../core/time/localTime.ts'
import { secondsPerHour } from '../../core/time/time.ts'
import { createFirstQuorl } from '../../hotel/firstQuorl.ts'
import { importHotels } from '../../hotel/importHotels.ts'
import { readSettings } from '../../settings.ts'
import { temporaryFolder } from '../../testing/fixture.ts'
import { setRoomStatus } from '../steps/roomStatus.ts'
import { applyStep } from '../steps/applyStep.ts'
import { todayIn } from '../works/days.ts'
import { planToday } from '../planning/planDay.ts'
import { findWork, worksOfDay, type UnitRow } from '../works/rows.ts'
import { moveListGuests, readListState } from './stayLists.ts'

const monday = Date.UTC(2027, 2, 1, 6)
const hours = 3_600_000

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: monday }))
afterEach(() => void vi.useRealTimers())

/** Creates a hotel with five rooms, which imports its guests' stays from a list. */
async function openHotel(columns = 'Room,Name,Arrival,Departure,Leaves at') {
  const folder = temporaryFolder()
  const settings = readSettings({ DATA_DIR: folder, DEMO: 'none', LOG_LEVEL: 'silent' })
  const app = await createApp(settings)
  onTestFinished(() => app.close())
  const { db } = app
  await createFirstQuorl(db, settings)
  const file = join(folder, 'hotel.csv')
  const rooms = [101, 102, 103, 104, 105].map(number => `1;${number};Double`)
  writeFileSync(
    file,
    ['Time zone;Europe/Berlin', 'Language;Deutsch', 'Stays;stays.csv', 'Floor;Number;Kind', ...rooms].join('\n'),
  )
  await importHotels(app, file)

  /** Returns a row of the list of stays, with German dates. `arrival` and `departure` are days from today. */
  const row = (room: string | number, arrival: number, departure: number, more = '') => {
    const date = (days: number) =>
      formatDay(todayIn(db, 1) + days)
        .split('-')
        .reverse()
        .join('.')
    return `${room},Somebody,${date(arrival)},${date(departure)},${more}`
  }
  function write(...rows: string[]) {
    const path = join(folder, 'stays.csv')
    writeFileSync(path, ['Guests of today', columns, ...rows, 'Total 5,,,'].join('\n'))
    utimesSync(path, new Date(), new Date())
  }
  const taken = () => db.get<{ taken: string | null }>('SELECT taken FROM stayLists')!.taken
  return {
    db,
    row,
    /**
     * Writes the list of stays, and waits until the server has read it. The server waits until the file hasn't changed
     * for a minute.
     */
    async list(...rows: string[]) {
      const now = Date.now() + 60_000
      vi.setSystemTime(now)
      write(...rows)
      const before = taken()
      await vi.waitFor(
        () => {
          vi.advanceTimersByTime(60_000)
          // However long this takes, two minutes have passed for the app.
          vi.setSystemTime(now + 60_000)
          expect(taken()).not.toBe(before)
        },
        { timeout: 10_000 },
      )
      return (await readListState(db, 1)) as StayListState
    },
    /**
     * Sets the clock to this time, updates the guests and the plan, and returns the state of each room's work, by room.
     */
    at(time: number) {
      vi.setSystemTime(Math.max(time, Date.now()))
      moveListGuests(db)
      while (planToday(db));
      return Object.fromEntries(
        worksOfDay(db, 1, 'housekeeping', todayIn(db, 1)).map(({ unitID, conditions, status }) => [
          db.get<{ name: string }>('SELECT name FROM workUnits WHERE ID = ?', unitID)!.name,
          `${conditions} ${status}`,
        ]),
      )
    },
    allClean: () => setRoomStatus(db, db.all<UnitRow>("SELECT * FROM workUnits WHERE roomType = 'room'"), 'clean', 1),
  }
}

test('a list tells who stays, arrives and leaves, and guests move at their expected times', async () => {
  const { row, list, at, allClean } = await openHotel()
  expect(Object.values(at(monday))).toEqual(Array(5).fill('checkout open'))
  const state = await list(row(101, -2, 3), row(102, -1, 0, '10:00'), row(103, 0, 1), row(104, -1, 0))
  expect(state).toMatchObject({ isCurrent: true, rows: [] })
  expect(at(monday + hours)).toEqual({
    101: 'stay open',
    102: 'checkout waiting',
    103: 'checkout,checkin open',
    104: 'checkout waiting',
    105: 'checkout open',
  })
  // It is 10:30 in the hotel.
  expect(at(monday + 3.5 * hours)).toMatchObject({ 102: 'checkout open', 104: 'checkout waiting' })
  expect(at(monday + 4.5 * hours)).toMatchObject({ 104: 'checkout open' })
  allClean()
  at(monday + 9 * hours)

  // There is no list on Tuesday, nor on Wednesday.
  expect(at(monday + 24 * hours)).toEqual({ 101: 'stay open', 103: 'checkout waiting' })
  at(monday + 30 * hours)
  allClean()
  expect(at(monday + 48 * hours)).toEqual({
    101: 'stay open',
    102: 'checkout open',
    103: 'checkout open',
    104: 'checkout open',
    105: 'checkout open',
  })
})

test('if a list comes after a day without one, unused rooms are clean again', async () => {
  const { db, row, list, at, allClean } = await openHotel('QUARTO,Nome,Chegada,Saida,')
  at(monday)
  await list(row(101, -2, 5), row(102, -1, 0), row(103, -1, 1))
  at(monday + 6 * hours)
  allClean()
  at(monday + 24 * hours)
  at(monday + 30 * hours)
  allClean()
  expect(Object.keys(at(monday + 48 * hours))).toHaveLength(5)
  // The guest in 102 came on Tuesday, and the one in 105 comes today.
  await list(row(101, -4, 3), row(102, -1, 0), row(105, 0, 1))
  expect(at(monday + 48 * hours)).toEqual({ 101: 'stay open', 102: 'checkout waiting' })
  // No room was cleaned today, so the import must not record a cleaning.
  expect(
    db.get("SELECT 1 FROM roomEvents WHERE event = 'clean' AND createTime > ?", monday / 1000 + 42 * secondsPerHour),
  ).toBeUndefined()
})

test('in an empty hotel, a list with only future guests is valid', async () => {
  const { row, list, at, allClean } = await openHotel()
  at(monday)
  await list(row(101, -2, 0))
  at(monday + 6 * hours)
  allClean()
  for (const days of [1, 2, 3]) {
    expect(at(monday + days * 24 * hours)).toEqual({})
    expect((await list(row(101, 5 - days, 9 - days))).failure).toBeUndefined()
  }
  // The only guest has cancelled, so the lists are empty from now on.
  for (const days of [4, 5, 6]) {
    expect(at(monday + days * 24 * hours)).toEqual({})
    expect((await list()).failure).toBeUndefined()
  }
})

test('a hotel is also empty when its last guest has left early', async () => {
  const { row, list, at, allClean } = await openHotel()
  at(monday)
  await list(row(101, -2, 6))
  at(monday + 6 * hours)
  allClean()
  at(monday + 24 * hours)
  // A list without a guest for today may be that of another day, so it is rejected.
  expect((await list(row(102, 4, 5))).failure).toBe('nobody')
  expect(Object.keys(at(monday + 48 * hours))).toHaveLength(5)
  expect((await list(row(102, 3, 4))).failure).toBeUndefined()
  expect(at(monday + 48 * hours)).toEqual({ 101: 'checkout open' })
})

test('after days without a list, one of another day changes nothing', async () => {
  const { row, list, at } = await openHotel()
  at(monday)
  await list(row(101, -2, 6))
  at(monday + 48 * hours)
  for (const arrival of [1, 2]) expect((await list(row(102, arrival, 3))).failure).toBe('nobody')
  expect((await list()).failure).toBe('nobody')
})

test("a room whose row can't be read keeps its state, and a list without current guests changes nothing", async () => {
  const { db, row, list, at } = await openHotel()
  const stays = [101, 102, 103, 104].map(room => row(room, -2, 2))
  await list(...stays)
  const before = at(monday)
  expect(before).toMatchObject({ 101: 'stay open', 104: 'stay open' })

  expect(await list(row(101, 5, 9))).toMatchObject({ failure: 'nobody', isCurrent: true })
  expect(at(monday)).toEqual(before)
  const state = await list('101,Somebody,1.3.,soon,', row('1O2', -2, 2), row(103, -2, 5), row(105, -1, 1, 'late'))
  expect(state.rows).toEqual([
    { line: 3, problem: 'dates' },
    { line: 4, problem: 'room' },
    { line: 6, problem: 'time' },
  ])
  // Room 104 isn't on the list, but its guest may be in "1O2", which can't be read. So the guest isn't considered to
  // have left.
  expect(at(monday)).toEqual({ ...before, 105: 'stay open' })
  await list(row(101, -2, 2), row(102, -2, 2), row(103, -2, 0), row(105, -2, 2))
  expect(at(monday + hours)).toMatchObject({ 103: 'checkout waiting', 104: 'checkout open', 105: 'stay open' })
  // The previous list was wrong: the guest is still there.
  await list(...stays)
  expect(at(monday + 2 * hours)).toMatchObject({ 103: 'stay open', 104: 'stay open' })
  // For analytics, the latest event counts.
  const last = db.get(
    `SELECT event FROM roomEvents JOIN workUnits ON workUnits.ID = unitID
     WHERE name = '104' AND event IN ('came', 'left') ORDER BY createTime DESC, roomEvents.ID DESC`,
  )
  expect(last).toEqual({ event: 'came' })
})

test('a guest who arrived last night, after the list was written, has slept there', async () => {
  const { db, row, list, at, allClean } = await openHotel()
  at(monday)
  await list(row(101, -1, 3))
  allClean()
  at(monday + 24 * hours)
  await list(row(101, -2, 2), row(102, -1, 1), row(103, 0, 1))
  expect(db.all("SELECT name FROM workUnits WHERE housekeepingStatus = 'dirty'")).toEqual([
    { name: '101' },
    { name: '102' },
  ])
  // Analytics counts the arrival on the evening before.
  const came = db.get<{ time: number }>("SELECT max(createTime) AS time FROM roomEvents WHERE event = 'came'")!
  expect(localTime(came.time, 'Europe/Berlin').day).toBe(todayIn(db, 1) - 1)
})

test('a guest who only came for the day leaves, even if the room was never ready', async () => {
  const { db, row, list, at } = await openHotel()
  at(monday)
  await list(row(101, -1, 3), row(102, 0, 0))
  for (const hour of [24, 25]) at(monday + hour * hours)
  const events = db.all(
    `SELECT event FROM roomEvents JOIN workUnits ON workUnits.ID = unitID
     WHERE name = '102' AND event IN ('came', 'left') ORDER BY createTime, roomEvents.ID`,
  )
  expect(events).toEqual([{ event: 'came' }, { event: 'left' }])
})

test('a room is cleaned between a guest who stays for some hours and the one for the night', async () => {
  const { row, list, at, allClean } = await openHotel('Room,Name,Arrival,Departure,Arrival time,Departure time')
  at(monday)
  allClean()
  const both = [row(101, 0, 0, '09:00,14:00'), row(101, 0, 1, '16:00,')]
  // The arrival time of the first guest is unknown.
  const untold = [row(102, 0, 0, ',14:00'), row(102, 0, 1, ',')]
  await list(...both, ...untold)
  expect(at(monday + 4 * hours)).toMatchObject({ 101: 'checkout,checkin done' })
  expect(at(monday + 7.5 * hours)).toMatchObject({ 101: 'checkout,checkin open' })
  expect(at(monday + 7.6 * hours)).toMatchObject({ 102: 'checkout,checkin open' })
  // The list is imported again while a guest is waiting for the room.
  await list(...both)
  expect(at(monday + 10 * hours)).toMatchObject({ 101: 'checkout,checkin open' })
  allClean()
  expect(at(monday + 24 * hours)).toMatchObject({ 101: 'checkout waiting' })
})

test('a shared room is in use from the first arrival to the last departure', async () => {
  const { db, row, list, at } = await openHotel('Room,Name,Arrival,Departure,Arrival time,Departure time')
  at(monday)
  const rows = [
    row(101, -1, 0, '15:00,12:00'),
    row(101, -1, 0, '18:00,09:00'),
    row(102, -1, 0, ',09:00'),
    row(102, -1, 1, ','),
    // Some rows have no departure time.
    row(103, 0, 0, ','),
    row(103, 0, 0, ',14:00'),
  ]
  for (const order of [rows, rows.toReversed()]) {
    await list(...order)
    expect(db.all('SELECT eta, etd FROM stays ORDER BY unitID')).toEqual([
      { eta: 900, etd: 720 },
      { eta: 900, etd: 660 },
      { eta: 660, etd: 840 },
    ])
  }
})

test('a guest who stays for some hours is still there when the one for the night gets another room', async () => {
  const { row, list, at, allClean } = await openHotel('Room,Name,Arrival,Departure,Arrival time,Departure time')
  at(monday)
  allClean()
  const first = row(101, 0, 0, '09:00,14:00')
  await list(first, row(101, 0, 1, '16:00,'))
  at(monday + 4 * hours)
  await list(first, row(102, 0, 1, '16:00,'))
  expect(at(monday + 5 * hours)).toMatchObject({ 101: 'checkout done' })
  expect(at(monday + 7.5 * hours)).toMatchObject({ 101: 'checkout open' })
})

test('a guest who comes after one who stayed for some hours is another one, even if the list only contains the second', async () => {
  const { row, list, at, allClean } = await openHotel('Room,Name,Arrival,Departure,Arrival time,Departure time')
  at(monday)
  allClean()
  await list(row(101, 0, 0, '09:00,14:00'), row(102, 0, 0, '09:00,12:00'))
  at(monday + 7.1 * hours)
  await list(row(101, 0, 1, '16:00,'), row(102, 0, 1, '16:00,'))
  expect(at(monday + 8 * hours)).toMatchObject({ 101: 'checkout,checkin open', 102: 'checkout,checkin open' })
  // A room that is ready needs no cleaning before the guest has been there.
  at(monday + 24 * hours)
  await list(row(103, 0, 0, '09:00,14:00'))
  for (const time of [25, 28]) expect(at(monday + time * hours)).toMatchObject({ 103: 'checkout waiting' })
  expect(at(monday + 32.1 * hours)).toMatchObject({ 103: 'checkout open' })
})

test.each([
  ['the lists never contain', 'Room,Name,Arrival,Departure,Departure time', ''],
  ['this list does not contain', 'Room,Name,Arrival,Departure,Arrival time,Departure time', ','],
])(
  'a guest who stays for the night after some hours does not count as gone, if %s the arrival time',
  async (_, columns, untold) => {
    const { row, list, at, allClean } = await openHotel(columns)
    at(monday)
    allClean()
    await list(row(101, 0, 0, `${untold}14:00`), row(102, 0, 0, `${untold}12:00`))
    at(monday + 5.5 * hours)
    await list(row(101, 0, 1), row(102, 0, 1))
    // 102 was vacant by then.
    expect(at(monday + 7.5 * hours)).toMatchObject({ 101: 'checkout done', 102: 'checkout,checkin open' })
    expect(at(monday + 24 * hours)).toMatchObject({ 101: 'checkout waiting' })
  },
)

test('a guest who may leave later than expected is still there, even if the list comes late', async () => {
  const { row, list, at } = await openHotel()
  at(monday)
  await list(row(101, -2, 0), row(102, -2, 2))
  expect(at(monday + 4.1 * hours)).toMatchObject({ 101: 'checkout open' })
  await list(row(101, -2, 0, '13:00'), row(102, -2, 2))
  expect(at(monday + 5 * hours)).toMatchObject({ 101: 'checkout waiting' })
  expect(at(monday + 6.1 * hours)).toMatchObject({ 101: 'checkout open' })
  // Some reservation systems write the actual time of departure into the list.
  await list(row(101, -2, 0, '13:05'), row(102, -2, 2))
  expect(at(monday + 6.2 * hours)).toMatchObject({ 101: 'checkout open' })
})

test('a guest with "do not disturb" does not count as gone', async () => {
  const { db, row, list, at } = await openHotel()
  const workIn = (room: string) =>
    findWork(
      db,
      db.get<{ ID: number }>('SELECT works.ID FROM works JOIN workUnits ON unitID = workUnits.ID WHERE name = ?', room)!
        .ID,
    )!
  at(monday)
  // The sign delays the cleaning even before there is a guest list.
  applyStep(db, workIn('101'), 'delay', 1)
  expect(at(monday)).toMatchObject({ 101: 'checkout delay', 102: 'checkout open' })
  await list(row(101, -2, 0), row(102, -2, 0))
  expect(at(monday + 6 * hours)).toMatchObject({ 102: 'checkout open' })
  expect(at(monday + 6 * hours)[101]).not.toContain('open')
  applyStep(db, workIn('101'), 'remove_dnd', 1)
  expect(at(monday + 6 * hours)).toMatchObject({ 101: 'checkout open' })
})

test('a guest who stayed longer while there was no list is still there on the morning of the departure', async () => {
  const { row, list, at, allClean } = await openHotel()
  at(monday)
  await list(row(101, -1, 1), row(102, -1, 4))
  at(monday + 30 * hours)
  allClean()
  at(monday + 48 * hours)
  await list(row(101, -3, 0), row(102, -3, 2))
  expect(at(monday + 48 * hours)).toEqual({ 101: 'checkout waiting', 102: 'stay open' })
})

test('a room is vacant after the departure, even if the lists named two arrival days', async () => {
  const { db, row, list, at } = await openHotel()
  at(monday)
  for (const arrival of [-2, -3, -2]) await list(row(101, arrival, 0), row(102, -1, 4))
  at(monday + 6 * hours)
  expect(db.get("SELECT frontOfficeStatus FROM workUnits WHERE name = '101'")).toEqual({ frontOfficeStatus: 'vacant' })
})
