import { afterEach, expect, test, vi } from 'vitest'
import type { DayStatusChange, WorkGroup } from '../../api/operations/works/records.ts'
import { saveChecklist } from '../checklists/checklists.ts'
import type { Database } from '../core/data/database.ts'
import { dayOf, toUnixTime } from '../core/time/localTime.ts'
import { saveAbsence } from '../account/profile/absencePlan.ts'
import { setConnectedGroups, setGroups } from '../account/profile/memberships.ts'
import { createRoomTestHotel } from './fixture.ts'
import { minutesOf, worksBetween } from './documents/pastWorks.ts'
import { invalidatePlans } from './works/days.ts'
import { recordArrival, recordDeparture, moveDueGuests } from './pms/guests.ts'
import { dayText } from './works/records.ts'

afterEach(() => void vi.useRealTimers())

const today = dayOf({ year: 2027, month: 6, dayOfMonth: 23 })
const goTo = (hours: number, day = today) =>
  void vi.setSystemTime(toUnixTime({ day, seconds: hours * 3600 }, 'Europe/London') * 1000)

async function openDay() {
  vi.useFakeTimers({ toFake: ['Date'] })
  goTo(7)
  const hotel = await createRoomTestHotel()
  const { db, ann, call, rooms, step } = hotel
  return {
    ...hotel,
    /** Describes each room with the states of its cleaning and inspection: "101 dirty: open, waiting". */
    async describeRooms(day = today): Promise<string[]> {
      const asked = { quorlID: 1, day: dayText(day), basicSettingsType: 'housekeeping' }
      const { workList } = (await call(ann, 'works.json', asked)) as { workList: WorkGroup[] }
      return rooms.map(unitID => {
        const works = workList.filter(work => work.unitID === unitID).sort(work => (work.previousWorkID ? 1 : -1))
        const { name, housekeepingStatus } = db.get<{ name: string; housekeepingStatus: string }>(
          'SELECT name, housekeepingStatus FROM workUnits WHERE ID = ?',
          unitID,
        )!
        return `${name} ${housekeepingStatus}: ${works.map(({ workStatus }) => workStatus).join(', ')}`
      })
    },
    async clean(who: object, work: { ID: unknown }) {
      await step(who, work, 'in_progress')
      await step(who, work, 'done')
    },
    setStatus: (who: object, unitID: unknown, housekeepingStatus: string) =>
      call(who, 'workUnit/setStatus', { fromWorkID: '', unitID, housekeepingStatus }),
  }
}

test('a room is cleaned again after each guest who leaves, at whatever time', async () => {
  const { db, ann, ben, mine, describeRooms, clean, step, setStatus, leaving, rooms } = await openDay()
  const [staying, changing] = await mine(ben, 2)
  await clean(ben, staying!)
  expect(await describeRooms()).toEqual([
    '101 clean: inspection_pending, open',
    '102 dirty: waiting, waiting',
    '103 inspected: ',
  ])
  goTo(11)
  const stay = db.get<{ ID: number; unitID: number }>('SELECT * FROM stays WHERE unitID = ?', rooms[0])!
  recordDeparture(db, stay)
  expect((await describeRooms())[0]).toBe('101 dirty: open, waiting')
  expect((await mine(ben, 2))[0]).toMatchObject({ ID: staying!.ID, conditions: ['checkout'] })

  // The next room was found empty and cleaned before the front desk recorded the departure.
  await clean(ben, changing!)
  goTo(12)
  recordDeparture(db, leaving)
  expect((await describeRooms())[1]).toBe('102 clean: inspection_pending, open')
  const next = db.get<{ ID: number; unitID: number }>("SELECT * FROM stays WHERE state = 'expected'")!
  const stays = async (from: number, until: number, departure: number, meanwhile: () => Promise<unknown>) => {
    db.run("UPDATE stays SET state = 'expected', departure = ? WHERE ID = ?", departure, next.ID)
    goTo(from)
    recordArrival(db, next)
    goTo(from + 0.5)
    await meanwhile()
    goTo(until)
    recordDeparture(db, next)
    return (await describeRooms())[1]
  }
  const isUsed = '102 dirty: open, waiting'
  // A supervisor approves the room late, and the next guest stays only for some hours.
  expect(await stays(13, 14, today, () => setStatus(ann, next.unitID, 'inspected'))).toBe(isUsed)
  // Another guest, who also stays only for some hours, gets the key before the room is ready.
  await step(ben, changing!, 'in_progress')
  expect(await stays(14.2, 14.9, today, () => step(ben, changing!, 'done'))).toBe(isUsed)
  // The room is cleaned again for a guest, who then moves to another room.
  expect(await stays(15, 17, today + 2, () => clean(ben, changing!))).toBe(isUsed)
})

test('reports only count the time of the cleaning after the guest has left, not of the one before', async () => {
  const { db, ben, mine, step, rooms } = await openDay()
  const [room] = await mine(ben, 2)
  const cleanFromTo = async (from: number, to: number) => {
    goTo(from)
    await step(ben, room!, 'in_progress')
    goTo(to)
    await step(ben, room!, 'done')
  }
  await cleanFromTo(8, 8.5)
  recordDeparture(db, db.get<{ ID: number; unitID: number }>('SELECT * FROM stays WHERE unitID = ?', rooms[0])!)
  await mine(ben, 2)
  await cleanFromTo(12, 13)
  const { value } = await worksBetween(db, 1, 'housekeeping', today, today).next()
  expect(minutesOf(value!.works.find(({ ID }) => ID === Number(room!.ID))!)).toBe(60)
})

/** Books room 103 for a guest who needs a baby cot. */
function bookWithCot({ db, rooms, cleaning }: Awaited<ReturnType<typeof openDay>>, arrival = today) {
  const unitID = rooms[2]
  db.insert('workLabels', {
    quorlID: 1,
    flavour: 'housekeeping',
    name: 'Baby cot',
    color: '',
    role: 'earlyCheckin',
    activationStatus: 'activated',
    activeRoutines: JSON.stringify({ [cleaning]: { checkin: { credits: 2 } } }),
    options: '{}',
  })
  const ID = db.insert('stays', { unitID, arrival, departure: arrival + 1, eta: 840, state: 'expected' })
  return { ID, unitID }
}

test('a dirty room is cleaned completely, though its next guest only needs a cot', async () => {
  const hotel = await openDay()
  const { db, ben, mine, all, step, clean, rooms } = hotel
  bookWithCot(hotel)
  db.run("UPDATE workUnits SET housekeepingStatus = 'dirty' WHERE ID = ?", rooms[2])
  const room = (await mine(ben, 2)).find(({ unitID }) => unitID === rooms[2])!
  await clean(ben, room)
  const cleaned = { credits: 7, conditions: ['checkout', 'checkin'], flags: ['hasArrival'] }
  for (const workStatus of ['inspection_pending', 'open']) {
    invalidatePlans(db, 1)
    expect((await all()).find(({ ID }) => ID === room.ID)).toMatchObject({ ...cleaned, workStatus })
    await step(ben, room, 'open')
  }
  await clean(ben, room)
  expect((await all()).find(({ ID }) => ID === room.ID)!.workUnit.housekeepingStatus).toBe('clean')
})

