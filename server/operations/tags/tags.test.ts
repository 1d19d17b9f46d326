import type { TaskEvent } from '../../../api/tasks/tasks.ts'
import { expect, test } from 'vitest'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { createRoomTestHotel } from '../fixture.ts'

test('a tag at a room shows its works to the user who scans it', async () => {
  const { post, ann, ben, cem, db } = await createRoomTestHotel()
  const call = async (who: object, path: string, body: object) =>
    (await post(`/mobileTags/${path}`, body, { ...who })).json()
  const tag = { type: 'brisq', code: 'door-101' }
  expect(await call(ann, 'get', tag)).toMatchObject({ isInitiated: false, currentUserRights: { edit: true } })
  expect(await call(ben, 'get', tag)).toMatchObject({ isInitiated: false, currentUserRights: { edit: false } })

  const place = { quorlID: 1, tagCode: 'door-101', tagType: 'brisq' }
  expect((await call(ben, 'setQuorlID', place)).success).toBe(false)
  const { ID: tagID } = await call(ann, 'setQuorlID', place)
  const room = db.get<{ ID: number }>("SELECT ID FROM treeNodes WHERE name = '101'")!.ID
  expect((await call(ben, 'addMetaObject', { tagID, objType: 'roomLocation', objID: room })).success).toBe(false)
  expect((await call(ann, 'addMetaObject', { tagID, objType: 'roomLocation', objID: room })).success).toBe(true)
  expect((await call(ann, 'addMetaObject', { tagID, objType: 'roomLocation', objID: 999 })).success).toBe(false)

  const { location } = await call(ben, 'get', tag)
  expect(location.roomLocationPath.map(({ name }: { name: string }) => name)).toEqual(['Seaview', '101'])
  expect(location.works[0]).toMatchObject({ workStatus: 'open', userID: 2 })
  expect((await call(cem, 'get', tag)).error).toBe('You don’t have access to this hotel')

  db.run(`UPDATE quorls SET products = '["housekeeping","assets"]' WHERE ID = 1`)
  const asset = db.insert('assets', {
    quorlID: 1,
    name: 'Boiler',
    words: 'boiler',
    sortName: 'boiler',
    createrID: 1,
    createTime: 1,
    lastChange: 1,
  })
  expect((await call(ann, 'addMetaObject', { tagID, objType: 'asset', objID: asset })).success).toBe(true)
  expect((await call(ben, 'get', tag)).assets).toEqual([{ ID: asset, name: 'Boiler' }])
  // External users see neither machines nor guests, except in the rooms that they clean.
  const units = async () =>
    (await post('/housekeeping/workUnits.json', { quorlID: 1 }, { ...ben })).json().workUnits.length
  expect(await units()).toBe(3)
  db.run("UPDATE memberships SET states = 'external' WHERE userID = 2")
  expect([(await call(ben, 'get', tag)).assets, await units()]).toEqual([[], 2])
  db.run("DELETE FROM tagObjects WHERE objType = 'roomLocation'")
  db.run('UPDATE assets SET locationID = ?', room)
  expect((await call(ben, 'get', tag)).location.roomLocation.name).toBe('101')
  // Users who may see the machine get that first. A repair order still uses its location.
  expect(await call(ann, 'get', tag)).toMatchObject({ locationID: room, assets: [{ name: 'Boiler' }] })

  // A room that is no longer in use has no state.
  await call(ann, 'addMetaObject', { tagID, objType: 'roomLocation', objID: room })
  const state = async () => (await call(ann, 'get', tag)).location.workUnit?.housekeepingStatus
  expect(await state()).toBe('dirty')
  db.run('DELETE FROM works')
  db.run('UPDATE workUnits SET isActive = 0')
  expect(await state()).toBeUndefined()

  await call(ann, 'resetTag', { tagID })
  expect(await call(ben, 'get', tag)).toMatchObject({ isInitiated: false })
})

test('a tag only shows the current occurrence of a daily task', async () => {
  const { post, ann, db } = await createRoomTestHotel()
  const call = async (path: string, body: object) => (await post(path, body, { ...ann })).json()
  db.run(`UPDATE quorls SET products = '["housekeeping", "tasks2"]'`)
  const { ID: locationID } = db.get<{ ID: number }>("SELECT ID FROM treeNodes WHERE name = '101'")!
  await call('/tasks2/edit', {
    editOptions: { taskID: 0, type: 'TASK' },
    stateOptions: { finishType: 'one' },
    timeOptions: { start: `@${unixNow() + 600 - 2 * secondsPerDay}`, repeatType: 'daily', rate: 1 },
    basicData: { head: 'Fridge', text: '', quorlID: 1, isPublic: 1, locationID, deadlineType: 'deadline' },
    recipients: { user: [2] },
  })
  const tag = { quorlID: 1, tagCode: 'fridge', tagType: 'brisq' }
  const { ID: tagID } = await call('/mobileTags/setQuorlID', tag)
  await call('/mobileTags/addMetaObject', { tagID, objType: 'roomLocation', objID: locationID })
  const { location } = await call('/mobileTags/get', { type: 'brisq', code: 'fridge' })
  const days = location.events.map(({ deadline }: TaskEvent) => Math.round((deadline - unixNow()) / secondsPerDay))
  expect(days).toEqual([0])
})
