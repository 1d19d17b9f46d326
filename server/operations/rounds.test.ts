import { afterEach, expect, test, vi } from 'vitest'
import type { NotificationRecord } from '../../api/entries/notifications.ts'
import type { WorkGroup } from '../../api/operations/works/records.ts'
import { saveChecklist } from '../checklists/checklists.ts'
import { addNode } from '../core/org/trees.ts'
import { dayOf, toUnixTime } from '../core/time/localTime.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import { saveAbsence } from '../account/profile/absencePlan.ts'
import { createRoomTestHotel } from './fixture.ts'
import { planDay, planToday } from './planning/planDay.ts'
import { dayText } from './works/records.ts'

afterEach(() => void vi.useRealTimers())

const start = dayOf({ year: 2027, month: 6, dayOfMonth: 23 })
function goTo(day: number) {
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.setSystemTime(toUnixTime({ day, seconds: 7 * 3600 }, 'Europe/London') * 1000)
}

/** The pump is checked every day, and the lift every second day. Ben does both. */
async function openRounds(basicSettings: object = {}) {
  const rooms = await createRoomTestHotel()
  const { db, today, get } = rooms
  db.insert('workModules', { quorlID: 1, flavour: 'ppm', settings: JSON.stringify({ basicSettings }) })
  const routine = { quorlID: 1, flavour: 'ppm', type: 'maintenance', name: 'Maintenance', stepGroup: 'ppm' }
  const routineID = db.insert('routines', routine)
  db.insert('routineStaff', { routineID, userID: 2, capacity: 100 })
  for (const [at, name] of ['Pump', 'Lift'].entries()) {
    const assetColumns = { words: name, sortName: name, lastChange: 1 }
    const objID = db.insert('assets', { quorlID: 1, name, createrID: 1, createTime: 1, ...assetColumns })
    const unitID = db.insert('workUnits', { quorlID: 1, type: 'asset', objID, name })
    const timing = { type: 'daily', rate: at + 1, dayOfWeek: [], firstDay: today, lastDay: null }
    const round = { quorlID: 1, flavour: 'ppm', name: `Check ${name}`, taskFor: 'assets' }
    const roomTypeID = db.insert('roomTypes', { ...round, timing: JSON.stringify(timing) })
    db.insert('roomTypeUnits', { roomTypeID, unitID })
    const settingGroupID = db.insert('settingGroups', { roomTypeID, routineID })
    db.insert('workSettings', { settingGroupID, settingCondition: 'commonArea', credits: 5 })
  }
  const midnight = (day: number) => toUnixTime({ day, seconds: 0 }, 'Europe/London')
  return {
    ...rooms,
    async mine(who: object, day = today): Promise<WorkGroup[]> {
      return (await get(`/ppm/workGroups/mine?day=${midnight(day)}`, { ...who })).json().workGroups
    },
  }
}

const describeWorks = (works: WorkGroup[]) =>
  works.map(({ workUnit, userID, workStatus }) => `${workUnit.name} ${userID} ${workStatus}`)

test('maintenance follows its calendar, and what was missed is done once on the next day', async () => {
  const { ben, cem, mine, step, today, db } = await openRounds()
  const [lift, pump] = await mine(ben)
  expect(describeWorks([lift!, pump!])).toEqual(['Lift 2 open', 'Pump 2 open'])
  expect(describeWorks(await mine(ben, today + 1))).toEqual(['Pump 2 open'])
  expect(await mine(cem)).toEqual([])

  // Somebody has opened tomorrow's list, so that day is planned already. When it comes, the lift is still open, and the
  // pump isn't listed twice.
  await step(ben, pump!, 'in_progress')
  db.run('UPDATE works SET day = day - 1')
  db.run('UPDATE workDays SET day = day - 1')
  planDay(db, 1, 'ppm', today)
  const works = await mine(ben)
  expect(works.filter(({ workUnit }) => workUnit.name === 'Lift')).toHaveLength(1)
  expect(works).toHaveLength(2)
  expect(describeWorks(await mine(ben, today + 1))).toEqual(['Pump 2 open'])
})

test('the maintenance export names each machine with its task', async () => {
  const { ann, mine, ben, post, today } = await openRounds()
  await mine(ben)
  const [fromDate, toDate] = [dayText(today), dayText(today)]
  const asked = { selectedQuorl: 1, basicSettingsType: 'ppm', duration: 'custom', fromDate, toDate, format: 'csv' }
  const { csv } = (await post('/qvStatistic/export', asked, ann)).json()
  const rows = csv.replaceAll('"', '').split('\r\n')
  expect(rows.map((row: string) => row.split(',').slice(1, 3).join())).toEqual([
    'Asset,Task',
    'Pump,Check Pump',
    'Lift,Check Lift',
  ])
})