test('a room that was finished before its guest checked out stays clean, even if the step arrives later', async () => {
  const { db, ben, mine, describeRooms, step, leaving } = await openDay()
  const room = (await mine(ben, 2))[1]!
  await step(ben, room, 'in_progress')
  const createTime = Math.round(Date.now() / 1000) + 60
  goTo(8)
  recordDeparture(db, leaving)
  await step(ben, room, 'done', { seen: 'in_progress', createTime })
  expect((await describeRooms())[1]).toBe('102 clean: inspection_pending, open')
})

test('a departure that becomes known after midnight leads to a cleaning on the new day', async () => {
  const { db, ben, mine, describeRooms, step } = await openDay()
  db.run("DELETE FROM stays WHERE state = 'expected'")
  await step(ben, (await mine(ben, 2))[1]!, 'delay')
  goTo(0, today + 1)
  // A user opens the new day before the scheduled job has recorded the departure.
  expect((await describeRooms(today + 1))[1]).toBe('102 dirty: ')
  moveDueGuests(db, 1)
  expect((await describeRooms(today + 1))[1]).toBe('102 dirty: open, waiting')
})

test('no cleaning is planned for a guest who left a day early, though it was already assigned', async () => {
  const { db, ann, describeRooms, call, setStatus, rooms, cleaning } = await openDay()
  const unitID = rooms[0]
  db.run('UPDATE stays SET departure = ? WHERE unitID = ?', today + 1, unitID)
  expect((await describeRooms(today + 1))[0]).toBe('101 dirty: waiting, waiting')
  const planned = 'SELECT ID FROM works WHERE unitID = ? AND routineID = ? AND day = ?'
  const { ID } = db.get<{ ID: number }>(planned, unitID, cleaning, today + 1)!
  await call(ann, 'work/passOnWork', { workID: ID, userID: 1 })
  recordDeparture(db, db.get<{ ID: number; unitID: number }>('SELECT * FROM stays WHERE unitID = ?', unitID)!)
  await setStatus(ann, unitID, 'inspected')
  goTo(7, today + 1)
  expect((await describeRooms(today + 1))[0]).toBe('101 inspected: ')
})

test('a supervisor can set the state of any room, even of one without works', async () => {
  const { ann, ben, describeRooms, mine, step, setStatus, rooms } = await openDay()
  const [first, , empty] = rooms
  expect((await setStatus(ben, empty, 'dirty')).success).toBe(false)
  await setStatus(ann, empty, 'out_of_service')
  expect((await describeRooms())[2]).toBe('103 out_of_service: ')
  await step(ben, (await mine(ben, 2))[0]!, 'delay')
  expect((await describeRooms())[0]).toBe('101 dirty: delay, waiting')
  goTo(7, today + 1)
  // "Do not disturb" ends with the day.
  expect((await describeRooms(today + 1))[0]).toBe('101 dirty: open, waiting')
  expect((await describeRooms(today + 1))[2]).toBe('103 out_of_service: ')
  expect((await setStatus(ann, [first, empty], 'dirty')).success).toBe(true)
  expect(await describeRooms(today + 1)).toEqual([
    '101 dirty: open, waiting',
    '102 dirty: waiting, waiting',
    '103 dirty: open, waiting',
  ])
  await setStatus(ann, rooms, 'inspected')
  expect(await describeRooms(today + 1)).toEqual(rooms.map((_, at) => `10${at + 1} inspected: done, done`))
})

test('a room that a supervisor marks as pickup is assigned immediately, even if the day is full', async () => {
  const { db, ann, ben, mine, describeRooms, setStatus, rooms } = await openDay()
  await describeRooms()
  db.run('UPDATE routineStaff SET capacity = 1')
  await setStatus(ann, rooms[2], 'pickup')
  expect((await describeRooms())[2]).toBe('103 pickup: rework, waiting')
  expect((await mine(ben, 2)).find(({ workUnit }) => workUnit.name === '103')).toMatchObject({ userID: 2 })
})

test('a room that the next guest finds dirty is cleaned immediately, not after their departure', async () => {
  const { db, ann, ben, mine, describeRooms, clean, setStatus, leaving } = await openDay()
  recordDeparture(db, leaving)
  await clean(ben, (await mine(ben, 2))[1]!)
  recordArrival(db, db.get<{ ID: number; unitID: number }>("SELECT * FROM stays WHERE state = 'expected'")!)
  await setStatus(ann, leaving.unitID, 'dirty')
  expect((await describeRooms())[1]).toBe('102 dirty: open, waiting')
})

test('if a guest arrives after midnight for one night, the cleaning waits for their departure', async () => {
  const { db, describeRooms, rooms } = await openDay()
  const unitID = rooms[2]
  const ID = db.insert('stays', { unitID, arrival: today, departure: today + 1 })
  goTo(0, today + 1)
  expect((await describeRooms(today + 1))[2]).toBe('103 inspected: open, waiting')
  recordArrival(db, { ID, unitID })
  expect((await describeRooms(today + 1))[2]).toBe('103 inspected: waiting, waiting')
})

test.for([
  ['dirty', 'open'],
  ['dirty', 'open', 'while Ben is there'],
  ['pickup', 'rework'],
])(
  'a room that only needed a cot is cleaned if it is marked as %s after the arrival',
  async ([state, workStatus, isThere]) => {
    const hotel = await openDay()
    const { db, ann, ben, mine, describeRooms, clean, step, setStatus, rooms } = hotel
    const stay = bookWithCot(hotel)
    await describeRooms()
    if (isThere)
      await step(
        ben,
        (await mine(ben, 2)).find(({ unitID }) => unitID === rooms[2])!,
        'in_progress',
      )
    recordArrival(db, stay)
    await setStatus(ann, rooms[2], state!)
    invalidatePlans(db, 1)
    expect((await describeRooms())[2]).toBe(`103 ${state}: ${workStatus}, waiting`)
    const room = (await mine(ben, 2)).find(({ unitID }) => unitID === rooms[2])!
    const notifications = db.all(
      'SELECT userID, action FROM notifications WHERE entryID = ? AND isOpen = 1',
      Number(room.ID),
    )
    expect(notifications).toEqual([{ userID: 2, action: 'assign' }])
    // The phone doesn't know about the cleaning yet, so this "done" only means the cot.
    if (isThere) expect((await step(ben, room, 'done', { seen: 'in_progress' })).success).toBe(false)
    await clean(ben, room)
    expect((await describeRooms())[2]).toBe('103 clean: inspection_pending, open')
  },
)

