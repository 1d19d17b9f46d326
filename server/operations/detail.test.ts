import { expect, test } from 'vitest'
import { saveChecklist } from '../checklists/checklists.ts'
import { secondsPerMinute, unixNow } from '../core/time/time.ts'
import { createRoomTestHotel } from './fixture.ts'
import { assignWork } from './works/assignWork.ts'
import { minutesOf, worksBetween } from './documents/pastWorks.ts'

test('the first checklist answers start the work, but only once', async () => {
  const { ben, mine, call, step, db, today } = await createRoomTestHotel()
  const [room] = await mine(ben, 2)
  assignWork(db, Number(room!.ID), null)
  const quest = (questType: 'headline' | 'quest', text: string) => ({
    questType,
    quest: text,
    response: 'none' as const,
  })
  const quests = [quest('headline', 'Bath'), quest('quest', 'Towels'), quest('quest', 'Soap'), quest('quest', 'Mirror')]
  const { ID: checklistID } = saveChecklist(db, 1, null, { quests, mode: 'alone' })
  db.run('UPDATE workEntries SET checklistID = ?', checklistID)

  const read = async () => (await call(ben, 'work/details', { workID: room!.ID })).work
  const [entry] = Object.values((await read()).works) as { ID: number; checklist: { quests: { ID: number }[] } }[]
  const answer = await call(ben, 'checklists/respond', {
    checklistID,
    questID: entry!.checklist.quests[0]!.ID,
    state: 'done',
    item: { workGroupID: room!.ID, workID: entry!.ID, labelID: null },
  })
  expect(answer).toMatchObject({ success: true, info: 'checklistCompleted' })
  const { workStatus, userID, statusChanges } = await read()
  expect({ workStatus, userID, count: statusChanges.length }).toEqual({
    workStatus: 'in_progress',
    userID: 2,
    count: 1,
  })
  // The user tapped "Start" before answering the checklist, but the request for it arrives later.
  await step(ben, room!, 'in_progress', { createTime: unixNow() - 10 * secondsPerMinute })
  await step(ben, room!, 'done')
  const { value } = await worksBetween(db, 1, 'housekeeping', today, today).next()
  expect(minutesOf(value!.works.find(({ ID }) => ID === Number(room!.ID))!)).toBe(10)
})

test("a room's history only contains what the reader may see, as a list and as a file", async () => {
  const { ann, ben, cem, enter, mine, call, step, post } = await createRoomTestHotel()
  const [room] = await mine(ben, 2)
  await step(ben, room!, 'in_progress')
  await step(ben, room!, 'done')
  const [inspection] = await mine(ann, 1)
  await step(ann, inspection!, 'in_progress')
  const asked = { workID: room!.ID, date: room!.date }
  const readStatuses = async (who: object) =>
    (await call(who, 'history', asked)).historyData?.map((row: { newStatus: string }) => row.newStatus)
  expect(await readStatuses(ann)).toEqual(['in_progress', 'open', 'inspection_pending', 'in_progress'])
  expect(await readStatuses(ben)).toEqual(['inspection_pending', 'in_progress'])
  expect(await readStatuses(cem)).toBeUndefined()
  expect(await readStatuses(enter(4))).toBeUndefined()

  const file = { workID: room!.ID, startDate: room!.date, endDate: '' }
  // The response is an XLSX file as base64. It begins like every ZIP archive.
  expect((await post('/housekeeping/historyExport', file, { ...ann })).body).toMatch(/^UEsDB/)
  expect((await call(cem, 'historyExport', file)).success).toBe(false)
  expect((await call(ann, 'historyExport', { ...file, startDate: 'constructor' })).success).toBe(false)

  // Users who only see the inspection can't change its state.
  await step(ann, inspection!, 'paused')
  expect((await step(ben, inspection!, 'abort')).success).toBe(false)
})

test('an observer is notified when the room is ready', async () => {
  const { ann, ben, mine, call, step, db } = await createRoomTestHotel()
  const [room] = await mine(ben, 2)
  expect(await call(ann, 'work/observe', { workID: room!.ID, observe: true })).toMatchObject({ ownRole: ['observer'] })
  await step(ben, room!, 'in_progress')
  await step(ben, room!, 'done')
  expect(db.all("SELECT userID, action FROM notifications WHERE kind = 'workGroup' ORDER BY ID")).toEqual([
    { userID: 1, action: 'process' },
    { userID: 1, action: 'do' },
  ])
})

test('recipients of a repair see the state of its room if they have access to housekeeping', async () => {
  const { ann, ben, cem, db, post, rooms } = await createRoomTestHotel()
  db.run(`UPDATE quorls SET products = '["housekeeping", "repairTool"]'`)
  const { objID } = db.get<{ objID: number }>('SELECT objID FROM workUnits WHERE ID = ?', rooms[0])!
  const edit = {
    editOptions: { taskID: 0, type: 'REPAIR' },
    stateOptions: { finishType: 'one' },
    timeOptions: {},
    basicData: { head: 'Lamp', text: '', quorlID: 1, isPublic: 1, locationID: objID },
    recipients: { user: [2, 4] },
  }
  const { event } = (await post('/tasks2/edit', edit, { ...ann })).json()
  const seen = async (who: object) =>
    (await post('/tasks2/detail', { taskID: event.taskID, dayID: event.dayID }, { ...who })).json().event?.housekeeping
  const state = { housekeepingStatus: 'dirty', frontOfficeStatus: 'occupied', roomStatus: 'occupied' }
  expect([await seen(ben), await seen(cem)]).toEqual([state, undefined])
  db.run("UPDATE memberships SET states = 'noHousekeeping' WHERE userID = 2")
  expect(await seen(ben)).toBeUndefined()
})

test('default names of routines are in the language of the reader, and others as the hotel has chosen them', async () => {
  const { ann, ben, mine, call, step, db } = await createRoomTestHotel()
  db.run("UPDATE quorls SET language = 'de_DE.utf8.stavora' WHERE ID = 1")
  db.run("UPDATE routines SET name = iif(type = 'housekeeping', 'Reinigung', 'Hausdame')")
  db.run("UPDATE users SET language = 'fr_FR.utf8.stavora' WHERE ID = 1")
  const [room] = await mine(ben, 2)
  await step(ben, room!, 'in_progress')
  await step(ben, room!, 'done')
  const { historyData } = await call(ann, 'history', { workID: room!.ID, date: room!.date })
  const names = historyData.map(({ routineName }: { routineName: string }) => routineName)
  expect(new Set(names)).toEqual(new Set(['Hausdame', 'Nettoyage']))
})
