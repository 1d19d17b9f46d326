import { expect, test } from 'vitest'
import type { WorkGroup } from '../../../api/operations/works/records.ts'
import { grantAccess } from '../../core/org/memberRights.ts'
import { createRoomTestHotel } from '../fixture.ts'
import { dayText } from '../works/records.ts'

async function openLabels() {
  const rooms = await createRoomTestHotel()
  const { cleaning, call, ann, today, db } = rooms
  db.run('UPDATE stays SET departure = ? WHERE departure = ?', today + 4, today + 2)
  const every2Days = {
    name: 'Fruit',
    color: '#ff7777',
    defaultCredits: 3,
    priority: 2,
    options: { repeatStep: 2, repeatType: 'stayDays', allowedGroupsToActivate: [999] },
    activeSettingGroups: 'all',
    activeRoutines: { [cleaning]: { stay: { credits: null, checklistID: '0' } } },
    quorlID: 1,
    basicSettingsType: 'housekeeping',
  }
  return {
    ...rooms,
    every2Days,
    save: (label: object, who = ann) => call(who, 'labels/save', label),
    /** Returns the rooms that have a label on a day, with the credits for cleaning each. */
    async labelled(days: number): Promise<Record<string, number>> {
      const asked = { quorlID: 1, day: dayText(today + days), basicSettingsType: 'housekeeping' }
      const { workList } = await call(ann, 'works.json', asked)
      const found = workList.filter(({ works }: { works: Record<string, { workLabels: object[] }> }) =>
        Object.values(works).some(({ workLabels }) => workLabels.length),
      )
      return Object.fromEntries(
        found.map((work: { workUnit: { name: string }; credits: number }) => [work.workUnit.name, work.credits]),
      )
    },
  }
}

test('a label is added to rooms on later days by its rule, until it is deactivated', async () => {
  const { save, every2Days, labelled, call, ann } = await openLabels()
  expect(await labelled(1)).toEqual({})
  const { label } = await save(every2Days)
  expect(label).toMatchObject({ activationStatus: 'activated', options: { allowedGroupsToActivate: [999] } })
  // The guest arrived yesterday, so the label is due every second day from then.
  expect(await labelled(1)).toEqual({ '101': 8 })
  expect(await labelled(2)).toEqual({})
  expect(await labelled(3)).toEqual({ '101': 8 })
  await call(ann, 'labels/setActivationStatus', { ID: label.ID, quorlID: 1, status: 'deactivated' })
  expect(await labelled(1)).toEqual({})
  await call(ann, 'labels/setActivationStatus', { ID: label.ID, quorlID: 1, status: 'activated' })
  await call(ann, 'labels/delete', { ID: label.ID, quorlID: 1 })
  expect(await labelled(1)).toEqual({})
  expect((await call(ann, 'labels/delete', { ID: label.ID, quorlID: 1 })).success).toBe(true)
})

test('only administrators can edit labels, and conflicting edits are rejected', async () => {
  const { save, every2Days, call, ann, ben, cem, db, roomTypeID } = await openLabels()
  for (const who of [ben, cem]) expect((await save(every2Days, who)).success).toBe(false)
  const first = await save(every2Days)
  const change = { ...every2Days, ID: first.label.ID, version: first.label.version }
  expect((await save({ ...change, name: 'Fruit basket' })).success).toBe(true)
  expect((await save({ ...change, name: 'Apple' })).error).toMatch(/has changed/)
  // If the selected room types no longer exist, the label must not apply to all of them.
  expect((await save({ ...every2Days, name: 'Pear', activeSettingGroups: [99] })).error).toMatch(/room type/)
  const groups = db.all<{ ID: number }>('SELECT ID FROM settingGroups').map(({ ID }) => ID)
  expect((await save({ ...every2Days, name: 'Pear', activeSettingGroups: groups })).label.activeSettingGroups).toEqual([
    roomTypeID,
  ])
  const foreign = db.insert('checklists', { createrID: 3, title: '', mode: 'alone', flags: '[]', questCount: 1 })
  expect((await save({ ...every2Days, name: 'Plum', checklistID: foreign })).error).toMatch(/no longer exists/)
  expect((await call(ann, 'labels.json', { quorlID: 1 })).labels.map(({ name }: { name: string }) => name)).toEqual([
    'Fruit basket',
    'Pear',
  ])
  // Managers plan with labels, so they may read labels, but not change them.
  expect((await call(ben, 'labels.json', { quorlID: 1 })).success).toBe(false)
  const groupID = db.insert('groups', { quorlID: 1, name: 'Supervisors' })
  db.insert('groupMembers', { groupID, userID: 2 })
  grantAccess(db, 1, groupID, { housekeeping: ['manage'] })
  expect((await call(ben, 'labels.json', { quorlID: 1 })).labels).toHaveLength(2)
  expect((await save(every2Days, ben)).success).toBe(false)
})