test('work that was started before midnight can be finished after it, but not reopened', async () => {
  const { db, ben, mine, describeRooms, step, leaving } = await openDay()
  goTo(12)
  recordDeparture(db, leaving)
  goTo(23)
  const [empty, occupied] = await mine(ben, 2)
  expect([empty!.workUnit.name, occupied!.workUnit.name]).toEqual(['102', '101'])
  await step(ben, empty!, 'in_progress')
  await step(ben, occupied!, 'in_progress')
  goTo(0.5, today + 1)
  expect(await describeRooms(today + 1)).toEqual([
    '101 dirty: open, waiting',
    '102 dirty: in_progress, waiting',
    '103 inspected: ',
  ])
  const list = await mine(ben, 2, { day: dayText(today + 1) })
  expect(list.map(({ ID, date }) => [ID, date])).toContainEqual([occupied!.ID, dayText(today)])
  for (const work of [empty!, occupied!]) expect((await step(ben, work, 'done')).success).toBe(true)
  expect((await describeRooms(today + 1)).slice(0, 2)).toEqual([
    '101 dirty: open, waiting',
    '102 clean: inspection_pending, open',
  ])
  expect(await step(ben, occupied!, 'open')).toMatchObject({ success: false })
})

test("tomorrow's rooms can't be cleaned today, but a cot can be brought", async () => {
  const hotel = await openDay()
  const { ben, clean, mine, describeRooms, step } = hotel
  bookWithCot(hotel, today + 1)
  const [next, cot] = await mine(ben, 2, { day: dayText(today + 1) })
  await clean(ben, cot!)
  for (const one of ['in_progress', 'done']) expect(await step(ben, next!, one)).toMatchObject({ success: false })
  goTo(7, today + 1)
  const [room, , ready] = await describeRooms(today + 1)
  expect([room, ready]).toEqual(['101 dirty: open, waiting', '103 inspected: done'])
  expect(await step(ben, next!, 'in_progress')).toMatchObject({ success: true })
})

test('steps that were queued offline count from when they were tapped, unless something newer has happened', async () => {
  const { db, ann, ben, all, mine, step, describeRooms, clean } = await openDay()
  const tappedAt = (hours: number) => ({
    createTime: toUnixTime({ day: today, seconds: hours * 3600 }, 'Europe/London'),
  })
  const [room, otherRoom] = await mine(ben, 2)
  const inspection = (await all()).find(({ previousWorkID }) => previousWorkID === otherRoom!.ID)!
  goTo(10)
  await step(ben, room!, 'delay', tappedAt(9))
  await step(ben, room!, 'remove_dnd')
  await step(ben, room!, 'delay', tappedAt(9.5))
  await clean(ben, otherRoom!)
  await step(ann, inspection, 'delay', tappedAt(9.5))
  expect(db.all('SELECT 1 FROM workUnits WHERE isDnd')).toEqual([])

  goTo(7, today + 1)
  // A checklist answer that was given later, but arrived first, has already started the work.
  await step(ben, room!, 'in_progress', tappedAt(14.2))
  expect(await step(ben, room!, 'in_progress', { seen: 'open', ...tappedAt(14) })).toMatchObject({ success: true })
  expect(await step(ben, room!, 'done', { seen: 'in_progress', ...tappedAt(14.5) })).toMatchObject({ success: true })
  expect((await describeRooms())[0]).toContain('inspection_pending')
  const steps = db.all(
    'SELECT createTime FROM workChanges WHERE workID = ? AND userID = 2 ORDER BY ID',
    room!.ID as number,
  )
  expect(steps.slice(-2)).toEqual([tappedAt(14), tappedAt(14.5)])

  const [next] = await mine(ben, 2, { day: dayText(today + 1) })
  goTo(9, today + 1)
  await clean(ann, next!)
  await step(ann, next!, 'open')
  expect(await step(ben, next!, 'done', { seen: 'open', ...tappedAt(24 + 8) })).toMatchObject({ success: false })
})

test('a late "do not disturb" counts, though the inspection was reopened since', async () => {
  const { db, ann, ben, all, mine, step, clean } = await openDay()
  const [room] = await mine(ben, 2)
  const inspection = (await all()).find(({ previousWorkID }) => previousWorkID === room!.ID)!
  await clean(ben, room!)
  await clean(ann, inspection)
  const createTime = Math.round(Date.now() / 1000) + 60
  goTo(8)
  await step(ann, inspection, 'open')
  await step(ben, inspection, 'delay', { createTime })
  expect(db.all('SELECT ID FROM workUnits WHERE isDnd')).toEqual([{ ID: room!.unitID }])
})

test('"do not disturb", set by another user, undoes no cleaning', async () => {
  const { db, ann, ben, enter, all, mine, call, step, describeRooms } = await openDay()
  const [room, otherRoom] = await mine(ben, 2)
  const began = Math.round(Date.now() / 1000) + 60
  goTo(7.5)
  const { since } = await step(ann, room!, 'delay')
  goTo(7.6)
  // Ben's checklist answers arrived first, and have started the work.
  await step(ben, room!, 'in_progress')
  await step(ben, room!, 'in_progress', { seen: 'open', createTime: began })
  expect(db.all("SELECT createTime FROM workChanges WHERE newStatus = 'in_progress'")).toEqual([{ createTime: began }])
  // With an older `since`, Ann's device would show "do not disturb" again.
  expect((await all()).find(({ ID }) => ID === room!.ID)).toMatchObject({ workStatus: 'in_progress', since })
  await step(ann, room!, 'remove_dnd')
  await step(ann, room!, 'delay')
  goTo(9)
  await step(ben, room!, 'done', { seen: 'in_progress', createTime: began + 3600 })
  expect((await describeRooms())[0]).toBe('101 clean: inspection_pending, open')
  // Ben's late step doesn't hide that another user has been in the room since.
  await call(ann, 'work/passOnWork', { workID: otherRoom!.ID, userID: 4 })
  for (const one of ['in_progress', 'delay']) await step(enter(4), otherRoom!, one)
  expect((await step(ben, otherRoom!, 'in_progress', { seen: 'waiting', createTime: began })).success).toBe(false)
  // Now that it is assigned to Ben again, he goes on with what Dora has started.
  await call(ann, 'work/passOnWork', { workID: otherRoom!.ID, userID: 2 })
  expect((await step(ben, otherRoom!, 'in_progress', { seen: 'paused' })).success).toBe(true)
})

test('"do not disturb" applies to all work in the room', async () => {
  const { db, ann, ben, all, mine, step, roomTypeID, rooms } = await openDay()
  const routine = { quorlID: 1, flavour: 'housekeeping', type: 'guestService', name: 'Evening', stepGroup: 'evening' }
  const settingGroupID = db.insert('settingGroups', { roomTypeID, routineID: db.insert('routines', routine) })
  db.insert('workSettings', { settingGroupID, settingCondition: 'stay', credits: 5, priority: 5 })
  const [cleaning] = await mine(ben, 2)
  const evening = async () =>
    (await all()).find(({ unitID, routineType }) => unitID === rooms[0] && routineType === 'guestService')
  await step(ben, cleaning!, 'delay')
  expect((await evening())!.workStatus).toBe('delay')
  const inspection = (await all()).find(({ previousWorkID }) => previousWorkID === cleaning!.ID)!
  await step(ann, inspection, 'remove_dnd')
  expect((await evening())!.workStatus).toBe('open')
  expect((await all()).find(({ ID }) => ID === cleaning!.ID)!.workStatus).toBe('open')
  await step(ben, cleaning!, 'delay')
  // The guest leaves earlier than expected, so there is no evening service.
  recordDeparture(db, db.get<{ ID: number; unitID: number }>('SELECT * FROM stays WHERE unitID = ?', rooms[0])!)
  expect(await evening()).toBeUndefined()
})

