import { expect, test } from 'vitest'
import { createRoomTestHotel } from '../fixture.ts'
import { dayText } from '../works/records.ts'

test('only supervisors see the status changes of a day', async () => {
  const { db, ann, ben, cleaning, all, call, step, today, rooms } = await createRoomTestHotel()
  const works = await all()
  const cleaned = works.find(({ unitID, routineID }) => unitID === rooms[0] && routineID === cleaning)!
  await step(ben, cleaned, 'in_progress')
  await step(ben, cleaned, 'done')

  const asked = { quorlID: 1, startTime: dayText(today), routineGroup: 'rooms', count: 'all', sort: 'time_ASC' }
  const { workStatusChanges } = await call(ann, 'workStatusChange.json', asked)
  const benChanges = workStatusChanges.filter(({ userID }: { userID: number }) => userID === 2)
  expect(benChanges).toMatchObject([
    { newStatus: 'in_progress', assignedUserID: 2, unitID: rooms[0], unitName: '101', routineType: 'housekeeping' },
    { newStatus: 'inspection_pending' },
  ])
  const others = [{ startTime: dayText(today - 1) }, { routineGroup: 'evening' }, { routineID: 999 }]
  for (const other of others) {
    expect((await call(ann, 'workStatusChange.json', { ...asked, ...other })).workStatusChanges).toEqual([])
  }
  for (const [who, quorlID] of [
    [ben, 1],
    [ann, 2],
    [ann, 999],
  ] as const) {
    expect(await call(who, 'workStatusChange.json', { ...asked, quorlID })).toMatchObject({ success: false })
  }
  expect(await call(ann, 'workStatusChange.json', { ...asked, startTime: 'soon' })).toMatchObject({ success: false })

  // Days follow the hotel's time zone, not the reader's.
  db.run("UPDATE quorls SET timezone = 'Pacific/Pago_Pago' WHERE ID = 2")
  db.run('UPDATE users SET homequorlID = 2 WHERE ID = 1')
  expect(await call(ann, 'workStatusChange.json', asked)).toMatchObject({ workStatusChanges })
})
