import { expect, test } from 'vitest'
import type { WorkGroup } from '../../api/operations/works/records.ts'
import { unixNow } from '../core/time/time.ts'
import { findEntry } from '../entries/entryKinds.ts'
import { createRoomTestHotel } from './fixture.ts'
import { assignWork } from './works/assignWork.ts'
import { recordDeparture } from './pms/guests.ts'
import { setRoomStatus } from './steps/roomStatus.ts'
import { readUnits } from './works/rows.ts'

const states = (works: WorkGroup[]) =>
  works.map(({ workUnit, routineType, workStatus }) => `${workUnit.name} ${routineType} ${workStatus}`)
const stateOf = (works: WorkGroup[], room: string) =>
  works.find(({ workUnit }) => workUnit.name === room)!.workUnit.housekeepingStatus

test('a room is cleaned, inspected, sent back, and finally done', async () => {
  const { ann, ben, mine, all, step, call, leaving, db } = await createRoomTestHotel()
  expect(states(await mine(ben, 2))).toEqual(['101 housekeeping open', '102 housekeeping waiting'])
  expect(await mine(ann, 1)).toEqual([])

  recordDeparture(db, leaving)
  // Rooms with an arrival today come first.
  const [room] = await mine(ben, 2)
  expect(room).toMatchObject({ workStatus: 'open', conditions: ['checkout'], eta: 840, etd: 660 })
  expect((await step(ben, room!, 'in_progress')).success).toBe(true)
  expect((await step(ben, room!, 'done')).success).toBe(true)
  // A retry, since the response got lost.
  expect((await step(ben, room!, 'done')).success).toBe(true)
  expect(stateOf(await all(), '102')).toBe('clean')

  const [inspection] = await mine(ann, 1)
  expect(inspection).toMatchObject({ workStatus: 'open', previousWorkID: room!.ID })
  expect((await step(ann, room!, 'rework', { result: '<p>Hair<script>1</script></p>' })).success).toBe(true)
  const detail = await call(ben, 'work/details', { workID: room!.ID })
  expect(detail.work).toMatchObject({ workStatus: 'rework', workUnit: { housekeepingStatus: 'pickup' } })
  expect(detail.work.statusChanges[0]).toMatchObject({ newStatus: 'rework', userID: 1, result: '<p>Hair</p>' })

  await step(ben, room!, 'done')
  await step(ben, room!, 'in_progress')
  await step(ben, room!, 'done')
  await step(ann, inspection!, 'in_progress')
  await step(ann, inspection!, 'done')
  const works = await all()
  expect(stateOf(works, '102')).toBe('inspected')
  expect(states(works)).toContain('102 housekeeping done')
})

test('without an inspector, other staff can inspect a room and send it back', async () => {
  const { ben, enter, mine, step, leaving, db } = await createRoomTestHotel()
  db.run('DELETE FROM routineStaff WHERE userID = 1')
  const dora = enter(4)
  recordDeparture(db, leaving)
  const [room] = await mine(ben, 2)
  const mayReadHis = () => findEntry(db, { kind: 'workGroup', ID: Number(room!.ID), dayID: 0 })!.mayRead(4)
  expect(mayReadHis()).toBe(false)
  await step(ben, room!, 'done')
  expect(states(await mine(dora, 4))).toEqual(['102 inspection open'])
  expect(mayReadHis()).toBe(true)
  expect((await step(dora, room!, 'rework', { result: '<p>Hair</p>' })).success).toBe(true)
  expect(states(await mine(ben, 2))).toContain('102 housekeeping rework')
})

test('only the assignee and supervisors can change a work', async () => {
  const { ben, cem, enter, step, call, mine, db, ann, cleaning } = await createRoomTestHotel()
  const dora = enter(4)
  const [room] = await mine(ben, 2)
  expect((await step(dora, room!, 'in_progress')).error).toBe('Somebody else has taken this already')
  expect((await step(cem, room!, 'in_progress')).error).toBe('Read accesss denied')
  expect((await call(ben, 'work/passOnWork', { workID: room!.ID, userID: 4 })).success).toBe(false)
  expect(
    (await call(ben, 'workUnit/setStatus', { fromWorkID: room!.ID, unitID: room!.unitID, housekeepingStatus: 'clean' }))
      .success,
  ).toBe(false)
  expect(
    (await call(ben, 'works.json', { quorlID: 1, day: room!.date, basicSettingsType: 'housekeeping' })).success,
  ).toBe(false)

  const credits = (day: unknown) => call(ann, 'work/userCredits.json', { quorlID: 1, day, routineID: cleaning })
  expect([(await credits(unixNow())).success, (await credits('tomorrow')).success]).toEqual([true, false])

  // Unassigned work is open to all internal users, and belongs to the first who starts it.
  for (const { ID } of await mine(ben, 2)) assignWork(db, Number(ID), null)
  expect(await mine(dora, 4)).toHaveLength(2)
  expect((await step(dora, room!, 'in_progress')).success).toBe(true)
  expect((await step(ben, room!, 'in_progress')).success).toBe(false)
  db.run("UPDATE memberships SET states = 'external' WHERE userID = 4")
  expect(states(await mine(dora, 4))).toEqual(['101 housekeeping in_progress'])
})