test('a cleaning that was interrupted by "do not disturb" can be finished after the day was planned again', async () => {
  const { db, ann, ben, all, mine, step } = await openDay()
  const room = (await mine(ben, 2)).find(({ workUnit }) => workUnit.name === '102')!
  await step(ben, room, 'in_progress')
  await step(ann, room, 'delay')
  invalidatePlans(db, 1)
  // The guest leaves today, so the cleaning waits for that again.
  expect((await all()).find(({ ID }) => ID === room.ID)).toMatchObject({ workStatus: 'waiting' })
  expect(await step(ben, room, 'done', { seen: 'in_progress' })).toMatchObject({ success: true })
})

test('`since` tells devices which state is newer, also after late steps and "do not disturb"', async () => {
  const { ann, ben, mine, all, step } = await openDay()
  const [room, otherRoom] = await mine(ben, 2)
  const now = async (ID: unknown) => (await all()).find(work => work.ID === ID)!
  const inspection = (await all()).find(({ previousWorkID }) => previousWorkID === room!.ID)!
  await step(ben, room!, 'in_progress')
  const createTime = Math.round(Date.now() / 1000) + 60
  goTo(8)
  await step(ann, inspection, 'in_progress')
  const { since } = await now(inspection.ID)
  await step(ben, room!, 'done', { seen: 'in_progress', createTime })
  expect(await now(inspection.ID)).toMatchObject({ workStatus: 'open', since })
  await step(ben, otherRoom!, 'delay')
  expect(await now(otherRoom!.ID)).toMatchObject({ workStatus: 'waiting', since })
  // Removing the sign changes `since` by only one second, since the app shows for how long the work has been in
  // progress or paused.
  for (const [status, hour] of [
    ['in_progress', 9],
    ['paused', 10],
  ] as const) {
    await step(ben, otherRoom!, 'delay')
    await step(ben, otherRoom!, 'in_progress')
    const before = await step(ben, otherRoom!, status)
    goTo(hour)
    await step(ben, otherRoom!, 'remove_dnd')
    expect(await now(otherRoom!.ID)).toMatchObject({ workStatus: status, since: before.since + 1 })
  }
})

test.for([
  ['another phone of the user', 'in_progress'],
  ['the overview', 'in_progress'],
  // Many hotels finish rooms without starting them first, so the status is still "open".
  ['the overview', 'open'],
  ['an early departure', 'open'],
  ['another phone of the user', 'in_progress', 'answers'],
  ['a supervisor', 'in_progress', 'answers'],
] as const)(
  'a late "done" does not clean a room that has become dirty since, by %s, when it was %s',
  async ([by, seen, answers]) => {
    const { db, ann, mine, all, rooms, step, setStatus, clean } = await openDay()
    const [room] = await mine(ann, 2)
    const work = () => all().then(works => works.find(({ ID }) => ID === room!.ID))
    if (seen === 'in_progress') await step(ann, room!, seen)
    const createTime = Math.round(Date.now() / 1000) + 60
    goTo(8)
    if (by === 'the overview') await setStatus(ann, room!.unitID, 'dirty')
    else if (by === 'a supervisor') await setStatus(ann, room!.unitID, 'pickup')
    else if (by === 'an early departure') {
      recordDeparture(db, db.get<{ ID: number; unitID: number }>('SELECT * FROM stays WHERE unitID = ?', rooms[0])!)
    } else {
      await clean(ann, room!)
      await step(ann, room!, 'open')
    }
    // Checklist answers that were given before the "done" arrive first, and start the work.
    if (answers) await step(ann, room!, 'in_progress')
    const late = await step(ann, room!, 'done', { seen, createTime })
    // The late "done" is rejected if the same user has started or finished the room since.
    expect(late.success).toBe(by !== 'another phone of the user' && !answers)
    const workStatus = answers ? 'in_progress' : 'open'
    const housekeepingStatus = by === 'a supervisor' ? 'pickup' : 'dirty'
    expect(await work()).toMatchObject({ workStatus, workUnit: { housekeepingStatus } })
    goTo(9)
    await clean(ann, room!)
    expect(db.all("SELECT 1 FROM works WHERE status = 'inspection_pending'")).toHaveLength(1)
  },
)

test('a late "done" counts for work other than cleaning, even if the room has become dirty since', async () => {
  const { db, ann, mine, step, setStatus } = await openDay()
  const [service] = await mine(ann, 2)
  db.run("UPDATE routines SET type = 'guestService' WHERE ID = ?", Number(service!.routineID))
  await step(ann, service!, 'in_progress')
  const createTime = Math.round(Date.now() / 1000) + 60
  goTo(8)
  await setStatus(ann, service!.unitID, 'dirty')
  expect(await step(ann, service!, 'done', { seen: 'in_progress', createTime })).toMatchObject({ success: true })
})

test('a room that somebody forgot to finish is planned again the next day', async () => {
  const { db, ben, mine, describeRooms, step, leaving } = await openDay()
  goTo(11)
  recordDeparture(db, leaving)
  await step(ben, (await mine(ben, 2))[0]!, 'in_progress')
  expect((await describeRooms())[1]).toBe('102 dirty: in_progress, waiting')
  goTo(7, today + 1)
  expect((await describeRooms(today + 1))[1]).toBe('102 dirty: open, waiting')
})

test.for<[string, (db: Database, day: string) => unknown]>([
  ['reports sick', (db, day) => saveAbsence(db, 2, { absenceStart: day, absenceEnd: day })],
  ['leaves the cleaning group', db => setGroups(db, 2, 1, [])],
  ['no longer works here', db => db.run("UPDATE memberships SET isActivated = '0' WHERE userID = 2")],
  [
    'starts only tomorrow',
    db => {
      db.run('UPDATE users SET startDate = ? WHERE ID = 2', (today + 1) * 86_400)
      db.run('UPDATE workDays SET isStale = 1')
    },
  ],
])('if a user %s, the others get the rooms', async ([how, leave]) => {
  const { db, ann, ben, cleaning, mine, all, step, call } = await openDay()
  db.run('DELETE FROM routineStaff WHERE userID = 2')
  db.insert('routineGroups', { routineID: cleaning, groupID: 3, capacity: 100 })
  const [startedRoom, open] = await mine(ben, 2)
  await step(ben, startedRoom!, 'in_progress')
  await call(ann, 'work/passOnWork', { workID: [open!.ID], userID: 2 })
  await step(ben, open!, 'in_progress')
  await step(ben, open!, 'paused')
  db.insert('routineStaff', { routineID: cleaning, userID: 4, capacity: 100 })
  const day = dayText(today)
  const candidates = async () => {
    const { result } = await call(ann, 'work/userCredits.json', { quorlID: 1, day, routineID: cleaning })
    return Object.keys(result.creditsCapacity)
  }
  expect(await candidates()).toEqual(['2', '4'])
  leave(db, day)
  expect(await candidates()).toEqual(['4'])
  const isHere = db.get("SELECT 1 FROM memberships WHERE userID = 2 AND isActivated = '1'")
  // Only a user who still works in the hotel finishes the room in progress.
  const staysInHotel = how === 'leaves the cleaning group'
  const newAssignees = (staysInHotel ? [open] : [open, startedRoom]).map(work => [work!.ID, 4])
  expect((await mine(ann, 4)).map(({ ID, userID }) => [ID, userID])).toEqual(newAssignees)
  expect((await all()).find(({ ID }) => ID === startedRoom!.ID)).toMatchObject(
    staysInHotel ? { userID: 2, workStatus: 'in_progress' } : { userID: 4, workStatus: 'paused' },
  )
  expect((await call(ben, 'work/details', { workID: open!.ID })).work?.userID).toBe(isHere ? 4 : undefined)
  if (!isHere) return
  // Ben may have been in the room until then, so he can still finish it.
  await step(ben, startedRoom!, 'done')
  const finished = { userID: 2, workStatus: 'inspection_pending' }
  expect((await all()).find(({ ID }) => ID === startedRoom!.ID)).toMatchObject(finished)
})

