import type { CalendarListAnswer } from '../../../api/tasks/calendar.ts'
import { expect, test } from 'vitest'
import { ann, ben, cem, dora, createCalendarTestHotel, type Changes } from './fixture.ts'
import { appointmentRights, type AppointmentRelation } from './rights.ts'

/** Eve is an internal user who isn't involved in anything. Otto is an external user in the group of the kitchen. */
const [eve, otto] = [5, 6]

async function createHotelWithOthers() {
  const hotel = await createCalendarTestHotel()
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
  ['in the calendar of the house', house, {}, [ann, ben, dora, eve]],
  ['in the calendar of the kitchen', kitchen, {}, [ann, ben]],
  ['in the calendar of the office', office, {}, [ann, dora]],
  ['private, with an invited user', house, { ...only, recipients: { user: [eve] } }, [ann, eve]],
  ['private, in a calendar with editors', office, { ...only, recipients: { user: [ben] } }, [ann, ben, dora]],
  ['with an invited group', office, { recipients: { group: [3] } }, [ann, ben, dora, otto]],
  ['for all internal users', kitchen, { recipients: { all: true } }, [ann, ben, dora, eve]],
  ['with an external user', kitchen, { recipients: { user: [otto] } }, [ann, ben, otto]],
  ['with an observer', kitchen, { observers: { user: [eve] } }, [ann, ben, eve]],
]

test('users see the appointments in their calendars, and those that they are involved in', async () => {
  const { app, create, detail, rows } = await createHotelWithOthers()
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
  ['moves to another calendar', {}, { basicData: { calendarID: kitchen } }],
  ['no longer invites them', { ...only, recipients: { user: [ben, dora] } }, only],
])('users who chose to observe an appointment lose access when it %s', async ([, before, after]) => {
  const { call, create, detail, edit } = await createHotelWithOthers()
  const { taskID, dayID } = await create('Who takes my shift?', before)
  const place = { taskID, dayID }
  for (const userID of [ben, dora]) await call(userID, 'tasks2/observe', place)
  await edit(ann, 'I am pregnant', { editOptions: place, ...after })
  expect(await detail(dora, place)).toBeUndefined()
  const { roles } = await detail(ben, place)
  expect([roles[ben], roles[dora]]).toEqual([expect.arrayContaining(['SUBSCRIBER']), undefined])
})

test('a user who leaves a group loses access to its appointments, even if they observed them', async () => {
  const { app, call, create, detail } = await createHotelWithOthers()
  const { taskID, dayID } = await create('Tips', { ...only, recipients: { user: [], group: [3] } })
  await call(ben, 'tasks2/observe', { taskID, dayID })
  app.db.run('DELETE FROM groupMembers WHERE userID = ?', ben)
  expect(await detail(ben, { taskID, dayID })).toBeUndefined()
})

const nobody: AppointmentRelation = {
  isAdmin: false,
  isCreater: false,
  isParticipant: false,
  editsCalendar: false,
  editsTemplate: false,
}

test.for<[string, Partial<AppointmentRelation>, { recipientEdit?: boolean; isTemplate?: 0 | 1 }, string]>([
  ['a reader', {}, {}, ''],
  ['its creator', { isCreater: true }, {}, 'edit manage close'],
  ['an administrator', { isAdmin: true }, {}, 'edit manage close'],
  ['an editor of the calendar', { editsCalendar: true }, {}, 'edit manage close'],
  ['an invited user', { isParticipant: true }, {}, ''],
  ['an invited user, if these may edit it', { isParticipant: true }, { recipientEdit: true }, 'edit'],
  ['another user, if invited ones may edit it', {}, { recipientEdit: true }, ''],
  ['an editor of the template', { editsTemplate: true }, { isTemplate: 1 }, 'edit'],
  ['an editor of the calendar, for a template', { editsCalendar: true }, { isTemplate: 1 }, ''],
])('rights on an appointment: %s', ([, standing, { recipientEdit = false, isTemplate = 0 }, expected]) => {
  const day = { isTemplate, options: JSON.stringify({ recipientEdit }) }
  const rights = appointmentRights(day, { ...nobody, ...standing })
  expect(rights).toEqual({
    comment: true,
    ...Object.fromEntries(['edit', 'manage', 'close'].map(right => [right, expected.includes(right)])),
  })
})

test('calendars list who can also read private appointments', async () => {
  const { as, get } = await createHotelWithOthers()
  const { calendar } = (await get('/calendar/calendarList.json', as(ann))).json() as CalendarListAnswer
  expect(Object.fromEntries(calendar.map(({ name, alwaysReading }) => [name, alwaysReading]))).toMatchObject({
    'Ann Lee': {},
    House: { user: [ann], group: [] },
    Office: { user: [ann, dora], group: [] },
  })
})

test('appointments are only added to permitted calendars, with users and locations of the same quorl', async () => {
  const { app, as, call, create, detail, edit, get } = await createHotelWithOthers()
  const lists = new Map<number, Record<string, string>>()
  for (const userID of [ann, ben, dora, eve, otto]) {
    const { calendar } = (await get('/calendar/calendarList.json', as(userID))).json()
    const words = (entry: { currentUserRights: object }) =>
      Object.entries(entry.currentUserRights)
        .flatMap(([right, has]) => (has ? right : []))
        .join()
    lists.set(
      userID,
      Object.fromEntries(calendar.map((entry: never) => [(entry as { name: string }).name, words(entry)])),
    )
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

  // Even administrators can't see personal calendars.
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

test('when a user leaves, appointments in their personal calendar pass to the colleagues they had invited', async () => {
  const { app, as, detail, edit, get, rows } = await createHotelWithOthers()
  await get('/calendar/calendarList.json', as(dora))
  const { ID: calendarID } = app.db.get<{ ID: number }>('SELECT ID FROM calendars WHERE userID = ?', dora)!
  const { event } = await edit(dora, 'Briefing', { basicData: { calendarID }, recipients: { user: [ben, otto] } })
  const meeting = await edit(dora, 'All of us', { basicData: { calendarID }, recipients: { all: true } })
  const windows = await edit(dora, 'Windows', { basicData: { calendarID }, recipients: { user: [otto] } })
  await edit(dora, 'Dentist', { basicData: { calendarID }, recipients: { user: [dora] } })
  const mayDelete = (people: number[], appointment = event) =>
    Promise.all(people.map(async userID => (await detail(userID, appointment)).rights.delete))
  expect(await mayDelete([ben, otto])).toEqual([false, false])
  app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", dora)
  expect(await mayDelete([ben, otto])).toEqual([true, false])
  // If everybody was invited, an administrator takes over the appointment of a user who has left.
  expect(await mayDelete([ann, ben], meeting.event)).toEqual([true, false])
  // If only external users were invited, no colleague knows of the appointment, so administrators take it over, too.
  // The user's private appointments stay private.
  expect(await mayDelete([ann, otto], windows.event)).toEqual([true, false])
  expect((await rows(ann)).map(({ title }) => title)).toEqual(['All of us', 'Windows'])
  const taken = await edit(ben, 'Briefing', {
    editOptions: { taskID: event.taskID, dayID: event.dayID, newCreaterID: ben },
    basicData: { calendarID },
  })
  expect(taken.event.createrID).toBe(ben)
})
