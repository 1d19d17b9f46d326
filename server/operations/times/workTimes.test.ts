import { afterEach, expect, test, vi } from 'vitest'
import type { WorkTimeEntry } from '../../../api/operations/works/records.ts'
import { grantAccess } from '../../core/org/memberRights.ts'
import { dayOf, toUnixTime } from '../../core/time/localTime.ts'
import { createRoomTestHotel } from '../fixture.ts'
import { assignWork } from '../works/assignWork.ts'
import { dayText } from '../works/records.ts'

afterEach(() => void vi.useRealTimers())

const today = dayOf({ year: 2027, month: 6, dayOfMonth: 23 })
const at = (hours: number, day = today) => toUnixTime({ day, seconds: hours * 3600 }, 'Europe/London')
const goTo = (hours: number, day = today) => void vi.setSystemTime(at(hours, day) * 1000)

test("a forgotten working time ends with the user's last action, and a forgotten break when they go on", async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  goTo(7)
  const { ann, ben, mine, post, step } = await createRoomTestHotel()
  const set = (who: object, type: string, state: string) => post('/workTime/workTimeSet', { type, state }, { ...who })
  const times = async (who: object): Promise<(number | undefined)[][]> => {
    const { result } = (await post('/workTime/workTime.json', {}, { ...who })).json() as { result: WorkTimeEntry[] }
    return result.map(({ startTime, endTime }) => [startTime, endTime])
  }
  const [room] = await mine(ben, 2)
  await set(ben, 'work', 'start')
  await set(ann, 'work', 'start')
  goTo(12)
  await set(ben, 'pause', 'start')
  await set(ann, 'pause', 'start')
  goTo(13)
  await step(ben, room!, 'in_progress')
  goTo(14)
  await step(ben, room!, 'done')
  goTo(20)
  expect(await times(ben)).toEqual([
    [at(7), undefined],
    [at(12), at(13)],
  ])
  goTo(7, today + 1)
  expect(await times(ben)).toEqual([
    [at(7), at(14)],
    [at(12), at(13)],
  ])
  // Ann has done nothing since she started, so the shift and the break that she forgot to end have no length.
  expect(await times(ann)).toEqual([
    [at(7), at(7)],
    [at(12), at(12)],
  ])
  await set(ben, 'work', 'start')
  expect((await times(ben)).at(-1)).toEqual([at(7, today + 1), undefined])
})

test('with shifts, users who go home leave their rooms to the next shift, but keep those for which they come back', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  goTo(15)
  const { db, ben, mine, post, step } = await createRoomTestHotel()
  db.run(`UPDATE workModules SET settings = '{"basicSettings":{"activateShiftOption":"1"}}'`)
  const tap = (state: string) => post('/workTime/workTimeSet', { type: 'work', state }, { ...ben })
  const benWorks = async (day: number) =>
    (await mine(ben, 2, { day: dayText(day) })).filter(({ userID }) => Number(userID) === 2)
  expect(await benWorks(today)).toHaveLength(2)
  // Ben still has rooms to clean, so the app asks before it ends his shift.
  const isAsked = async () => (await post('/workTime/workTime.json', {}, { ...ben })).json().leavesRooms
  expect(await isAsked()).toBe(true)
  await tap('start')
  await tap('end')
  expect(await benWorks(today)).toEqual([])
  expect(await isAsked()).toBe(false)

  await tap('start')
  goTo(0.5, today + 1)
  const rooms = await benWorks(today + 1)
  await tap('end')
  expect(await benWorks(today + 1)).toEqual(rooms)
  // After midnight, Ben already works on the rooms of the new day. At the end of his shift, he keeps only the one that
  // he has started.
  goTo(22, today + 1)
  await tap('start')
  goTo(0.5, today + 2)
  const [startedWork] = await benWorks(today + 2)
  await step(ben, startedWork!, 'in_progress')
  await tap('end')
  expect((await benWorks(today + 2)).map(({ ID }) => ID)).toEqual([startedWork!.ID])
})

test('a user who goes home only leaves the rooms of hotels with shifts, and keeps the maintenance', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  goTo(15)
  const { db, ben, rooms, roomTypeID, post } = await createRoomTestHotel()
  db.run(`UPDATE workModules SET settings = '{"basicSettings":{"activateShiftOption":"1"}}'`)
  db.insert('workModules', { quorlID: 1, flavour: 'ppm' })
  const place = { quorlID: 1, flavour: 'ppm' }
  const routineID = db.insert('routines', { ...place, type: 'maintenance', name: 'Maintenance', stepGroup: 'ppm' })
  const round = { ...place, day: today, unitID: rooms[0], routineID, roomTypeID, status: 'open', conditions: '' }
  for (const other of [round, { ...round, quorlID: 2, flavour: 'housekeeping' }]) {
    assignWork(db, db.insert('works', other), 2)
  }
  for (const state of ['start', 'end']) await post('/workTime/workTimeSet', { type: 'work', state }, { ...ben })
  expect(db.all('SELECT userID FROM works')).toEqual([{ userID: 2 }, { userID: 2 }])
})

test('working times are visible to users who manage that work', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  goTo(7)
  const { app, ann, ben, enter, mine, post } = await createRoomTestHotel()
  await mine(ben, 2)
  for (const [hour, state] of [
    [7, 'start'],
    [8, 'end'],
  ] as const) {
    goTo(hour)
    for (const who of [ann, ben, enter(4)]) await post('/workTime/workTimeSet', { type: 'work', state }, { ...who })
  }
  grantAccess(app.db, 1, 3, { ppm: ['manage'] })
  const seenBy = async (who: object) => {
    const body = { startTime: '23.06.2027', endTime: '23.06.2027', quorlID: 1, users: [1, 2, 4] }
    return Object.keys((await post('/workTime/workTimeAll.json', body, { ...who })).json().result)
  }
  expect([await seenBy(ann), await seenBy(ben)]).toEqual([['1', '2'], []])
})

test('times that were tapped offline count from the tap, and change nothing that has begun since', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  goTo(7)
  const { ben, mine, post, step } = await createRoomTestHotel()
  const set = (state: string, createTime?: number, headers = {}) =>
    post('/workTime/workTimeSet', { type: 'work', state, createTime }, { ...ben, ...headers })
  const times = async () => {
    const { result } = (await post('/workTime/workTime.json', {}, { ...ben })).json() as { result: WorkTimeEntry[] }
    return result.map(({ startTime, endTime }) => [startTime, endTime])
  }
  await set('start')
  const [room] = await mine(ben, 2)
  await step(ben, room!, 'in_progress')
  goTo(7, today + 1)
  expect(await times()).toEqual([[at(7), at(7)]])
  await set('start')
  goTo(9, today + 1)
  await set('end', at(15.5))
  expect(await times()).toEqual([
    [at(7), at(15.5)],
    [at(7, today + 1), undefined],
  ])
  // The user started on the phone before the computer, and the phone's clock is three hours slow.
  await set('start', at(3, today + 1), { 'x-request-time': String(at(6, today + 1)) })
  goTo(15, today + 1)
  await set('end')
  expect((await times()).slice(1)).toEqual([
    [at(6, today + 1), at(7, today + 1)],
    [at(7, today + 1), at(15, today + 1)],
  ])
})