test('new staff get rooms from their first day on, in every time zone', async () => {
  const { db, ann, cleaning, call } = await openDay()
  db.run('UPDATE users SET startDate = ? WHERE ID = 2', today * 86_400)
  for (const timezone of ['Pacific/Tongatapu', 'Pacific/Midway']) {
    db.run('UPDATE quorls SET timezone = ?', timezone)
    const isThere = async (day: number) => {
      const asked = { quorlID: 1, day: dayText(day), routineID: cleaning }
      return '2' in (await call(ann, 'work/userCredits.json', asked)).result.creditsCapacity
    }
    expect([await isThere(today - 1), await isThere(today)]).toEqual([false, true])
  }
})

test('new staff share the rooms from their first day on, even on days that were planned before', async () => {
  const { db, ann, post, cleaning, describeRooms } = await openDay()
  db.insert('routineGroups', { routineID: cleaning, groupID: 3, capacity: 100 })
  const cleaners = async () => {
    for (const day of [today, today + 1]) await describeRooms(day)
    return db
      .all<{ users: string }>(
        `SELECT group_concat(DISTINCT userID ORDER BY userID) AS users FROM works WHERE routineID = ? GROUP BY day`,
        cleaning,
      )
      .map(({ users }) => users)
  }
  expect(await cleaners()).toEqual(['2', '2'])
  const [pwd1, startDate] = ['first password', dayText(today + 1)]
  const person = { givenName: 'Eva', surName: 'Ek', gender: 'female', pwd1, pwd2: pwd1, groups: [3], startDate }
  const { userID } = (await post('/user/register', person, { ...ann })).json()
  const change = (more: object) => post('/user/changeUserSettings', { userID, ...more }, { ...ann })
  const leave = (hasLeft: boolean) => post('/admin/setHasLeft', { userID, quorlID: 1, hasLeft }, { ...ann })
  expect(await cleaners()).toEqual(['2', `2,${userID}`])
  await change({ startDate: dayText(today + 2) })
  expect(await cleaners()).toEqual(['2', '2'])
  await change({ startDate: dayText(today) })
  expect(await cleaners()).toEqual([`2,${userID}`, `2,${userID}`])
  await leave(true)
  expect(await cleaners()).toEqual(['2', '2'])
  await leave(false)
  expect(await cleaners()).toEqual([`2,${userID}`, `2,${userID}`])
})

test('a user who joins another hotel shares its rooms from the next day on, and gets none from colleagues at home', async () => {
  const { db, cleaning, describeRooms } = await openDay()
  db.run("UPDATE quorls SET chain = 'Coast'")
  db.run("INSERT INTO groups (ID, quorlID, name, isPublic) VALUES (9, 2, 'Rooms', 1)")
  db.run('UPDATE groups SET isOpen = 1')
  for (const userID of [3, 4]) db.insert('routineStaff', { routineID: cleaning, userID, capacity: 100 })
  db.run('UPDATE routineStaff SET capacity = 1 WHERE userID = 2')
  for (const day of [today, today + 1]) await describeRooms(day)
  db.run('UPDATE routineStaff SET capacity = 100 WHERE userID = 2')
  const begin = (userID: number, from: number, to: number, group: number) => {
    setConnectedGroups(db, userID, userID, from, { [to]: { groups: [group], addedGroups: [group], removedGroups: [] } })
    return db
      .all<{ userID: number }>('SELECT userID FROM works WHERE routineID = ? ORDER BY day, userID', cleaning)
      .map(one => one.userID)
  }
  expect(begin(2, 1, 2, 9)).toEqual([4, 4, 4, 4])
  expect(begin(3, 2, 1, 3)).toEqual([4, 4, 3, 4])
})

test('a user who is back early gets a share of the rooms, today and on the following days', async () => {
  const { db, ben, cleaning, get, describeRooms } = await openDay()
  db.insert('routineStaff', { routineID: cleaning, userID: 4, capacity: 100 })
  saveAbsence(db, 2, { absenceStart: dayText(today), absenceEnd: dayText(today + 5) })
  const cleaners = async (day: number) => {
    await describeRooms(day)
    return db
      .all<{ userID: number }>(
        'SELECT userID FROM works WHERE routineID = ? AND day = ? ORDER BY userID',
        cleaning,
        day,
      )
      .map(({ userID }) => userID)
  }
  expect([await cleaners(today), await cleaners(today + 1)]).toEqual([
    [4, 4],
    [4, 4],
  ])
  expect((await get('/user/endAbsence', { ...ben })).json().success).toBe(true)
  expect([await cleaners(today), await cleaners(today + 1)]).toEqual([
    [2, 4],
    [2, 4],
  ])
  // Each room has five credits, and Ben's day has space for only four.
  saveAbsence(db, 2, { absenceStart: dayText(today), absenceEnd: dayText(today + 5) })
  expect(await cleaners(today)).toEqual([4, 4])
  db.run('UPDATE routineStaff SET capacity = 4 WHERE userID = 2')
  await get('/user/endAbsence', { ...ben })
  expect(await cleaners(today)).toEqual([4, 4])
})

test('a user who was marked absent by mistake gets back the room in progress', async () => {
  const { db, ben, cleaning, get, mine, step, describeRooms } = await openDay()
  const [, room] = await mine(ben, 2)
  await step(ben, room!, 'in_progress')
  db.insert('routineStaff', { routineID: cleaning, userID: 4, capacity: 100 })
  const holder = async () => {
    await describeRooms()
    return db.get('SELECT userID, status FROM works WHERE ID = ?', Number(room!.ID))
  }
  saveAbsence(db, 2, { absenceStart: dayText(today), absenceEnd: dayText(today) })
  expect(await holder()).toEqual({ userID: 4, status: 'paused' })
  await get('/user/endAbsence', { ...ben })
  expect(await holder()).toEqual({ userID: 2, status: 'paused' })
})