test('if two intervals apply, the one with the higher priority decides, and neither changes the priority of a room', async () => {
  const { ann, call, save, every2Days, today } = await openLabels()
  const interval = (cleaningStep: number, priority: number) =>
    save({ ...every2Days, name: `Every ${cleaningStep}`, role: 'interval', priority, options: { cleaningStep } })
  await interval(5, 4)
  await interval(1, 1)
  const asked = { quorlID: 1, day: dayText(today + 1), basicSettingsType: 'housekeeping' }
  const { workList } = await call(ann, 'works.json', asked)
  const cleaned = workList.filter(({ routineType }: WorkGroup) => routineType === 'housekeeping')
  expect(cleaned.map(({ workUnit, priority }: WorkGroup) => [workUnit.name, priority])).toEqual([
    ['101', 5],
    ['102', 5],
  ])
  const never = { intervalApplyType: 'cleaningDays', cleaningDays: [] }
  expect((await save({ ...every2Days, role: 'interval', options: never })).error).toMatch(/weekday/)
})

test('if a stay is to be cleaned after all, bringing towels does not count as the cleaning', async () => {
  const { save, every2Days, mine, step, ben } = await openLabels()
  const { label: towels } = await save({ ...every2Days, options: { repeatType: 'daily' } })
  const interval = { ...every2Days, role: 'interval', options: { cleaningStep: 3, allowedLabels: [towels.ID] } }
  const { label } = await save(interval)
  const [room] = await mine(ben, 2)
  expect(room).toMatchObject({ flags: ['miniWork'], credits: 3 })
  await step(ben, room!, 'in_progress')
  await step(ben, room!, 'done')
  await save({ ...interval, ...label, activeSettingGroups: 'all', options: { cleaningStep: 1 } })
  expect((await mine(ben, 2))[0]).toMatchObject({ ID: room!.ID, workStatus: 'open', flags: [], credits: 11 })
})

test('a room that was empty for long only gets a refresh, without an arrival', async () => {
  const { cleaning, mine, ben, save, every2Days, labelled, db, rooms, today } = await openLabels()
  db.run('UPDATE workUnits SET lastUse = ? WHERE ID = ?', today - 3, rooms[2])
  const activeRoutines = { [cleaning]: { checkin: { credits: null } } }
  await save({ ...every2Days, role: 'refresh', options: { refreshAfter: 3 }, activeRoutines })
  const room = (await mine(ben, 2)).find(({ workUnit }) => workUnit.name === '103')
  expect(room).toMatchObject({ flags: ['isRefresh'], conditions: [], credits: 3 })
  // Room 102 is still occupied on the day before, so it doesn't get the label.
  expect(await labelled(2)).toEqual({})
})

test('a label that was switched on by hand survives replanning', async () => {
  const { save, every2Days, mine, ben, db, rooms } = await openLabels()
  const { label } = await save({ ...every2Days, role: 'rush', priority: 1, options: {} })
  const [room] = await mine(ben, 2)
  const entry = db.get<{ ID: number }>('SELECT ID FROM workEntries WHERE workID = ?', Number(room!.ID))!
  db.insert('labelsOfEntries', { entryID: entry.ID, labelID: label.ID, credits: 1, choice: 'on' })
  db.insert('stays', { unitID: rooms[2], arrival: 1, departure: 2 })
  db.run('UPDATE workDays SET isStale = 1')
  expect((await mine(ben, 2))[0]).toMatchObject({ ID: room!.ID, priority: 1, credits: 6 })
})