test('overdue maintenance shows when it was due, and a missed round is kept as not done', async () => {
  goTo(start)
  const { ben, db, mine, step, today } = await openRounds()
  const date = (days: number) => dayText(today + days)
  const rounds = (name: string) =>
    db
      .all<{ status: string; day: number; planned: number }>(
        `SELECT status, day, coalesce(planned, day) AS planned FROM works JOIN workUnits ON workUnits.ID = unitID
         WHERE name = ? ORDER BY day`,
        name,
      )
      .map(({ status, day, planned }) => `${status} ${day - today}, due ${planned - today}`)
  const [lift, pump] = await mine(ben)
  await step(ben, pump!, 'in_progress')
  await step(ben, pump!, 'paused')
  goTo(today + 1)
  // The pump is due every day, so a round in progress continues as today's.
  expect(await mine(ben, today + 1)).toMatchObject([
    { ID: pump!.ID, date: date(1), workStatus: 'paused' },
    { ID: lift!.ID, date: date(1), dueSince: date(0) },
  ])
  await step(ben, pump!, 'in_progress')
  await step(ben, pump!, 'done')
  for (const days of [2, 3]) {
    goTo(today + days)
    await mine(ben, today + days)
  }
  expect(rounds('Pump')).toEqual(['inactive 0, due 0', 'done 1, due 1', 'inactive 2, due 2', 'open 3, due 3'])
  expect(rounds('Lift')).toEqual(['inactive 0, due 0', 'open 3, due 2'])
  // Ben did one round offline on its day. He does the other one today, on a device that still shows the list of that
  // day.
  const missed = (name: string) =>
    db.get<{ ID: number }>(
      `SELECT works.ID FROM works JOIN workUnits ON workUnits.ID = unitID
       WHERE name = ? AND status = 'inactive' ORDER BY day DESC`,
      name,
    )!
  await step(ben, missed('Pump'), 'done', { seen: 'open', createTime: unixNow() - 24 * 3600 })
  expect(rounds('Pump').slice(2)).toEqual(['done 2, due 2', 'open 3, due 3'])
  await step(ben, missed('Lift'), 'done', { seen: 'open' })
  expect(rounds('Lift')).toEqual(['inactive 0, due 0', 'done 3, due 2'])
})

test('maintenance that was done early replaces the round that was still open', async () => {
  goTo(start)
  const { ben, db, mine, step, today } = await openRounds()
  await mine(ben)
  const [ahead] = await mine(ben, today + 1)
  await step(ben, ahead!, 'done', { seen: 'open' })
  goTo(today + 1)
  expect(describeWorks(await mine(ben, today + 1))).toEqual(['Lift 2 open', 'Pump 2 done'])
  const rounds = "SELECT status FROM works JOIN workUnits ON workUnits.ID = unitID WHERE name = 'Pump' ORDER BY day"
  expect(db.all(rounds)).toEqual([{ status: 'inactive' }, { status: 'done' }])
})

test('the notification of a missed round ends when the next one is due', async () => {
  goTo(start)
  const { ann, call, db, ben, mine, today } = await openRounds()
  for (const { ID: workID } of await mine(ben)) await call(ann, 'work/passOnWork', { workID, userID: 4 })
  goTo(today + 1)
  await mine(ben, today + 1)
  // Only the notification for the lift is still open.
  const asked = `SELECT name FROM notifications JOIN works ON works.ID = entryID JOIN workUnits ON workUnits.ID = unitID
    WHERE action = 'assign' AND isOpen = 1`
  expect(db.all(asked)).toEqual([{ name: 'Lift' }])
})

/** Both machines have a meter, which Ben reads. */
async function openMeters() {
  goTo(start)
  const rounds = await openRounds()
  const { ben, call, db, mine } = rounds
  const quests = [{ questType: 'measurement' as const, response: 'number' as const }]
  const { ID: checklistID, quests: saved } = saveChecklist(db, 1, null, { quests, mode: 'alone' })
  db.run('UPDATE workSettings SET checklistID = ?', checklistID)
  db.run("UPDATE assets SET counterType = 'gas', counterUnit = 'm³'")
  return {
    ...rounds,
    async findOn(day: number, name: string) {
      goTo(day)
      return (await mine(ben, day)).find(({ workUnit }) => workUnit.name === name)!
    },
    async read({ ID: workGroupID }: WorkGroup, response: string, formerResponse: object | null = null) {
      const { ID: workID } = db.get<{ ID: number }>('SELECT ID FROM workEntries WHERE workID = ?', Number(workGroupID))!
      const item = { workGroupID, workID }
      const answer = { checklistID, questID: saved[0]!.ID, item, state: 'done', response, formerResponse }
      return (await call(ben, 'checklists/respond', answer)).changes.new[0]
    },
    readings: () => db.all('SELECT value FROM assetMeasurements ORDER BY measurementTime'),
  }
}