test('the notification of an assigned room ends when the room is reassigned, and at midnight', async () => {
  const { db, ann, ben, mine, call, describeRooms } = await openDay()
  const rooms = (await mine(ben, 2)).map(({ ID }) => ID)
  const asked = () => db.all("SELECT userID FROM notifications WHERE action = 'assign' AND isOpen = 1")
  const pass = (userID: number) => call(ann, 'work/passOnWork', { workID: rooms[0], userID })
  await pass(4)
  await pass(2)
  expect(asked()).toEqual([{ userID: 2 }])
  goTo(7, today + 1)
  await describeRooms(today + 1)
  expect(asked()).toEqual([])
})

test("a reassigned room does not count the previous user's time, and their queued answers still count", async () => {
  const { db, ann, ben, enter, mine, step, call } = await openDay()
  const dora = enter(4)
  const [room] = await mine(ben, 2)
  const quests = ['Towels', 'Soap', 'Mirror'].map(quest => ({
    quest,
    questType: 'quest' as const,
    response: 'none' as const,
  }))
  const checklist = saveChecklist(db, 1, null, { quests, mode: 'alone' })
  db.run('UPDATE workEntries SET checklistID = ?', checklist.ID)
  const { ID: entryID } = db.get<{ ID: number }>('SELECT ID FROM workEntries WHERE workID = ?', Number(room!.ID))!
  const answer = (who: object, at: number, createTime: number) =>
    call(who, 'checklists/respond', {
      checklistID: checklist.ID,
      questID: checklist.quests[at]!.ID,
      state: 'done',
      item: { workGroupID: room!.ID, workID: entryID, labelID: null },
      createTime,
    })
  const time = (hours: number) => toUnixTime({ day: today, seconds: hours * 3600 }, 'Europe/London')

  goTo(8)
  await step(ben, room!, 'in_progress')
  goTo(9)
  await step(ben, room!, 'paused')
  // Ben answered at 8:30, but his answer arrives after he paused, because its photo took long to upload.
  await answer(ben, 2, time(8.5))
  expect((await mine(ben, 2)).map(({ workStatus }) => workStatus)).toContain('paused')
  goTo(10)
  await call(ann, 'work/passOnWork', { workID: room!.ID, userID: 4 })
  expect((await mine(dora, 4)).map(({ workStatus }) => workStatus)).toContain('paused')
  goTo(11)
  await answer(dora, 1, time(11))
  goTo(11.2)
  // Ben's answers arrive late, because he was offline.
  expect([await answer(ben, 0, time(9)), await answer(ben, 2, time(11.1))]).toMatchObject([
    { success: true },
    { success: false },
  ])
  goTo(11.5)
  expect((await step(dora, room!, 'done')).success).toBe(true)

  const asked = { quorlID: 1, startTime: dayText(today), count: 'all', sort: 'time_ASC' }
  const { workStatusChanges } = await call(ann, 'workStatusChange.json', asked)
  expect(workStatusChanges.map((one: DayStatusChange) => [one.assignedUserID, one.newStatus]).slice(0, 4)).toEqual([
    [2, 'in_progress'],
    [2, 'paused'],
    [4, 'in_progress'],
    [4, 'inspection_pending'],
  ])
  const { value } = await worksBetween(db, 1, 'housekeeping', today, today).next()
  expect(minutesOf(value!.works.find(({ ID }) => ID === Number(room!.ID))!)).toBe(30)
})

const looks = ['untouched', 'forgotten', 'left for a break']
test.for(looks)('a room that looked %s and was reassigned belongs to the user who cleaned it offline', async looks => {
  const { db, ann, ben, enter, mine, all, step, call } = await openDay()
  const tappedAt = (hours: number) => ({
    createTime: toUnixTime({ day: today, seconds: hours * 3600 }, 'Europe/London'),
  })
  const [cleaned, otherRoom] = await mine(ben, 2)
  const isBegun = looks === 'forgotten'
  goTo(8.5)
  if (looks === 'left for a break') {
    for (const work of [cleaned, otherRoom]) for (const one of ['in_progress', 'paused']) await step(ben, work!, one)
  }
  goTo(8.9)
  if (isBegun) for (const work of [cleaned, otherRoom]) await step(ben, work!, 'in_progress')
  goTo(9)
  await call(ann, 'work/passOnWork', { workID: [cleaned!.ID, otherRoom!.ID], userID: 4 })
  await step(enter(4), otherRoom!, 'in_progress')
  goTo(10)
  const late = async (work: WorkGroup) => [
    isBegun || (await step(ben, work, 'in_progress', { seen: work.workStatus, ...tappedAt(8.9) })).success,
    (await step(ben, work, 'done', { seen: 'in_progress', ...tappedAt(9.5) })).success,
  ]
  expect([await late(cleaned!), await late(otherRoom!)]).toEqual([
    [true, true],
    [isBegun, false],
  ])
  const now = await all()
  const finalWorks = [cleaned, otherRoom].map(work => now.find(({ ID }) => ID === work!.ID)!)
  expect(finalWorks.map(({ userID, workStatus }) => [userID, workStatus])).toEqual([
    [2, 'inspection_pending'],
    [4, 'in_progress'],
  ])
  const openNotifications = db.all(
    'SELECT entryID, action FROM notifications WHERE userID = 4 AND isOpen = 1 ORDER BY entryID',
  )
  expect(openNotifications).toEqual([
    { entryID: cleaned!.ID, action: 'takeOff' },
    { entryID: otherRoom!.ID, action: 'assign' },
  ])
  const { value } = await worksBetween(db, 1, 'housekeeping', today, today).next()
  expect(minutesOf(value!.works.find(({ ID }) => ID === Number(cleaned!.ID))!)).toBe(36)
  // Reports add up the times between these steps.
  const steps = db.all('SELECT newStatus FROM workChanges WHERE workID = ? ORDER BY ID', Number(cleaned!.ID))
  expect(steps.slice(looks === 'left for a break' ? 2 : 0)).toEqual([
    { newStatus: 'in_progress' },
    { newStatus: 'inspection_pending' },
  ])
})

test('the user in a room can finish it, even if others have marked it as pickup or reassigned it', async () => {
  const { ann, ben, call, mine, setStatus, step, describeRooms } = await openDay()
  const [begun, untouched] = await mine(ben, 2)
  await step(ben, begun!, 'in_progress')
  await setStatus(ann, begun!.unitID, 'pickup')
  await call(ann, 'work/passOnWork', { workID: untouched!.ID, userID: 4 })
  expect((await step(ben, begun!, 'done', { seen: 'in_progress' })).success).toBe(true)
  // Many hotels finish rooms without starting them first.
  expect((await step(ben, untouched!, 'done', { seen: 'waiting' })).success).toBe(true)
  expect((await describeRooms()).slice(0, 2)).toEqual([
    '101 clean: inspection_pending, open',
    '102 clean: inspection_pending, open',
  ])
})

