import type { CalendarListAnswer } from '../../../api/tasks/calendar.ts'
import { expect, test } from 'vitest'
import { ann, ben, cem, dora, openCalendarHotel, type Changes } from './fixture.ts'
import { appointmentRights, type Standing } from './rights.ts'

/** Eve works here too, and has no part in anything. Otto is from outside, and in the kitchen's group. */
const [eve, otto] = [5, 6]

async function openFullHotel() {
  const hotel = await openCalendarHotel()
  for (const statement of [
    `INSERT INTO users (ID, name, homequorlID, lastChange) VALUES (${eve}, 'Eve', 1, 1), (${otto}, 'Otto', 1, 1)`,
    `INSERT INTO memberships (quorlID, userID, states) VALUES (1, ${eve}, ''), (1, ${otto}, 'external')`,
    `INSERT INTO groupMembers (groupID, userID) VALUES (3, ${otto})`,
  ]) {
    hotel.app.db.run(statement)
  }
  return hotel
}

const [house, kitchen, office] = [1, 2, 3]
const only = { basicData: { isPublic: 0 } }

const appointments: [title: string, calendarID: number, changes: Changes, readers: number[]][] = [
  ['of the house', house, {}, [ann, ben, dora, eve]],
  ['of the kitchen', kitchen, {}, [ann, ben]],
  ['of the office', office, {}, [ann, dora]],
  ['for those who are invited', house, { ...only, recipients: { user: [eve] } }, [ann, eve]],
  ['for them and the editors', office, { ...only, recipients: { user: [ben] } }, [ann, ben, dora]],
  ['for a group', office, { recipients: { group: [3] } }, [ann, ben, dora, otto]],
  ['for everybody of the house', kitchen, { recipients: { all: true } }, [ann, ben, dora, eve]],
  ['for somebody from outside', kitchen, { recipients: { user: [otto] } }, [ann, ben, otto]],
  ['followed by somebody', kitchen, { observers: { user: [eve] } }, [ann, ben, eve]],
]

test('people see what is in their calendars, and what they take part in', async () => {
  const { app, create, detail, rows } = await openFullHotel()
  const events = []
  for (const [title, calendarID, { basicData, ...changes }] of appointments) {
    const recipients = { user: [], ...changes.recipients }
    events.push(await create(title, { ...changes, recipients, basicData: { ...basicData, calendarID } }))
  }
  for (const userID of [ann, ben, cem, dora, eve, otto]) {
    const expected = appointments.flatMap(([title, , , readers]) => (readers.includes(userID) ? title : []))
    expect([userID, (await rows(userID)).map(({ title }) => title)]).toEqual([userID, expected])
    const opened = await Promise.all(events.map(event => detail(userID, event)))
    expect([userID, opened.flatMap(event => event?.title ?? [])]).toEqual([userID, expected])
  }
  app.db.run("UPDATE memberships SET states = states || ',noCalendar'")
  expect([await rows(ann), await detail(ann, events[0]!)]).toEqual([[], undefined])
})

test.for<[string, Changes, Changes]>([
  ['is private', {}, only],
  ['stands in another calendar', {}, { basicData: { calendarID: kitchen } }],
  ['no longer invites her', { ...only, recipients: { user: [ben, dora] } }, only],
])('who follows an appointment of her own accord reads nothing of it once it %s', async ([, before, after]) => {
  const { call, create, detail, edit } = await openFullHotel()
  const { taskID, dayID } = await create('Who takes my shift?', before)
  const place = { taskID, dayID }
  for (const userID of [ben, dora]) await call(userID, 'tasks2/observe', place)
  await edit(ann, 'I am pregnant', { editOptions: place, ...after })
  expect(await detail(dora, place)).toBeUndefined()
  const { roles } = await detail(ben, place)
  expect([roles[ben], roles[dora]]).toEqual([expect.arrayContaining(['SUBSCRIBER']), undefined])
})

test('who leaves a group reads nothing more of its appointments, also where she has followed them', async () => {
  const { app, call, create, detail } = await openFullHotel()
  const { taskID, dayID } = await create('Tips', { ...only, recipients: { user: [], group: [3] } })
  await call(ben, 'tasks2/observe', { taskID, dayID })
  app.db.run('DELETE FROM groupMembers WHERE userID = ?', ben)
  expect(await detail(ben, { taskID, dayID })).toBeUndefined()
})

const nobody: Standing = {
  isAdmin: false,
  isCreater: false,
  isParticipant: false,
  editsCalendar: false,
  editsTemplate: false,
}

test.for<[string, Partial<Standing>, { recipientEdit?: boolean; isTemplate?: 0 | 1 }, string]>([
  ['a reader', {}, {}, ''],
  ['its creator', { isCreater: true }, {}, 'edit manage close'],
  ['an administrator', { isAdmin: true }, {}, 'edit manage close'],
  ['whoever looks after the calendar', { editsCalendar: true }, {}, 'edit manage close'],
  ['somebody who is invited', { isParticipant: true }, {}, ''],
  ['somebody who is invited to change it', { isParticipant: true }, { recipientEdit: true }, 'edit'],
  ['somebody else, when those who are invited may', {}, { recipientEdit: true }, ''],
  ['whoever looks after a template', { editsTemplate: true }, { isTemplate: 1 }, 'edit'],
  ['whoever looks after the calendar of a template', { editsCalendar: true }, { isTemplate: 1 }, ''],
])('what %s may do', ([, standing, { recipientEdit = false, isTemplate = 0 }, expected]) => {
  const day = { isTemplate, options: JSON.stringify({ recipientEdit }) }
  const rights = appointmentRights(day, { ...nobody, ...standing })
  expect(rights).toEqual({
    comment: true,
    ...Object.fromEntries(['edit', 'manage', 'close'].map(right => [right, expected.includes(right)])),
  })
})