test('a rush label sends notifications only for today, and they end when it is removed', async () => {
  const { save, every2Days, cleaning, call, mine, ann, ben, db, today } = await openLabels()
  const always = { credits: null, checklistID: '0' }
  const activeRoutines = { [cleaning]: { stay: always, checkout: always } }
  const { label } = await save({ ...every2Days, role: 'rush', options: {}, activeRoutines })
  for (const days of [1, 0]) {
    const [room] = await mine(ben, 2, { day: dayText(today + days) })
    const entry = db.get<{ ID: number }>('SELECT ID FROM workEntries WHERE workID = ?', Number(room!.ID))!
    const countAfter = async (workLabels: unknown[]) => {
      await call(ann, 'work/assignLabels', { workID: room!.ID, works: { [entry.ID]: { workLabels } } })
      return db.all("SELECT 1 FROM notifications WHERE action = 'rush' AND isOpen = 1").length
    }
    expect([await countAfter([label.ID]), await countAfter([])]).toEqual([days ? 0 : 1, 0])
  }
})

test('a value of the reservation system sets its label, even after its field has changed', async () => {
  const { app, ann, ben, save, every2Days, labelled, db } = await openLabels()
  const customerID = db.insert('apiCustomers', { quorlID: 1, name: 'Reservations' })
  const fieldID = db.insert('pmsFields', { customerID, externalObjID: 'Wish', objType: 'qvLabelField' })
  const ID = db.insert('pmsFields', { customerID, fieldID, externalObjID: 'Cot' })
  db.run(`UPDATE stays SET fields = '{"Wish":"Cot"}'`)
  const pms = { name: 'Cot', createrType: 'apiCustomer', createrID: customerID, options: {} }
  const { label } = await save({ ...every2Days, ...pms })
  const { ID: labelID, version } = label
  const unnamed = { ...every2Days, ...pms, createrID: undefined }
  expect(await save({ ...unnamed, ID: labelID, version })).toMatchObject({ success: true })
  const put = async (who: typeof ann, body: object) =>
    (
      await app.inject({
        method: 'PUT',
        url: `/api/pmsFieldItems?customerID=${customerID}`,
        payload: body,
        headers: who,
      })
    ).json()
  expect((await put(ben, { ID, pmsField: { objID: label.ID } })).success).toBe(false)
  expect((await put(ann, { ID, pmsField: { objID: label.ID } })).success).toBe(true)
  expect(await labelled(1)).toEqual({ '101': 8 })
  await put(ann, { ID, pmsField: { syncStatus: 'noImport' } })
  expect(await labelled(1)).toEqual({})
  await put(ann, { ID, pmsField: { syncStatus: '' } })
  expect(await labelled(1)).toEqual({ '101': 8 })
  const { pmsFields } = (
    await app.inject({ url: `/api/pmsFieldItems?customerID=${customerID}&types=qvNote,qvLabelField,`, headers: ann })
  ).json()
  expect(pmsFields).toMatchObject([{ ID: fieldID, labels: [{ ID, objID: label.ID, syncStatus: '' }] }])
})

test('the front office sees problems with the list of stays, but no connected systems', async () => {
  const { app, ann, ben, db } = await openLabels()
  db.insert('apiCustomers', { quorlID: 1, name: 'Reservations' })
  db.insert('stayLists', { quorlID: 1, path: 'missing.csv' })
  const ask = async (who: typeof ann) => (await app.inject({ url: '/api/pmsCustomers?quorlID=1', headers: who })).json()
  expect(await ask(ben)).toMatchObject({ success: false })
  grantAccess(db, 1, null, { housekeeping: ['manage'] })
  expect(await ask(ben)).toMatchObject({ customers: [], stayList: { failure: 'missing' } })
  expect(await ask(ann)).toMatchObject({ customers: [{ name: 'Reservations' }] })
})