test('a room that was reassigned and assigned back can be finished', async () => {
  const { ann, ben, call, mine, step } = await openDay()
  const [room] = await mine(ben, 2)
  await step(ben, room!, 'in_progress')
  for (const userID of [4, 2]) await call(ann, 'work/passOnWork', { workID: room!.ID, userID })
  expect(await step(ben, room!, 'done', { seen: 'in_progress' })).toMatchObject({ success: true })
})

test('a "Start" is rejected if the room was reassigned less than a minute ago', async () => {
  const { ann, ben, call, mine, step } = await openDay()
  const [room] = await mine(ben, 2)
  const createTime = Math.round(Date.now() / 1000) + 5
  await call(ann, 'work/passOnWork', { workID: room!.ID, userID: 4 })
  goTo(7.01)
  expect(await step(ben, room!, 'in_progress', { createTime })).toMatchObject({ success: false })
})

test.for([
  ['clean', 'inspection_pending, open'],
  ['inspected', 'done, done'],
])('a cleaning can be finished, even if a supervisor has already marked the room as %s', async ([state, works]) => {
  const { db, ann, ben, mine, setStatus, step, describeRooms } = await openDay()
  const [room, unheard] = await mine(ben, 2)
  const createTime = Math.round(Date.now() / 1000) + 60
  await step(ben, room!, 'in_progress')
  goTo(7.5)
  for (const { unitID } of [room!, unheard!]) await setStatus(ann, unitID, state!)
  goTo(8)
  const responses = [
    await step(ben, room!, 'paused', { seen: 'in_progress' }),
    await step(ben, room!, 'done', { seen: 'in_progress' }),
    await step(ben, unheard!, 'in_progress', { seen: 'waiting', createTime }),
    await step(ben, unheard!, 'paused', { seen: 'waiting', createTime: createTime + 300 }),
    await step(ben, unheard!, 'done', { seen: 'in_progress', createTime: createTime + 600 }),
  ]
  expect(responses.map(({ success }) => success)).toEqual([true, true, true, true, true])
  expect((await describeRooms()).slice(0, 2)).toEqual([`101 ${state}: ${works}`, `102 ${state}: ${works}`])
  const { value } = await worksBetween(db, 1, 'housekeeping', today, today).next()
  expect(minutesOf(value!.works.find(({ ID }) => ID === Number(room!.ID))!)).toBe(30)
})

test('a user who is cleaning a room goes on with it, even if it was reassigned and has become dirty since', async () => {
  const { ann, ben, call, enter, mine, setStatus, step, describeRooms } = await openDay()
  const [room] = await mine(ben, 2)
  const began = Math.round(Date.now() / 1000) + 60
  goTo(9)
  await call(ann, 'work/passOnWork', { workID: room!.ID, userID: 4 })
  await setStatus(ann, room!.unitID, 'dirty')
  goTo(10)
  expect((await step(ben, room!, 'in_progress', { seen: 'open', createTime: began })).success).toBe(true)
  // Once Ben has started the room, the new assignee can't start it: both would clean it.
  expect((await step(enter(4), room!, 'in_progress', { seen: 'open' })).success).toBe(false)
  expect((await step(ben, room!, 'done', { seen: 'in_progress' })).success).toBe(true)
  expect((await describeRooms())[0]).toBe('101 clean: inspection_pending, open')
})

test('the time for a room counts from "Start", even if it was assigned to the user later', async () => {
  const { db, ann, ben, mine, step, call } = await openDay()
  const [room] = await mine(ben, 2)
  await call(ann, `workGroups/${room!.ID}/unassign`, {})
  goTo(9.5)
  await call(ann, 'work/passOnWork', { workID: room!.ID, userID: 2 })
  goTo(10)
  await step(ben, room!, 'in_progress', { createTime: toUnixTime({ day: today, seconds: 9 * 3600 }, 'Europe/London') })
  await step(ben, room!, 'done')
  const { value } = await worksBetween(db, 1, 'housekeeping', today, today).next()
  expect(minutesOf(value!.works.find(({ ID }) => ID === Number(room!.ID))!)).toBe(60)
})

test('resuming a room after a break is rejected if it was reassigned meanwhile', async () => {
  const { ann, ben, call, mine, step } = await openDay()
  const [room] = await mine(ben, 2)
  for (const one of ['in_progress', 'paused']) await step(ben, room!, one)
  await call(ann, 'work/passOnWork', { workID: room!.ID, userID: 4 })
  goTo(9)
  expect((await step(ben, room!, 'in_progress', { seen: 'paused' })).success).toBe(false)
})

test('a late "Start" from another phone does not count any time twice', async () => {
  const { ben, all, mine, step } = await openDay()
  const [room] = await mine(ben, 2)
  const tapped = Math.round(Date.now() / 1000) + 60
  goTo(8)
  for (const one of ['in_progress', 'paused', 'in_progress']) await step(ben, room!, one)
  const since = Math.round(Date.now() / 1000)
  goTo(9)
  await step(ben, room!, 'in_progress', { seen: 'open', createTime: tapped })
  expect((await all()).find(({ ID }) => ID === room!.ID)).toMatchObject({ since })
})

test('a user who started a room offline gets it, while a supervisor only helps its assignee', async () => {
  const { db, ann, ben, mine, step, call } = await openDay()
  const tapped = { createTime: toUnixTime({ day: today, seconds: 16 * 3600 }, 'Europe/London') }
  const [late, free] = await mine(ben, 2)
  const holder = (work: WorkGroup) =>
    db.get<{ userID: number }>('SELECT userID FROM works WHERE ID = ?', Number(work.ID))
  goTo(15)
  await call(ann, 'work/passOnWork', { workID: late!.ID, userID: 1 })
  await call(ann, 'work/passOnWork', { workID: late!.ID, userID: 4 })
  await call(ann, `workGroups/${free!.ID}/unassign`, {})
  db.run("UPDATE memberships SET states = 'external' WHERE userID = 2")
  goTo(17)
  // A supervisor who starts a room helps its assignee, and doesn't take it over.
  await step(ann, late!, 'in_progress', tapped)
  expect(holder(late!)).toEqual({ userID: 4 })
  await step(ann, late!, 'abort')
  await step(ben, free!, 'in_progress', tapped)
  expect(holder(free!)).toEqual({ userID: 2 })
  goTo(7, today + 1)
  await mine(ben, 2, { day: dayText(today + 1) })
  await step(ben, late!, 'in_progress', { createTime: tapped.createTime + 7200 })
  expect(holder(late!)).toEqual({ userID: 2 })
  expect(db.all('SELECT action FROM notifications WHERE userID = 4 AND isOpen = 1')).toEqual([])
})

test('a free room is free again if the user aborts it, but their own room stays assigned', async () => {
  const { db, ann, ben, call, mine, step } = await openDay()
  const [own, free] = await mine(ben, 2)
  await call(ann, `workGroups/${free!.ID}/unassign`, {})
  const holderAfter = async (work: WorkGroup) => {
    for (const one of ['in_progress', 'abort']) await step(ben, work, one)
    // Replanning the day must not assign the room to Ben again.
    invalidatePlans(db, 1)
    await mine(ben, 2)
    return db.get('SELECT userID FROM works WHERE ID = ?', Number(work.ID))
  }
  expect([await holderAfter(own!), await holderAfter(free!)]).toEqual([{ userID: 2 }, { userID: null }])
})

