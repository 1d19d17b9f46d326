import { afterEach, expect, test, vi } from 'vitest'
import type { DayStatusChange, WorkGroup } from '../../api/operations/works/records.ts'
import { saveChecklist } from '../checklists/checklists.ts'
import type { Database } from '../core/data/database.ts'
import { dayOf, momentOf } from '../core/time/localTime.ts'
import { saveAbsence } from '../user/profile/absencePlan.ts'
import { connect, setGroups } from '../user/profile/places.ts'
import { openRooms } from './fixture.ts'
import { minutesOf, worksBetween } from './paper/doneWork.ts'
import { plansChanged } from './works/days.ts'
import { guestCame, guestLeft, letTimePass } from './pms/guests.ts'
import { dayText } from './works/records.ts'

afterEach(() => void vi.useRealTimers())

const today = dayOf({ year: 2027, month: 6, dayOfMonth: 23 })
const goTo = (hours: number, day = today) =>
  void vi.setSystemTime(momentOf({ day, seconds: hours * 3600 }, 'Europe/London') * 1000)

async function openDay() {
  vi.useFakeTimers({ toFake: ['Date'] })
  goTo(7)
  const hotel = await openRooms()
  const { db, ann, call, rooms, step } = hotel
  return {
    ...hotel,
    /** "101 dirty: open, waiting" is a room, and its cleaning and inspection on a day. */
    async told(day = today): Promise<string[]> {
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

test('a room is cleaned again after each guest who leaves, whenever she does', async () => {
  const { db, ann, ben, mine, told, clean, step, setStatus, leaving, rooms } = await openDay()
  const [staying, changing] = await mine(ben, 2)
  await clean(ben, staying!)
  expect(await told()).toEqual([
    '101 clean: inspection_pending, open',
    '102 dirty: waiting, waiting',
    '103 inspected: ',
  ])
  goTo(11)
  const stay = db.get<{ ID: number; unitID: number }>('SELECT * FROM stays WHERE unitID = ?', rooms[0])!
  guestLeft(db, stay)
  expect((await told())[0]).toBe('101 dirty: open, waiting')
  expect((await mine(ben, 2))[0]).toMatchObject({ ID: staying!.ID, conditions: ['checkout'] })

  // Somebody found the next room empty before the front desk heard of it.
  await clean(ben, changing!)
  goTo(12)
  guestLeft(db, leaving)
  expect((await told())[1]).toBe('102 clean: inspection_pending, open')
  const next = db.get<{ ID: number; unitID: number }>("SELECT * FROM stays WHERE state = 'expected'")!
  const stays = async (from: number, until: number, departure: number, meanwhile: () => Promise<unknown>) => {
    db.run("UPDATE stays SET state = 'expected', departure = ? WHERE ID = ?", departure, next.ID)
    goTo(from)
    guestCame(db, next)
    goTo(from + 0.5)
    await meanwhile()
    goTo(until)
    guestLeft(db, next)
    return (await told())[1]
  }
  const isUsed = '102 dirty: open, waiting'
  // A supervisor approves of it late, and the next guest comes for some hours only.
  expect(await stays(13, 14, today, () => setStatus(ann, next.unitID, 'inspected'))).toBe(isUsed)
  // So does another one, who has her key before the room is ready.
  await step(ben, changing!, 'in_progress')
  expect(await stays(14.2, 14.9, today, () => step(ben, changing!, 'done'))).toBe(isUsed)
  // It is cleaned again for her, and she moves to another room.
  expect(await stays(15, 17, today + 2, () => clean(ben, changing!))).toBe(isUsed)
})

test('reports tell how long a room took after its guest had left, not what was done for her before', async () => {
  const { db, ben, mine, step, rooms } = await openDay()
  const [room] = await mine(ben, 2)
  const takes = async (from: number, to: number) => {
    goTo(from)
    await step(ben, room!, 'in_progress')
    goTo(to)
    await step(ben, room!, 'done')
  }
  await takes(8, 8.5)
  guestLeft(db, db.get<{ ID: number; unitID: number }>('SELECT * FROM stays WHERE unitID = ?', rooms[0])!)
  await mine(ben, 2)
  await takes(12, 13)
  const { value } = await worksBetween(db, 1, 'housekeeping', today, today).next()
  expect(minutesOf(value!.works.find(({ ID }) => ID === Number(room!.ID))!)).toBe(60)
})

/** Whoever comes into 103 wants a cot. */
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

test('a room that was left dirty has been cleaned, though its next guest then only needs a cot', async () => {
  const hotel = await openDay()
  const { db, ben, mine, all, step, clean, rooms } = hotel
  bookWithCot(hotel)
  db.run("UPDATE workUnits SET housekeepingStatus = 'dirty' WHERE ID = ?", rooms[2])
  const room = (await mine(ben, 2)).find(({ unitID }) => unitID === rooms[2])!
  await clean(ben, room)
  const cleaned = { credits: 7, conditions: ['checkout', 'checkin'], flags: ['hasArrival'] }
  for (const workStatus of ['inspection_pending', 'open']) {
    plansChanged(db, 1)
    expect((await all()).find(({ ID }) => ID === room.ID)).toMatchObject({ ...cleaned, workStatus })
    await step(ben, room, 'open')
  }
  await clean(ben, room)
  expect((await all()).find(({ ID }) => ID === room.ID)!.workUnit.housekeepingStatus).toBe('clean')
})

test('a room that was found empty is ready for the next guest, though the front desk was heard first', async () => {
  const { db, ben, mine, told, step, leaving } = await openDay()
  const room = (await mine(ben, 2))[1]!
  await step(ben, room, 'in_progress')
  const createTime = Math.round(Date.now() / 1000) + 60
  goTo(8)
  guestLeft(db, leaving)
  await step(ben, room, 'done', { seen: 'in_progress', createTime })
  expect((await told())[1]).toBe('102 clean: inspection_pending, open')
})

test('a room whose guest is known to have left only after midnight is cleaned on the new day', async () => {
  const { db, ben, mine, told, step } = await openDay()
  db.run("DELETE FROM stays WHERE state = 'expected'")
  await step(ben, (await mine(ben, 2))[1]!, 'delay')
  goTo(0, today + 1)
  // Somebody looks at the new day before anything else happens in it.
  expect((await told(today + 1))[1]).toBe('102 dirty: ')
  letTimePass(db, 1)
  expect((await told(today + 1))[1]).toBe('102 dirty: open, waiting')
})

test('nobody awaits a guest who has left the day before, though somebody was given her room', async () => {
  const { db, ann, told, call, setStatus, rooms, cleaning } = await openDay()
  const unitID = rooms[0]
  db.run('UPDATE stays SET departure = ? WHERE unitID = ?', today + 1, unitID)
  expect((await told(today + 1))[0]).toBe('101 dirty: waiting, waiting')
  const planned = 'SELECT ID FROM works WHERE unitID = ? AND routineID = ? AND day = ?'
  const { ID } = db.get<{ ID: number }>(planned, unitID, cleaning, today + 1)!
  await call(ann, 'work/passOnWork', { workID: ID, userID: 1 })
  guestLeft(db, db.get<{ ID: number; unitID: number }>('SELECT * FROM stays WHERE unitID = ?', unitID)!)
  await setStatus(ann, unitID, 'inspected')
  goTo(7, today + 1)
  expect((await told(today + 1))[0]).toBe('101 inspected: ')
})

test('a supervisor gives rooms another state, also where nothing is to be done', async () => {
  const { ann, ben, told, mine, step, setStatus, rooms } = await openDay()
  const [first, , empty] = rooms
  expect((await setStatus(ben, empty, 'dirty')).success).toBe(false)
  await setStatus(ann, empty, 'out_of_service')
  expect((await told())[2]).toBe('103 out_of_service: ')
  await step(ben, (await mine(ben, 2))[0]!, 'delay')
  expect((await told())[0]).toBe('101 dirty: delay, waiting')
  goTo(7, today + 1)
  // Who wanted to be left alone is asked again.
  expect((await told(today + 1))[0]).toBe('101 dirty: open, waiting')
  expect((await told(today + 1))[2]).toBe('103 out_of_service: ')
  expect((await setStatus(ann, [first, empty], 'dirty')).success).toBe(true)
  expect(await told(today + 1)).toEqual([
    '101 dirty: open, waiting',
    '102 dirty: waiting, waiting',
    '103 dirty: open, waiting',
  ])
  await setStatus(ann, rooms, 'inspected')
  expect(await told(today + 1)).toEqual(rooms.map((_, at) => `10${at + 1} inspected: done, done`))
})

test('a room that a supervisor calls untidy is with somebody at once, however full the day is', async () => {
  const { db, ann, ben, mine, told, setStatus, rooms } = await openDay()
  await told()
  db.run('UPDATE routineStaff SET capacity = 1')
  await setStatus(ann, rooms[2], 'pickup')
  expect((await told())[2]).toBe('103 pickup: rework, waiting')
  expect((await mine(ben, 2)).find(({ workUnit }) => workUnit.name === '103')).toMatchObject({ userID: 2 })
})

test('a room that the next guest finds dirty is cleaned at once, not when she leaves', async () => {
  const { db, ann, ben, mine, told, clean, setStatus, leaving } = await openDay()
  guestLeft(db, leaving)
  await clean(ben, (await mine(ben, 2))[1]!)
  guestCame(db, db.get<{ ID: number; unitID: number }>("SELECT * FROM stays WHERE state = 'expected'")!)
  await setStatus(ann, leaving.unitID, 'dirty')
  expect((await told())[1]).toBe('102 dirty: open, waiting')
})

test('whoever comes after midnight for one night is left to sleep', async () => {
  const { db, told, rooms } = await openDay()
  const unitID = rooms[2]
  const ID = db.insert('stays', { unitID, arrival: today, departure: today + 1 })
  goTo(0, today + 1)
  expect((await told(today + 1))[2]).toBe('103 inspected: open, waiting')
  guestCame(db, { ID, unitID })
  expect((await told(today + 1))[2]).toBe('103 inspected: waiting, waiting')
})

test.for([
  ['dirty', 'open'],
  ['dirty', 'open', 'while she is there'],
  ['pickup', 'rework'],
])(
  'a room into which somebody only brings a cot is cleaned when its guest calls it %s',
  async ([state, workStatus, isThere]) => {
    const hotel = await openDay()
    const { db, ann, ben, mine, told, clean, step, setStatus, rooms } = hotel
    const stay = bookWithCot(hotel)
    await told()
    if (isThere)
      await step(
        ben,
        (await mine(ben, 2)).find(({ unitID }) => unitID === rooms[2])!,
        'in_progress',
      )
    guestCame(db, stay)
    await setStatus(ann, rooms[2], state!)
    plansChanged(db, 1)
    expect((await told())[2]).toBe(`103 ${state}: ${workStatus}, waiting`)
    const room = (await mine(ben, 2)).find(({ unitID }) => unitID === rooms[2])!
    const heard = db.all('SELECT userID, action FROM notifications WHERE entryID = ? AND isOpen = 1', Number(room.ID))
    expect(heard).toEqual([{ userID: 2, action: 'assign' }])
    // What she calls done is the cot, as long as her phone doesn't know.
    if (isThere) expect((await step(ben, room, 'done', { seen: 'in_progress' })).success).toBe(false)
    await clean(ben, room)
    expect((await told())[2]).toBe('103 clean: inspection_pending, open')
  },
)

test('what was begun before midnight is finished after it, and nothing else of that day', async () => {
  const { db, ben, mine, told, step, leaving } = await openDay()
  goTo(12)
  guestLeft(db, leaving)
  goTo(23)
  const [empty, occupied] = await mine(ben, 2)
  expect([empty!.workUnit.name, occupied!.workUnit.name]).toEqual(['102', '101'])
  await step(ben, empty!, 'in_progress')
  await step(ben, occupied!, 'in_progress')
  goTo(0.5, today + 1)
  expect(await told(today + 1)).toEqual([
    '101 dirty: open, waiting',
    '102 dirty: in_progress, waiting',
    '103 inspected: ',
  ])
  const list = await mine(ben, 2, { day: dayText(today + 1) })
  expect(list.map(({ ID, date }) => [ID, date])).toContainEqual([occupied!.ID, dayText(today)])
  for (const work of [empty!, occupied!]) expect((await step(ben, work, 'done')).success).toBe(true)
  expect((await told(today + 1)).slice(0, 2)).toEqual([
    '101 dirty: open, waiting',
    '102 clean: inspection_pending, open',
  ])
  expect(await step(ben, occupied!, 'open')).toMatchObject({ success: false })
})

test('nobody cleans a room today from the list of tomorrow, but a cot can be there before', async () => {
  const hotel = await openDay()
  const { ben, clean, mine, told, step } = hotel
  bookWithCot(hotel, today + 1)
  const [next, cot] = await mine(ben, 2, { day: dayText(today + 1) })
  await clean(ben, cot!)
  for (const one of ['in_progress', 'done']) expect(await step(ben, next!, one)).toMatchObject({ success: false })
  goTo(7, today + 1)
  const [room, , ready] = await told(today + 1)
  expect([room, ready]).toEqual(['101 dirty: open, waiting', '103 inspected: done'])
  expect(await step(ben, next!, 'in_progress')).toMatchObject({ success: true })
})

test('steps that had no connection count from when they were tapped, unless something newer has happened', async () => {
  const { db, ann, ben, mine, step, told, clean } = await openDay()
  const tappedAt = (hours: number) => ({ createTime: momentOf({ day: today, seconds: hours * 3600 }, 'Europe/London') })
  const [room] = await mine(ben, 2)
  goTo(10)
  await step(ben, room!, 'delay', tappedAt(9))
  await step(ben, room!, 'remove_dnd')
  await step(ben, room!, 'delay', tappedAt(9.5))
  expect(db.all('SELECT 1 FROM workUnits WHERE isDnd')).toEqual([])

  goTo(7, today + 1)
  // An answer has begun it, which he gave later and which was here first.
  await step(ben, room!, 'in_progress', tappedAt(14.2))
  expect(await step(ben, room!, 'in_progress', { seen: 'open', ...tappedAt(14) })).toMatchObject({ success: true })
  expect(await step(ben, room!, 'done', { seen: 'in_progress', ...tappedAt(14.5) })).toMatchObject({ success: true })
  expect((await told())[0]).toContain('inspection_pending')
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

test('a sign that somebody hangs at the door undoes no cleaning', async () => {
  const { db, ann, ben, enter, all, mine, call, step, told } = await openDay()
  const [room, taken] = await mine(ben, 2)
  const began = Math.round(Date.now() / 1000) + 60
  goTo(7.5)
  const { since } = await step(ann, room!, 'delay')
  goTo(7.6)
  // His answers have begun it, and were here first.
  await step(ben, room!, 'in_progress')
  await step(ben, room!, 'in_progress', { seen: 'open', createTime: began })
  expect(db.all("SELECT createTime FROM workChanges WHERE newStatus = 'in_progress'")).toEqual([{ createTime: began }])
  // Her device would show the sign again, were this older.
  expect((await all()).find(({ ID }) => ID === room!.ID)).toMatchObject({ workStatus: 'in_progress', since })
  await step(ann, room!, 'remove_dnd')
  await step(ann, room!, 'delay')
  goTo(9)
  await step(ben, room!, 'done', { seen: 'in_progress', createTime: began + 3600 })
  expect((await told())[0]).toBe('101 clean: inspection_pending, open')
  // Nor does it hide who went in since.
  await call(ann, 'work/passOnWork', { workID: taken!.ID, userID: 4 })
  for (const one of ['in_progress', 'delay']) await step(enter(4), taken!, one)
  expect((await step(ben, taken!, 'in_progress', { seen: 'waiting', createTime: began })).success).toBe(false)
  // Whoever has it from her goes on with what she has begun.
  await call(ann, 'work/passOnWork', { workID: taken!.ID, userID: 2 })
  expect((await step(ben, taken!, 'in_progress', { seen: 'paused' })).success).toBe(true)
})

test('devices tell what is newer, also where something is heard late, or hangs only at the door', async () => {
  const { ann, ben, mine, all, step } = await openDay()
  const [room, taken] = await mine(ben, 2)
  const now = async (ID: unknown) => (await all()).find(work => work.ID === ID)!
  const inspection = (await all()).find(({ previousWorkID }) => previousWorkID === room!.ID)!
  await step(ben, room!, 'in_progress')
  const createTime = Math.round(Date.now() / 1000) + 60
  goTo(8)
  await step(ann, inspection, 'in_progress')
  const { since } = await now(inspection.ID)
  await step(ben, room!, 'done', { seen: 'in_progress', createTime })
  expect(await now(inspection.ID)).toMatchObject({ workStatus: 'open', since })
  await step(ben, taken!, 'delay')
  expect(await now(taken!.ID)).toMatchObject({ workStatus: 'waiting', since })
  // She has been in the room since she began, whatever hangs at its door.
  await step(ben, taken!, 'in_progress')
  goTo(9)
  await step(ben, taken!, 'remove_dnd')
  expect(await now(taken!.ID)).toMatchObject({ workStatus: 'in_progress', since })
})

test.for([
  ['her other phone', 'in_progress'],
  ['the list of rooms', 'in_progress'],
  // Many hotels do without "Start".
  ['the list of rooms', 'open'],
  ['a guest who was to stay', 'open'],
  ['her other phone', 'in_progress', 'answers'],
  ['a look into it', 'in_progress', 'answers'],
] as const)('a room that is dirty since, by %s, stays so, also one that was %s', async ([by, seen, answers]) => {
  const { db, ann, mine, all, rooms, step, setStatus, clean } = await openDay()
  const [room] = await mine(ann, 2)
  const work = () => all().then(works => works.find(({ ID }) => ID === room!.ID))
  if (seen === 'in_progress') await step(ann, room!, seen)
  const createTime = Math.round(Date.now() / 1000) + 60
  goTo(8)
  if (by === 'the list of rooms') await setStatus(ann, room!.unitID, 'dirty')
  else if (by === 'a look into it') await setStatus(ann, room!.unitID, 'pickup')
  else if (by === 'a guest who was to stay') {
    guestLeft(db, db.get<{ ID: number; unitID: number }>('SELECT * FROM stays WHERE unitID = ?', rooms[0])!)
  } else {
    await clean(ann, room!)
    await step(ann, room!, 'open')
  }
  // Those that were given before arrive first, and begin it.
  if (answers) await step(ann, room!, 'in_progress')
  const late = await step(ann, room!, 'done', { seen, createTime })
  // What she has begun or finished since says more.
  expect(late.success).toBe(by !== 'her other phone' && !answers)
  const workStatus = answers ? 'in_progress' : 'open'
  const housekeepingStatus = by === 'a look into it' ? 'pickup' : 'dirty'
  expect(await work()).toMatchObject({ workStatus, workUnit: { housekeepingStatus } })
  goTo(9)
  await clean(ann, room!)
  expect(db.all("SELECT 1 FROM works WHERE status = 'inspection_pending'")).toHaveLength(1)
})

test('what somebody has done in a room besides its cleaning counts, though the room is dirty since', async () => {
  const { db, ann, mine, step, setStatus } = await openDay()
  const [service] = await mine(ann, 2)
  db.run("UPDATE routines SET type = 'guestService' WHERE ID = ?", Number(service!.routineID))
  await step(ann, service!, 'in_progress')
  const createTime = Math.round(Date.now() / 1000) + 60
  goTo(8)
  await setStatus(ann, service!.unitID, 'dirty')
  expect(await step(ann, service!, 'done', { seen: 'in_progress', createTime })).toMatchObject({ success: true })
})

test('a room that somebody forgot to finish is done anew the next day', async () => {
  const { db, ben, mine, told, step, leaving } = await openDay()
  goTo(11)
  guestLeft(db, leaving)
  await step(ben, (await mine(ben, 2))[0]!, 'in_progress')
  expect((await told())[1]).toBe('102 dirty: in_progress, waiting')
  goTo(7, today + 1)
  expect((await told(today + 1))[1]).toBe('102 dirty: open, waiting')
})

test.for<[string, (db: Database, day: string) => unknown]>([
  ['reports sick', (db, day) => saveAbsence(db, 2, { absenceStart: day, absenceEnd: day })],
  ['leaves those who clean', db => setGroups(db, 2, 1, [])],
  ['no longer works here', db => db.run("UPDATE memberships SET isActivated = '0' WHERE userID = 2")],
  [
    'begins only tomorrow',
    db => {
      db.run('UPDATE users SET startDate = ? WHERE ID = 2', (today + 1) * 86_400)
      db.run('UPDATE workDays SET isStale = 1')
    },
  ],
])('whoever %s leaves her rooms to the others', async ([how, leave]) => {
  const { db, ann, ben, cleaning, mine, all, step, call } = await openDay()
  db.run('DELETE FROM routineStaff WHERE userID = 2')
  db.insert('routineGroups', { routineID: cleaning, groupID: 3, capacity: 100 })
  const [begun, open] = await mine(ben, 2)
  await step(ben, begun!, 'in_progress')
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
  // Only who is still in the house finishes it.
  const goesOn = how === 'leaves those who clean'
  const given = (goesOn ? [open] : [open, begun]).map(work => [work!.ID, 4])
  expect((await mine(ann, 4)).map(({ ID, userID }) => [ID, userID])).toEqual(given)
  expect((await all()).find(({ ID }) => ID === begun!.ID)).toMatchObject(
    goesOn ? { userID: 2, workStatus: 'in_progress' } : { userID: 4, workStatus: 'paused' },
  )
  expect((await call(ben, 'work/details', { workID: open!.ID })).work?.userID).toBe(isHere ? 4 : undefined)
  if (!isHere) return
  // She may have been there until then.
  await step(ben, begun!, 'done')
  const finished = { userID: 2, workStatus: 'inspection_pending' }
  expect((await all()).find(({ ID }) => ID === begun!.ID)).toMatchObject(finished)
})

test('newcomers get rooms from their first day on, wherever the hotel is', async () => {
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

test('who is new shares the rooms from her first day on, also of days that were planned before', async () => {
  const { db, ann, post, cleaning, told } = await openDay()
  db.insert('routineGroups', { routineID: cleaning, groupID: 3, capacity: 100 })
  const cleaners = async () => {
    for (const day of [today, today + 1]) await told(day)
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

test('who begins in another hotel shares its rooms from the next day on, and takes none off the others at home', async () => {
  const { db, cleaning, told } = await openDay()
  db.run("UPDATE quorls SET chain = 'Coast'")
  db.run("INSERT INTO groups (ID, quorlID, name, isPublic) VALUES (9, 2, 'Rooms', 1)")
  db.run('UPDATE groups SET isOpen = 1')
  for (const userID of [3, 4]) db.insert('routineStaff', { routineID: cleaning, userID, capacity: 100 })
  db.run('UPDATE routineStaff SET capacity = 1 WHERE userID = 2')
  for (const day of [today, today + 1]) await told(day)
  db.run('UPDATE routineStaff SET capacity = 100 WHERE userID = 2')
  const begin = (userID: number, from: number, to: number, group: number) => {
    connect(db, userID, userID, from, { [to]: { groups: [group], addedGroups: [group], removedGroups: [] } })
    return db
      .all<{ userID: number }>('SELECT userID FROM works WHERE routineID = ? ORDER BY day, userID', cleaning)
      .map(one => one.userID)
  }
  expect(begin(2, 1, 2, 9)).toEqual([4, 4, 4, 4])
  expect(begin(3, 2, 1, 3)).toEqual([4, 4, 3, 4])
})

test('who comes back earlier takes her share off the others, today and on the days to come', async () => {
  const { db, ben, cleaning, get, told } = await openDay()
  db.insert('routineStaff', { routineID: cleaning, userID: 4, capacity: 100 })
  saveAbsence(db, 2, { absenceStart: dayText(today), absenceEnd: dayText(today + 5) })
  const cleaners = async (day: number) => {
    await told(day)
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
  // Each room takes five, and his day holds no more than four.
  saveAbsence(db, 2, { absenceStart: dayText(today), absenceEnd: dayText(today + 5) })
  expect(await cleaners(today)).toEqual([4, 4])
  db.run('UPDATE routineStaff SET capacity = 4 WHERE userID = 2')
  await get('/user/endAbsence', { ...ben })
  expect(await cleaners(today)).toEqual([4, 4])
})

test('who was noted absent by mistake gets the room back that she is in', async () => {
  const { db, ben, cleaning, get, mine, step, told } = await openDay()
  const [, room] = await mine(ben, 2)
  await step(ben, room!, 'in_progress')
  db.insert('routineStaff', { routineID: cleaning, userID: 4, capacity: 100 })
  const holder = async () => {
    await told()
    return db.get('SELECT userID, status FROM works WHERE ID = ?', Number(room!.ID))
  }
  saveAbsence(db, 2, { absenceStart: dayText(today), absenceEnd: dayText(today) })
  expect(await holder()).toEqual({ userID: 4, status: 'paused' })
  await get('/user/endAbsence', { ...ben })
  expect(await holder()).toEqual({ userID: 2, status: 'paused' })
})

test('whoever was given a room hears of it as long as it is hers, and until midnight', async () => {
  const { db, ann, ben, mine, call, told } = await openDay()
  const rooms = (await mine(ben, 2)).map(({ ID }) => ID)
  const asked = () => db.all("SELECT userID FROM notifications WHERE action = 'assign' AND isOpen = 1")
  const pass = (userID: number) => call(ann, 'work/passOnWork', { workID: rooms[0], userID })
  await pass(4)
  await pass(2)
  expect(asked()).toEqual([{ userID: 2 }])
  goTo(7, today + 1)
  await told(today + 1)
  expect(asked()).toEqual([])
})

test('who gets a room that somebody has begun gets neither her time nor her place, and her late answers count', async () => {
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
  const time = (hours: number) => momentOf({ day: today, seconds: hours * 3600 }, 'Europe/London')

  goTo(8)
  await step(ben, room!, 'in_progress')
  goTo(9)
  await step(ben, room!, 'paused')
  // Its photo has taken so long.
  await answer(ben, 2, time(8.5))
  expect((await mine(ben, 2)).map(({ workStatus }) => workStatus)).toContain('paused')
  goTo(10)
  await call(ann, 'work/passOnWork', { workID: room!.ID, userID: 4 })
  expect((await mine(dora, 4)).map(({ workStatus }) => workStatus)).toContain('paused')
  goTo(11)
  await answer(dora, 1, time(11))
  goTo(11.2)
  // He had no connection.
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
test.for(looks)('a room that looked %s and was passed on is hers who cleaned it', async looks => {
  const { db, ann, ben, enter, mine, all, step, call } = await openDay()
  const tappedAt = (hours: number) => ({ createTime: momentOf({ day: today, seconds: hours * 3600 }, 'Europe/London') })
  const [cleaned, taken] = await mine(ben, 2)
  const isBegun = looks === 'forgotten'
  goTo(8.5)
  if (looks === 'left for a break') {
    for (const work of [cleaned, taken]) for (const one of ['in_progress', 'paused']) await step(ben, work!, one)
  }
  goTo(8.9)
  if (isBegun) for (const work of [cleaned, taken]) await step(ben, work!, 'in_progress')
  goTo(9)
  await call(ann, 'work/passOnWork', { workID: [cleaned!.ID, taken!.ID], userID: 4 })
  await step(enter(4), taken!, 'in_progress')
  goTo(10)
  const late = async (work: WorkGroup) => [
    isBegun || (await step(ben, work, 'in_progress', { seen: work.workStatus, ...tappedAt(8.9) })).success,
    (await step(ben, work, 'done', { seen: 'in_progress', ...tappedAt(9.5) })).success,
  ]
  expect([await late(cleaned!), await late(taken!)]).toEqual([
    [true, true],
    [isBegun, false],
  ])
  const now = await all()
  const standing = [cleaned, taken].map(work => now.find(({ ID }) => ID === work!.ID)!)
  expect(standing.map(({ userID, workStatus }) => [userID, workStatus])).toEqual([
    [2, 'inspection_pending'],
    [4, 'in_progress'],
  ])
  const told = db.all('SELECT entryID, action FROM notifications WHERE userID = 4 AND isOpen = 1 ORDER BY entryID')
  expect(told).toEqual([
    { entryID: cleaned!.ID, action: 'takeOff' },
    { entryID: taken!.ID, action: 'assign' },
  ])
  const { value } = await worksBetween(db, 1, 'housekeeping', today, today).next()
  expect(minutesOf(value!.works.find(({ ID }) => ID === Number(cleaned!.ID))!)).toBe(36)
  // Reports add up her times there.
  const steps = db.all('SELECT newStatus FROM workChanges WHERE workID = ? ORDER BY ID', Number(cleaned!.ID))
  expect(steps.slice(looks === 'left for a break' ? 2 : 0)).toEqual([
    { newStatus: 'in_progress' },
    { newStatus: 'inspection_pending' },
  ])
})

test('whoever is in a room that others call untidy, or pass on, says herself that it is clean', async () => {
  const { ann, ben, call, mine, setStatus, step, told } = await openDay()
  const [begun, untouched] = await mine(ben, 2)
  await step(ben, begun!, 'in_progress')
  await setStatus(ann, begun!.unitID, 'pickup')
  await call(ann, 'work/passOnWork', { workID: untouched!.ID, userID: 4 })
  expect((await step(ben, begun!, 'done', { seen: 'in_progress' })).success).toBe(true)
  // Many hotels do without "Start".
  expect((await step(ben, untouched!, 'done', { seen: 'waiting' })).success).toBe(true)
  expect((await told()).slice(0, 2)).toEqual([
    '101 clean: inspection_pending, open',
    '102 clean: inspection_pending, open',
  ])
})

test.for([
  ['clean', 'inspection_pending, open'],
  ['inspected', 'done, done'],
])('whoever cleans a room is not refused because a supervisor has called it %s before', async ([state, works]) => {
  const { db, ann, ben, mine, setStatus, step, told } = await openDay()
  const [room, unheard] = await mine(ben, 2)
  const createTime = Math.round(Date.now() / 1000) + 60
  await step(ben, room!, 'in_progress')
  goTo(7.5)
  for (const { unitID } of [room!, unheard!]) await setStatus(ann, unitID, state!)
  goTo(8)
  const said = [
    await step(ben, room!, 'paused', { seen: 'in_progress' }),
    await step(ben, room!, 'done', { seen: 'in_progress' }),
    await step(ben, unheard!, 'in_progress', { seen: 'waiting', createTime }),
    await step(ben, unheard!, 'paused', { seen: 'waiting', createTime: createTime + 300 }),
    await step(ben, unheard!, 'done', { seen: 'in_progress', createTime: createTime + 600 }),
  ]
  expect(said.map(({ success }) => success)).toEqual([true, true, true, true, true])
  expect((await told()).slice(0, 2)).toEqual([`101 ${state}: ${works}`, `102 ${state}: ${works}`])
  const { value } = await worksBetween(db, 1, 'housekeeping', today, today).next()
  expect(minutesOf(value!.works.find(({ ID }) => ID === Number(room!.ID))!)).toBe(30)
})

test('whoever is in a room that was passed on, and is dirty since, goes on with it', async () => {
  const { ann, ben, call, enter, mine, setStatus, step, told } = await openDay()
  const [room] = await mine(ben, 2)
  const began = Math.round(Date.now() / 1000) + 60
  goTo(9)
  await call(ann, 'work/passOnWork', { workID: room!.ID, userID: 4 })
  await setStatus(ann, room!.unitID, 'dirty')
  goTo(10)
  expect((await step(ben, room!, 'in_progress', { seen: 'open', createTime: began })).success).toBe(true)
  // Nobody else goes there in vain.
  expect((await step(enter(4), room!, 'in_progress', { seen: 'open' })).success).toBe(false)
  expect((await step(ben, room!, 'done', { seen: 'in_progress' })).success).toBe(true)
  expect((await told())[0]).toBe('101 clean: inspection_pending, open')
})

test('a room counts from “Start”, though a supervisor gave it to whoever was there already', async () => {
  const { db, ann, ben, mine, step, call } = await openDay()
  const [room] = await mine(ben, 2)
  await call(ann, `workGroups/${room!.ID}/unassign`, {})
  goTo(9.5)
  await call(ann, 'work/passOnWork', { workID: room!.ID, userID: 2 })
  goTo(10)
  await step(ben, room!, 'in_progress', { createTime: momentOf({ day: today, seconds: 9 * 3600 }, 'Europe/London') })
  await step(ben, room!, 'done')
  const { value } = await worksBetween(db, 1, 'housekeeping', today, today).next()
  expect(minutesOf(value!.works.find(({ ID }) => ID === Number(room!.ID))!)).toBe(60)
})

test('who comes back from a break to a room that is a colleague’s by now is told so', async () => {
  const { ann, ben, call, mine, step } = await openDay()
  const [room] = await mine(ben, 2)
  for (const one of ['in_progress', 'paused']) await step(ben, room!, one)
  await call(ann, 'work/passOnWork', { workID: room!.ID, userID: 4 })
  goTo(9)
  expect((await step(ben, room!, 'in_progress', { seen: 'paused' })).success).toBe(false)
})

test('“Start” of another phone, heard after a break, counts no time twice', async () => {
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

test('rooms that were begun without a connection, and are with others by now', async () => {
  const { db, ann, ben, mine, step, call } = await openDay()
  const tapped = { createTime: momentOf({ day: today, seconds: 16 * 3600 }, 'Europe/London') }
  const [late, free] = await mine(ben, 2)
  const holder = (work: WorkGroup) =>
    db.get<{ userID: number }>('SELECT userID FROM works WHERE ID = ?', Number(work.ID))
  goTo(15)
  await call(ann, 'work/passOnWork', { workID: late!.ID, userID: 1 })
  await call(ann, 'work/passOnWork', { workID: late!.ID, userID: 4 })
  await call(ann, `workGroups/${free!.ID}/unassign`, {})
  db.run("UPDATE memberships SET states = 'external' WHERE userID = 2")
  goTo(17)
  // Whoever oversees them all helps whoever has it.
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

test('who gives up a free room that she has begun leaves it to the others, and keeps her own', async () => {
  const { db, ann, ben, call, mine, step } = await openDay()
  const [own, free] = await mine(ben, 2)
  await call(ann, `workGroups/${free!.ID}/unassign`, {})
  const holderAfter = async (work: WorkGroup) => {
    for (const one of ['in_progress', 'abort']) await step(ben, work, one)
    // It isn't hers again with the next guest who comes.
    plansChanged(db, 1)
    await mine(ben, 2)
    return db.get('SELECT userID FROM works WHERE ID = ?', Number(work.ID))
  }
  expect([await holderAfter(own!), await holderAfter(free!)]).toEqual([{ userID: 2 }, { userID: null }])
})

test('a free room is hers who has begun it without a connection, though somebody was given it since', async () => {
  const { ann, ben, all, call, enter, mine, step } = await openDay()
  const [room] = await mine(ben, 2)
  const tappedAt = (hours: number) => ({ createTime: momentOf({ day: today, seconds: hours * 3600 }, 'Europe/London') })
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

test('a cleaned room that nobody has inspected is inspected on the next day, unless somebody has used it', async () => {
  const { db, ann, ben, clean, leaving, mine, step, told } = await openDay()
  goTo(9)
  guestLeft(db, leaving)
  const next = db.get<{ ID: number; unitID: number }>("SELECT * FROM stays WHERE state = 'expected'")!
  db.run('DELETE FROM stays WHERE ID = ?', next.ID)
  const [left] = (await mine(ben, 2)).filter(({ workUnit }) => workUnit.name === '102')
  await clean(ben, left!)
  for (const day of [today + 1, today + 2]) {
    goTo(7, day)
    expect((await told(day))[1]).toBe('102 clean: open')
  }
  const [look] = (await mine(ann, 1, { day: dayText(today + 2) })).filter(({ workUnit }) => workUnit.name === '102')
  expect(look!.userID).toBe(1)
  // It isn't clean after all.
  await step(ann, { ID: look!.previousWorkID }, 'rework')
  expect((await told(today + 2))[1]).toBe('102 pickup: rework, waiting')
  const [again] = (await mine(ben, 2, { day: dayText(today + 2) })).filter(({ workUnit }) => workUnit.name === '102')
  await clean(ben, again!)
  await clean(ann, look!)
  expect((await told(today + 2))[1]).toBe('102 inspected: done, done')
  goTo(7, today + 3)
  expect((await told(today + 3))[1]).toBe('102 inspected: ')
})

test('a clean room no longer waits for anybody once the hotel doesn’t inspect any more', async () => {
  const { db, ben, clean, inspection, leaving, mine, told } = await openDay()
  guestLeft(db, leaving)
  db.run("DELETE FROM stays WHERE state = 'expected'")
  await clean(
    ben,
    (await mine(ben, 2)).find(({ workUnit }) => workUnit.name === '102')!,
  )
  db.run('UPDATE settingGroups SET isActive = 0 WHERE routineID = ?', inspection)
  goTo(7, today + 1)
  expect((await told(today + 1))[1]).toBe('102 clean: ')
})

test('what is left to inspect from the day before waits once the room has been used', async () => {
  const { db, ben, clean, leaving, mine, told } = await openDay()
  guestLeft(db, leaving)
  await clean(
    ben,
    (await mine(ben, 2)).find(({ workUnit }) => workUnit.name === '102')!,
  )
  db.run("UPDATE stays SET arrival = arrival + 1, departure = departure + 1 WHERE state = 'expected'")
  goTo(7, today + 1)
  expect((await told(today + 1))[1]).toBe('102 clean: open')
  const next = db.get<{ ID: number; unitID: number }>("SELECT * FROM stays WHERE state = 'expected'")!
  guestCame(db, next)
  guestLeft(db, next)
  expect((await told(today + 1))[1]).toBe('102 dirty: open, waiting')
})

test.for<[string, number]>([
  ['whoever cleaned it', 2],
  ['somebody who is there', 4],
])('a room that is sent back the next morning is with %s at once, and says why', async ([, userID]) => {
  const { db, ann, ben, clean, cleaning, enter, leaving, mine, step, told } = await openDay()
  guestLeft(db, leaving)
  await clean(
    ben,
    (await mine(ben, 2)).find(({ workUnit }) => workUnit.name === '102')!,
  )
  db.run("DELETE FROM stays WHERE state = 'expected'")
  // Her day is full.
  db.insert('routineStaff', { routineID: cleaning, userID: 4, capacity: 1 })
  goTo(7, today + 1)
  const day = dayText(today + 1)
  await told(today + 1)
  if (userID !== 2) saveAbsence(db, 2, { absenceStart: day, absenceEnd: day })
  const [look] = (await mine(ann, 1, { day })).filter(({ workUnit }) => workUnit.name === '102')
  await step(ann, { ID: look!.previousWorkID }, 'rework', { result: '<p>Mirror</p>' })
  const works = await mine(userID === 2 ? ben : enter(userID), userID, { day })
  const again = works.find(({ workUnit }) => workUnit.name === '102')
  expect(again).toMatchObject({ userID, workStatus: 'rework' })
  expect(db.all("SELECT userID, entryID, text FROM notifications WHERE action = 'regress'")).toEqual([
    { userID, entryID: again!.ID, text: 'Mirror' },
  ])
})

test('the overview knows who comes into a room that is ready, though there is nothing to do', async () => {
  const { db, ann, call, rooms, told } = await openDay()
  const unitID = rooms[2]
  const ID = db.insert('stays', { unitID, arrival: today, departure: today + 1, eta: 840 })
  expect(await told()).toContain('103 inspected: ')
  const arrival = async (day: number) =>
    (await call(ann, 'workUnits.json', { quorlID: 1, day: dayText(day) })).workUnits[2].eta
  expect([await arrival(today), await arrival(today + 1)]).toEqual([840, undefined])
  guestCame(db, { ID, unitID })
  expect(await arrival(today)).toBeUndefined()
})

test('what the front desk has left for the night isn’t hidden by whoever has the room for some hours before', async () => {
  const { db, all, rooms } = await openDay()
  db.run("UPDATE workSettings SET settingCondition = 'checkin' WHERE settingCondition = 'stay'")
  for (const [traces, departure] of [['Desk', today] as const, ['Cot', today + 1] as const]) {
    db.insert('stays', { unitID: rooms[2], arrival: today, departure, traces })
  }
  const work = (await all()).find(({ unitID }) => unitID === rooms[2])
  expect(work?.works.checkin?.fromUnitStatus?.custom.text).toBe('Cot')
})