test('only supervisors can read the settings', async () => {
  const { ann, ben, call } = await createRoomTestHotel()
  for (const path of ['workSections.json', 'settingGroup/getAll']) {
    const [annResponse, benResponse] = [await call(ann, path, { quorlID: 1 }), await call(ben, path, { quorlID: 1 })]
    expect([path, annResponse.success, benResponse.success]).toEqual([path, true, false])
  }
})

test('a request from outdated data does not overrule the user who is in the room', async () => {
  const { ann, ben, enter, mine, all, step, call, db, cleaning } = await createRoomTestHotel()
  const [room] = await mine(ben, 2)
  const passOn = (more: object) => call(ann, 'work/passOnWork', { workID: room!.ID, userID: 4, ...more })
  await step(ben, room!, 'in_progress')
  expect(await passOn({ keepBegun: true })).toMatchObject({ success: false, begun: [{ ID: room!.ID, userID: 2 }] })

  // More work is added to the room before Ben finishes it.
  const checklistID = db.insert('checklists', { mode: 'alone', questCount: 2 })
  const label = { quorlID: 1, flavour: 'housekeeping', color: '#000000', activationStatus: 'activated', options: '{}' }
  const activeRoutines = JSON.stringify({ [cleaning]: { stay: { credits: 0 } } })
  const [cot, fruit] = ['Cot', 'Fruit'].map(name =>
    db.insert('workLabels', { ...label, name, activeRoutines, ...(name === 'Cot' && { checklistID }) }),
  )
  const labels = async () => (await call(ben, 'work/details', { workID: room!.ID })).work.works.stay
  const { ID } = await labels()
  const assign = (workLabels: unknown[]) =>
    call(ann, 'work/assignLabels', { workID: room!.ID, works: { [ID]: { workLabels, before: [] } } })
  await assign([cot])
  await assign([fruit])
  expect((await labels()).workLabels).toMatchObject([{ labelID: cot }, { labelID: fruit }])
  expect((await step(ben, room!, 'done', { questCount: 0 })).success).toBe(false)
  expect((await step(ben, room!, 'done', { questCount: 2 })).success).toBe(true)

  expect((await passOn({ keepBegun: false })).success).toBe(true)

  // Dora finds that the room isn't clean after all, while Ann is inspecting it.
  const [inspection] = await mine(ann, 1)
  await step(ann, inspection!, 'in_progress')
  await step(enter(4), room!, 'open', { seen: 'inspection_pending' })
  expect((await step(ann, inspection!, 'done', { seen: 'in_progress' })).success).toBe(false)
  expect(stateOf(await all(), '101')).toBe('dirty')
})

test('plans follow the guests, but work in progress stays', async () => {
  const { ben, mine, all, step, db, rooms, today, call, ann } = await createRoomTestHotel()
  const [room] = await mine(ben, 2)
  await step(ben, room!, 'in_progress')
  db.insert('stays', { unitID: rooms[2], arrival: today - 1, departure: today, state: 'here' })
  db.run('UPDATE workDays SET isStale = 1')
  expect(states(await all())).toEqual([
    '101 inspection waiting',
    '101 housekeeping in_progress',
    '102 inspection waiting',
    '102 housekeeping waiting',
    '103 inspection waiting',
    '103 housekeeping open',
  ])
  setRoomStatus(db, readUnits(db, [rooms[0]]), 'inspected', 1)
  expect(states(await all()).slice(0, 2)).toEqual(['101 inspection done', '101 housekeeping done'])
  expect((await call(ann, 'work/passOnWork', { workID: room!.ID, userID: 3 })).error).toBe(
    'This person does not work here',
  )
})

test('a room is not inspected on days when it is not cleaned', async () => {
  const { all, db, cleaning } = await createRoomTestHotel()
  db.insert('workLabels', {
    quorlID: 1,
    flavour: 'housekeeping',
    name: 'Every fifth day',
    color: '#000000',
    role: 'interval',
    activationStatus: 'activated',
    activeRoutines: JSON.stringify({ [cleaning]: { stay: { credits: 0 } } }),
    options: JSON.stringify({ cleaningStep: 5 }),
  })
  expect(new Set((await all()).map(({ workUnit }) => workUnit.name))).toEqual(new Set(['102']))
})