test('a free room belongs to the user who started it offline, even if it was assigned to somebody else since', async () => {
  const { ann, ben, all, call, enter, mine, step } = await openDay()
  const [room] = await mine(ben, 2)
  const tappedAt = (hours: number) => ({
    createTime: toUnixTime({ day: today, seconds: hours * 3600 }, 'Europe/London'),
  })
  await call(ann, `workGroups/${room!.ID}/unassign`, {})
  goTo(10)
  await call(ann, 'work/passOnWork', { workID: room!.ID, userID: 2 })
  goTo(11)
  const dora = enter(4)
  await step(dora, room!, 'in_progress', { seen: 'open', ...tappedAt(9.5) })
  await step(dora, room!, 'done', { seen: 'in_progress', ...tappedAt(10.5) })
  const now = (await all()).find(({ ID }) => ID === room!.ID)
  expect(now).toMatchObject({ userID: 4, workStatus: 'inspection_pending' })
})

test('a clean room that was not inspected is inspected on the next day, unless it has been used', async () => {
  const { db, ann, ben, clean, leaving, mine, step, describeRooms } = await openDay()
  goTo(9)
  recordDeparture(db, leaving)
  const next = db.get<{ ID: number; unitID: number }>("SELECT * FROM stays WHERE state = 'expected'")!
  db.run('DELETE FROM stays WHERE ID = ?', next.ID)
  const [vacated] = (await mine(ben, 2)).filter(({ workUnit }) => workUnit.name === '102')
  await clean(ben, vacated!)
  for (const day of [today + 1, today + 2]) {
    goTo(7, day)
    expect((await describeRooms(day))[1]).toBe('102 clean: open')
  }
  const [inspectionWork] = (await mine(ann, 1, { day: dayText(today + 2) })).filter(
    ({ workUnit }) => workUnit.name === '102',
  )
  expect(inspectionWork!.userID).toBe(1)
  // The inspector finds that the room isn't clean, and sends it back.
  await step(ann, { ID: inspectionWork!.previousWorkID }, 'rework')
  expect((await describeRooms(today + 2))[1]).toBe('102 pickup: rework, waiting')
  const [rework] = (await mine(ben, 2, { day: dayText(today + 2) })).filter(({ workUnit }) => workUnit.name === '102')
  await clean(ben, rework!)
  await clean(ann, inspectionWork!)
  expect((await describeRooms(today + 2))[1]).toBe('102 inspected: done, done')
  goTo(7, today + 3)
  expect((await describeRooms(today + 3))[1]).toBe('102 inspected: ')
})

test('a clean room does not wait for an inspection if the hotel no longer inspects', async () => {
  const { db, ben, clean, inspection, leaving, mine, describeRooms } = await openDay()
  recordDeparture(db, leaving)
  db.run("DELETE FROM stays WHERE state = 'expected'")
  await clean(
    ben,
    (await mine(ben, 2)).find(({ workUnit }) => workUnit.name === '102')!,
  )
  db.run('UPDATE settingGroups SET isActive = 0 WHERE routineID = ?', inspection)
  goTo(7, today + 1)
  expect((await describeRooms(today + 1))[1]).toBe('102 clean: ')
})

test('an inspection from the day before has to wait once the room has been used', async () => {
  const { db, ben, clean, leaving, mine, describeRooms } = await openDay()
  recordDeparture(db, leaving)
  await clean(
    ben,
    (await mine(ben, 2)).find(({ workUnit }) => workUnit.name === '102')!,
  )
  db.run("UPDATE stays SET arrival = arrival + 1, departure = departure + 1 WHERE state = 'expected'")
  goTo(7, today + 1)
  expect((await describeRooms(today + 1))[1]).toBe('102 clean: open')
  const next = db.get<{ ID: number; unitID: number }>("SELECT * FROM stays WHERE state = 'expected'")!
  recordArrival(db, next)
  recordDeparture(db, next)
  expect((await describeRooms(today + 1))[1]).toBe('102 dirty: open, waiting')
})

test.for<[string, number]>([
  ['the previous assignee', 2],
  ['another user who is present', 4],
])('a room that is sent back the next morning is assigned to %s immediately, with the reason', async ([, userID]) => {
  const { db, ann, ben, clean, cleaning, enter, leaving, mine, step, describeRooms } = await openDay()
  recordDeparture(db, leaving)
  await clean(
    ben,
    (await mine(ben, 2)).find(({ workUnit }) => workUnit.name === '102')!,
  )
  db.run("DELETE FROM stays WHERE state = 'expected'")
  // Dora's day is full.
  db.insert('routineStaff', { routineID: cleaning, userID: 4, capacity: 1 })
  goTo(7, today + 1)
  const day = dayText(today + 1)
  await describeRooms(today + 1)
  if (userID !== 2) saveAbsence(db, 2, { absenceStart: day, absenceEnd: day })
  const [inspectionWork] = (await mine(ann, 1, { day })).filter(({ workUnit }) => workUnit.name === '102')
  await step(ann, { ID: inspectionWork!.previousWorkID }, 'rework', { result: '<p>Mirror</p>' })
  const works = await mine(userID === 2 ? ben : enter(userID), userID, { day })
  const again = works.find(({ workUnit }) => workUnit.name === '102')
  expect(again).toMatchObject({ userID, workStatus: 'rework' })
  expect(db.all("SELECT userID, entryID, text FROM notifications WHERE action = 'regress'")).toEqual([
    { userID, entryID: again!.ID, text: 'Mirror' },
  ])
})

test('the overview shows the next arrival in a room that is ready, even without works', async () => {
  const { db, ann, call, rooms, describeRooms } = await openDay()
  const unitID = rooms[2]
  const ID = db.insert('stays', { unitID, arrival: today, departure: today + 1, eta: 840 })
  expect(await describeRooms()).toContain('103 inspected: ')
  const arrival = async (day: number) =>
    (await call(ann, 'workUnits.json', { quorlID: 1, day: dayText(day) })).workUnits[2].eta
  expect([await arrival(today), await arrival(today + 1)]).toEqual([840, undefined])
  recordArrival(db, { ID, unitID })
  expect(await arrival(today)).toBeUndefined()
})

test("a guest who has the room for some hours does not hide the front desk's notes about the next one", async () => {
  const { db, all, rooms } = await openDay()
  db.run("UPDATE workSettings SET settingCondition = 'checkin' WHERE settingCondition = 'stay'")
  for (const [traces, departure] of [['Desk', today] as const, ['Cot', today + 1] as const]) {
    db.insert('stays', { unitID: rooms[2], arrival: today, departure, traces })
  }
  const work = (await all()).find(({ unitID }) => unitID === rooms[2])
  expect(work?.works.checkin?.fromUnitStatus?.custom.text).toBe('Cot')
})