test('if a round in progress continues as the next one, it has a new meter reading', async () => {
  const { findOn, read, readings, today } = await openMeters()
  const first = await read(await findOn(today, 'Pump'), '100')
  await read(await findOn(today + 1, 'Pump'), '110', first)
  expect(readings()).toEqual([{ value: 100 }, { value: 110 }])
})

test('a round can be finished from an older list, even if the current one is assigned to another user', async () => {
  const { ann, ben, call, findOn, read, readings, step, today } = await openMeters()
  const lift = await findOn(today, 'Lift')
  await call(ann, 'work/passOnWork', { workID: (await findOn(today + 2, 'Lift')).ID, userID: 4 })
  await read(lift, '100', await read(lift, '1000'))
  expect(readings()).toEqual([{ value: 100 }])
  expect(await findOn(today + 2, 'Lift')).toMatchObject({ ID: lift.ID, workStatus: 'in_progress' })
  expect(await step(ben, lift, 'done')).toMatchObject({ success: true })
})

test("completing the checklist of an old round creates no new one if today's is done", async () => {
  const { ben, findOn, read, step, today } = await openMeters()
  const earlierRound = await findOn(today, 'Lift')
  await step(ben, await findOn(today + 2, 'Lift'), 'done', { seen: 'open' })
  await read(earlierRound, '100')
  expect(await findOn(today + 3, 'Lift')).toBeUndefined()
})

test('assigned maintenance goes to others if the assignee is absent when it is due', async () => {
  goTo(start)
  const { ann, ben, call, db, enter, mine, today } = await openRounds()
  const { ID: routineID } = db.get<{ ID: number }>("SELECT ID FROM routines WHERE flavour = 'ppm'")!
  const [lift] = await mine(ben)
  await call(ann, 'work/passOnWork', { workID: lift!.ID, userID: 2 })
  db.insert('routineStaff', { routineID, userID: 4, capacity: 100 })
  saveAbsence(db, 2, { absenceStart: dayText(today + 1), absenceEnd: dayText(today + 9) })
  goTo(today + 1)
  expect(describeWorks(await mine(enter(4), today + 1))).toEqual(['Lift 4 open', 'Pump 4 open'])
})

test('a machine that was disposed of has no maintenance until it is in use again', async () => {
  goTo(start)
  const { ann, ben, db, mine, post, today } = await openRounds()
  const assetTypeID = addNode(db, { tree: 'assetTypes', quorlID: 1, parentID: 1, name: 'Pumps', createTime: 1 })
  db.run(`UPDATE quorls SET products = '["ppm","assets"]'`)
  expect(describeWorks(await mine(ben))).toEqual(['Lift 2 open', 'Pump 2 open'])
  const save = async (status: string, name = 'Pump') => {
    const { ID: assetID } = db.get<{ ID: number }>('SELECT ID FROM assets WHERE name = ?', name)!
    const request = { assetID, assetTypeID, status: [status], basicData: { name } }
    expect((await post('/assetManagement/save', request, { ...ann })).json().success).toBe(true)
    const work = await post(
      '/assetManagement/workPerWorkUnit',
      { objID: assetID, type: 'asset', basicSettingsType: 'ppm' },
      { ...ann },
    )
    return work.json().work.length
  }
  expect(await save('disposed')).toBe(0)
  expect(describeWorks(await mine(ben))).toEqual(['Lift 2 open'])
  expect(await save('inStore')).toBeGreaterThan(0)
  expect(describeWorks(await mine(ben))).toEqual(['Lift 2 open', 'Pump 2 open'])

  // Maintenance that was overdue before the lift was disposed of is overdue again when the lift is back.
  goTo(today + 1)
  const overdue = await mine(ben, today + 1)
  await save('disposed', 'Lift')
  expect(describeWorks(await mine(ben, today + 1))).toEqual(['Pump 2 open'])
  await save('inStore', 'Lift')
  expect(await mine(ben, today + 1)).toMatchObject(
    overdue.map(({ ID, dueSince }) => ({ ID, ...(dueSince && { dueSince }) })),
  )
})