test('calendars say who reads also what is only for those involved', async () => {
  const { as, get } = await openFullHotel()
  const { calendar } = (await get('/calendar/calendarList.json', as(ann))).json() as CalendarListAnswer
  expect(Object.fromEntries(calendar.map(({ name, alwaysReading }) => [name, alwaysReading]))).toMatchObject({
    'Ann Lee': {},
    House: { user: [ann], group: [] },
    Office: { user: [ann, dora], group: [] },
  })
})

test('appointments go only where somebody may add them, and name only what is of the house', async () => {
  const { app, as, call, create, detail, edit, get } = await openFullHotel()
  const lists = new Map<number, Record<string, string>>()
  for (const userID of [ann, ben, dora, eve, otto]) {
    const { calendar } = (await get('/calendar/calendarList.json', as(userID))).json()
    const words = (one: { currentUserRights: object }) =>
      Object.entries(one.currentUserRights)
        .flatMap(([right, has]) => (has ? right : []))
        .join()
    lists.set(userID, Object.fromEntries(calendar.map((one: never) => [(one as { name: string }).name, words(one)])))
  }
  const own = 'edit,editSelf'
  expect(Object.fromEntries(lists)).toEqual({
    [ann]: { 'Ann Lee': own, House: own, Kitchen: own, Office: own, Park: 'editSelf' },
    [ben]: { 'Ben Bo': own, House: 'editSelf', Kitchen: 'editSelf' },
    [dora]: { 'Dora Fox': own, House: 'editSelf', Office: own },
    [eve]: { Eve: own, House: 'editSelf' },
    [otto]: { Otto: own },
  })

  const personal = app.db.get<{ ID: number }>('SELECT ID FROM calendars WHERE userID = ?', dora)!.ID
  const place = (calendarID: number, userID: number, event?: { taskID: unknown; dayID: unknown }) =>
    edit(userID, 'Mine', { basicData: { calendarID }, ...(event && { editOptions: event as never }) })
  const mine = (await place(1, ben)).event
  for (const calendarID of [office, personal, 4, 99, 0]) {
    expect([calendarID, (await place(calendarID, ben)).success]).toEqual([calendarID, false])
    expect([calendarID, (await place(calendarID, ben, mine)).success]).toEqual([calendarID, false])
  }
  expect((await place(kitchen, ben, mine)).event.calendarID).toBe(kitchen)
  app.db.run('UPDATE calendars SET isActive = 0 WHERE ID = 2')
  expect((await place(kitchen, ben)).success).toBe(false)
  expect((await place(kitchen, ben, mine)).success).toBe(true)

  // What people keep for themselves is not for administrators either.
  const secret = await edit(dora, 'Doctor', { basicData: { calendarID: personal }, recipients: { user: [] } })
  expect(await detail(ann, secret.event)).toBeUndefined()

  app.db.run(
    `INSERT INTO treeNodes (ID, tree, quorlID, parentID, name, createTime) VALUES (7, 'locations', 2, NULL, 'Park', 1)`,
  )
  const elsewhere = await create('Tour', {
    basicData: { locationID: 7, templateID: 99 },
    recipients: { user: [ben, cem], group: [2, 3] },
  })
  expect([elsewhere.locationID, elsewhere.templateID]).toEqual([undefined, undefined])
  expect(elsewhere.recipients).toEqual({ user: [ben], group: [3] })
  expect((await call(ben, 'calendar2/delete', { editOptions: { ...elsewhere, editMode: 'onlyMe' } })).success).toBe(
    false,
  )
})

test('what somebody who has left kept in her own calendar is left to the colleagues whom she had invited', async () => {
  const { app, as, detail, edit, get, rows } = await openFullHotel()
  await get('/calendar/calendarList.json', as(dora))
  const { ID: calendarID } = app.db.get<{ ID: number }>('SELECT ID FROM calendars WHERE userID = ?', dora)!
  const { event } = await edit(dora, 'Briefing', { basicData: { calendarID }, recipients: { user: [ben, otto] } })
  const meeting = await edit(dora, 'All of us', { basicData: { calendarID }, recipients: { all: true } })
  const windows = await edit(dora, 'Windows', { basicData: { calendarID }, recipients: { user: [otto] } })
  await edit(dora, 'Dentist', { basicData: { calendarID }, recipients: { user: [dora] } })
  const mayDelete = (people: number[], one = event) =>
    Promise.all(people.map(async userID => (await detail(userID, one)).rights.delete))
  expect(await mayDelete([ben, otto])).toEqual([false, false])
  app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", dora)
  expect(await mayDelete([ben, otto])).toEqual([true, false])
  // Administrators look after what is for the whole house.
  expect(await mayDelete([ann, ben], meeting.event)).toEqual([true, false])
  // So they do after what no colleague knows of, unless it was hers alone.
  expect(await mayDelete([ann, otto], windows.event)).toEqual([true, false])
  expect((await rows(ann)).map(({ title }) => title)).toEqual(['All of us', 'Windows'])
  const taken = await edit(ben, 'Briefing', {
    editOptions: { taskID: event.taskID, dayID: event.dayID, newCreaterID: ben },
    basicData: { calendarID },
  })
  expect(taken.event.createrID).toBe(ben)
})