test('notifications about two machines stay for the other one if one is disposed of', async () => {
  goTo(start)
  const { ann, ben, call, db, enter, mine, post, today } = await openRounds()
  const assetTypeID = addNode(db, { tree: 'assetTypes', quorlID: 1, parentID: 1, name: 'Pumps', createTime: 1 })
  db.run(`UPDATE quorls SET products = '["ppm","assets"]'`)
  const dispose = async (name: string) => {
    const { ID: assetID } = db.get<{ ID: number }>('SELECT ID FROM assets WHERE name = ?', name)!
    await post('/assetManagement/save', { assetID, assetTypeID, status: ['disposed'], basicData: { name } }, { ...ann })
  }
  const notificationsOf = async (userID: number) =>
    (await post('/notifications.json', {}, enter(userID)))
      .json()
      .notifications.map(({ itemTitle, headline }: NotificationRecord) => `${itemTitle}: ${headline}`)
  const works = await mine(ben)
  await call(ann, 'work/passOnWork', { workID: works.map(({ ID }) => ID).sort(), userID: 4 })
  expect([await notificationsOf(2), await notificationsOf(4)]).toEqual([
    ['Pump: You were removed by Ann Lee'],
    ['Pump: Assigned to you by Ann Lee'],
  ])
  await dispose('Pump')
  expect([await notificationsOf(2), await notificationsOf(4)]).toEqual([
    ['Lift: You were removed by Ann Lee'],
    ['Lift: Assigned to you by Ann Lee'],
  ])

  // The lift is overdue now, so its maintenance is kept as not done.
  goTo(today + 1)
  await mine(ben, today + 1)
  await dispose('Lift')
  expect(await notificationsOf(4)).toEqual([])
})

test('comments about a machine appear under maintenance in the activities', async () => {
  const { ben, call, mine, post } = await openRounds()
  const [lift] = await mine(ben)
  await call(ben, 'comments/create', { subjectID: lift!.ID, text: 'It squeaks', contentType: 'text/plain' })
  const countActivities = async (area: string) =>
    (await post('/activities.json', { activityTypes: [area] }, { ...ben })).json().activities.length
  expect([await countActivities('ppm'), await countActivities('housekeeping')]).toEqual([1, 0])
})

test('with pre-assignment, users can accept open work and decline it again', async () => {
  const { ann, ben, enter, mine, db, post } = await openRounds({ preAssignment: true, defaultTaskRecipients: ['g_3'] })
  const dora = enter(4)
  expect(describeWorks(await mine(ben))).toEqual(['Lift 0 open', 'Pump 0 open'])
  // Dora isn't in the group that gets this work.
  expect(await mine(dora)).toEqual([])

  const [lift] = await mine(ben)
  const set = async (who: object, what: string) =>
    (await post(`/housekeeping/workGroups/${lift!.ID}/${what}`, {}, { ...who })).json().success
  expect(await set(ben, 'accept')).toBe(true)
  expect(await set(ben, 'accept')).toBe(true)
  expect(await set(ann, 'accept')).toBe(false)
  expect(describeWorks(await mine(ben))[0]).toBe('Lift 2 open')
  expect(await set(ben, 'unassign')).toBe(true)
  // Planning again leaves the declined work unassigned.
  db.run('UPDATE workDays SET isStale = 1')
  expect(describeWorks(await mine(ben))).toEqual(['Lift 0 open', 'Pump 0 open'])
})

test('with pre-assignment, work can also be reassigned after its only recipient has left', async () => {
  const rounds = await openRounds({ preAssignment: true, defaultTaskRecipients: ['u_4'] })
  const { ann, ben, enter, mine, db, get, today } = rounds
  const [lift] = await mine(enter(4))
  const recipients = async () => (await get(`/ppm/workGroups/${lift!.ID}/possibleRecipients`, { ...ann })).json()
  expect(await recipients()).toMatchObject({ possibleRecipients: [{ ID: 4 }] })
  db.run("UPDATE memberships SET isActivated = '0' WHERE userID = 4")
  expect(describeWorks(await mine(ben))).toEqual(['Lift 0 open', 'Pump 0 open'])
  expect(await recipients()).toMatchObject({ possibleRecipients: [{ ID: 2 }] })
  db.run('UPDATE users SET startDate = ? WHERE ID = 2', (today + 2) * secondsPerDay)
  expect((await recipients()).possibleRecipients).toEqual([])
})

test('if planning fails in one hotel, the others are still planned', async () => {
  const { db } = await createRoomTestHotel()
  db.run("INSERT INTO workModules (quorlID, flavour) VALUES (2, 'housekeeping')")
  db.run(
    `CREATE TRIGGER broken BEFORE INSERT ON workDays WHEN NEW.quorlID = 1 BEGIN SELECT raise(ABORT, 'broken'); END`,
  )
  expect(() => {
    while (planToday(db));
  }).toThrow('broken')
  expect(db.all('SELECT quorlID FROM workDays')).toEqual([{ quorlID: 2 }])
})
