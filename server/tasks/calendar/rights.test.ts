/*
 * Checks who can see, edit and manage appointments, mostly through requests to a test hotel with
 * three more users. A table of appointments states the expected right of each person, and one test
 * compares it with both the month view and the detail page. Further tests change appointments,
 * groups or memberships and then look again, to show that access follows the present state. The
 * rules of appointmentRights() are also tested alone, without a database.
 */
import type { CalendarEvent, CalendarListAnswer } from '../../../api/tasks/calendar.ts'
import { expect, test } from 'vitest'
import { ann, ben, cem, dora, createCalendarTestHotel, type Changes } from './fixture.ts'
import { appointmentRights, type AppointmentRelation } from './rights.ts'

const [house, kitchen, office, personal] = [1, 2, 3, 5]

/**
 * Eve is an internal user who isn't involved in anything. Otto is an external user in the group of the kitchen. Finn has
 * a personal calendar.
 */
const [eve, otto, finn] = [5, 6, 7]

/**
 * Writes straight to the database, so none of the checks of the app apply to this setup. Otto's
 * state `external` keeps him out of whatever is meant for all internal users, although he is in
 * group 3.
 */
async function createHotelWithOthers() {
  const hotel = await createCalendarTestHotel()
  for (const statement of [
    `INSERT INTO users (ID, name, homequorlID, lastChange) VALUES
      (${eve}, 'Eve', 1, 1), (${otto}, 'Otto', 1, 1), (${finn}, 'Finn', 1, 1)`,
    `INSERT INTO memberships (quorlID, userID, states) VALUES (1, ${eve}, ''), (1, ${otto}, 'external'), (1, ${finn}, '')`,
    `INSERT INTO groupMembers (groupID, userID) VALUES (3, ${otto})`,
    `INSERT INTO calendars (ID, quorlID, userID, name, color) VALUES (${personal}, 1, ${finn}, '', '#456')`,
  ]) {
    hotel.app.db.run(statement)
  }
  // Removing Finn is left to the tests, since he must still be a member when his appointments are
  // created.
  return {
    ...hotel,
    /** Finn's appointments pass to others. */
    removeFinn: () => hotel.app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", finn),
  }
}

const only = { basicData: { isPublic: 0 } }

/** Who may do what. Those who may manage an appointment may also edit it, and all of them may read it. */
type Users = { manage?: number[]; edit?: number[]; read?: number[] }

/**
 * The order counts: the month view must return the titles in the order of this table. Cem is in no
 * row, so he must see nothing. Once Finn is gone, an invited internal colleague manages his
 * appointment, here Ben. Ann manages those for all or for an external user only, and nobody can
 * open the one that had no other people.
 */
const appointments: [title: string, calendarID: number, changes: Changes, users: Users][] = [
  ['in the calendar of the house', house, {}, { manage: [ann], read: [ben, dora, eve] }],
  ['in the calendar of the kitchen', kitchen, {}, { manage: [ann], read: [ben] }],
  ['in the calendar of the office', office, {}, { manage: [ann, dora] }],
  ['private, with an invited user', house, { ...only, recipients: { user: [eve] } }, { manage: [ann], read: [eve] }],
  [
    'private, in a calendar with editors',
    office,
    { ...only, recipients: { user: [ben] } },
    { manage: [ann, dora], read: [ben] },
  ],
  [
    'with an invited user who may edit it',
    kitchen,
    { stateOptions: { recipientEdit: 1 }, recipients: { user: [eve] } },
    { manage: [ann], edit: [eve], read: [ben] },
  ],
  ['with an invited group', office, { recipients: { group: [3] } }, { manage: [ann, dora], read: [ben, otto] }],
  ['for all internal users', kitchen, { recipients: { all: true } }, { manage: [ann], read: [ben, dora, eve] }],
  ['with an external user', kitchen, { recipients: { user: [otto] } }, { manage: [ann], read: [ben, otto] }],
  ['with an observer', kitchen, { observers: { user: [eve] } }, { manage: [ann], read: [ben, eve] }],
  // Finn has left the hotel.
  ['of Finn, with a colleague', personal, { recipients: { user: [ben, otto] } }, { manage: [ben], read: [otto] }],
  ['of Finn, for all', personal, { recipients: { all: true } }, { manage: [ann], read: [ben, dora, eve] }],
  ['of Finn, with an external user', personal, { recipients: { user: [otto] } }, { manage: [ann], read: [otto] }],
  ['of Finn alone', personal, { recipients: { user: [finn] } }, {}],
]

test('rights on appointments depend on their calendar, and on who is involved', async () => {
  const { app, detail, edit, removeFinn, rows } = await createHotelWithOthers()
  const events: CalendarEvent[] = []
  for (const [title, calendarID, { basicData, ...changes }] of appointments) {
    const creatorID = calendarID === personal ? finn : ann
    // The empty list comes first, so that a row without recipients invites nobody, and a row with
    // a group invites no single users besides.
    const recipients = { user: [], ...changes.recipients }
    const { event } = await edit(creatorID, title, { ...changes, recipients, basicData: { ...basicData, calendarID } })
    events.push(event)
  }
  removeFinn()
  for (const userID of [ann, ben, cem, dora, eve, otto]) {
    const expected = appointments.map(([title, , , users]) => {
      // Takes the strongest right, since the table names each user only there. Dora manages the
      // office, so she counts as `manage`, not `read`. Without any right the result is undefined,
      // which is also what `detail` gives for an appointment that can't be opened.
      const right = (['manage', 'edit', 'read'] as const).find(right => users[right]?.includes(userID))
      return [title, right]
    })
    const readable = expected.filter(([, right]) => right).map(([title]) => title)
    // The user ID is part of both sides only so that a failed comparison shows whom it is about.
    expect([userID, (await rows(userID)).map(({ title }) => title)]).toEqual([userID, readable])
    const actual = []
    for (const [index, event] of events.entries()) {
      const opened = await detail(userID, event)
      const mayEdit = opened?.rights.edit ? 'edit' : 'read'
      const right = opened?.rights.delete ? 'manage' : mayEdit
      actual.push([appointments[index]![0], opened && right])
    }
    expect([userID, actual]).toEqual([userID, expected])
  }
  // The states are a list with commas, so an empty one becomes `,noCalendar` and Otto's becomes
  // `external,noCalendar`. The condition in people.ts finds the state in both, as it puts a comma
  // around the whole list before it searches.
  app.db.run("UPDATE memberships SET states = states || ',noCalendar'")
  // Even Ann, who created and manages the first appointment, loses it in the month view and the
  // detail page.
  expect([await rows(ann), await detail(ann, events[0]!)]).toEqual([[], undefined])
})

// Each row has the form before and after Ann's change. Ben can still open the appointment after
// all three changes, but Dora can't.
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
  // Ben's choice to observe must survive the change, while Dora must be gone from the roles,
  // though she made the same choice.
  const { roles } = await detail(ben, place)
  expect([roles[ben], roles[dora]]).toEqual([expect.arrayContaining(['SUBSCRIBER']), undefined])
})

test('a user who leaves a group loses access to its appointments, even if they observed them', async () => {
  const { app, call, create, detail } = await createHotelWithOthers()
  // The appointment is private and names no single user, so group 3 is Ben's only way in.
  const { taskID, dayID } = await create('Tips', { ...only, recipients: { user: [], group: [3] } })
  await call(ben, 'tasks2/observe', { taskID, dayID })
  // Deletes the row without telling the app, so the test passes only if group members are looked
  // up when the appointment is opened.
  app.db.run('DELETE FROM groupMembers WHERE userID = ?', ben)
  expect(await detail(ben, { taskID, dayID })).toBeUndefined()
})

/**
 * Has no relation to the appointment. Each case below switches on at most one, so that its effect
 * is seen alone.
 */
const reader: AppointmentRelation = {
  isCreater: false,
  managesCalendar: false,
  isInvited: false,
  editsTemplate: false,
}

test.for<[string, Partial<AppointmentRelation>, recipientEdit: boolean, string]>([
  ['a reader', {}, true, ''],
  ['its creator', { isCreater: true }, false, 'edit manage close'],
  ['a user who manages the calendar', { managesCalendar: true }, false, 'edit manage close'],
  ['an invited user', { isInvited: true }, false, ''],
  ['an invited user, if these may edit it', { isInvited: true }, true, 'edit'],
  ['an editor of the template', { editsTemplate: true }, false, 'edit'],
])('rights on an appointment: %s', ([, relation, recipientEdit, expected]) => {
  const rights = appointmentRights({ options: JSON.stringify({ recipientEdit }) }, { ...reader, ...relation })
  // Searching the expected words as text works because none of the three names is part of another.
  // Everybody who can read an appointment may comment on it.
  expect(rights).toEqual({
    comment: true,
    ...Object.fromEntries(['edit', 'manage', 'close'].map(right => [right, expected.includes(right)])),
  })
})

// In an ordinary appointment, Dora could manage this one through the office calendar, and Ben
// could edit it as an invited user. Both can still open the template, but get neither right.
test('users who manage its calendar, or are invited by it, cannot edit a template', async () => {
  const { call, create, detail } = await createHotelWithOthers()
  const content = await create('Tasting', {
    editOptions: { type: 'CALENDAR_TEMPLATE' },
    basicData: { calendarID: office },
    stateOptions: { recipientEdit: 1 },
    recipients: { user: [ben] },
  })
  // Names no users with an edit right, so nobody gains one by the template record.
  const record = { title: 'Tasting', description: '', itemType: 'calendar', itemID: content.taskID, quorlID: 1 }
  await call(ann, 'templates/editTemplate_calendar', record)
  for (const userID of [ben, dora]) {
    expect((await detail(userID, content)).rights).toMatchObject({ edit: false, delete: false })
  }
})

test('calendars list who can also read private appointments', async () => {
  const { as, get } = await createHotelWithOthers()
  const { calendar } = (await get('/calendar/calendarList.json', as(ann))).json() as CalendarListAnswer
  // These are the users who manage the calendars in the table of appointments above. Calendars
  // that aren't named here are ignored by the comparison.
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
    // Joins the names of the rights that the user has: `edit` false and `editSelf` true give
    // `editSelf`.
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
  // Compares whole lists, so a calendar that isn't named must not be listed. Otto gets only his
  // own, despite his group.
  expect(Object.fromEntries(lists)).toEqual({
    [ann]: { 'Ann Lee': own, House: own, Kitchen: own, Office: own, Park: 'editSelf' },
    [ben]: { 'Ben Bo': own, House: 'editSelf', Kitchen: 'editSelf' },
    [dora]: { 'Dora Fox': own, House: 'editSelf', Office: own },
    [eve]: { Eve: own, House: 'editSelf' },
    [otto]: { Otto: own },
  })

  // Hides the outer `personal`: within this test it is Dora's calendar, not Finn's.
  const personal = app.db.get<{ ID: number }>('SELECT ID FROM calendars WHERE userID = ?', dora)!.ID
  // Creates an appointment in the calendar, or moves `event` there if it is given.
  const place = (calendarID: number, userID: number, event?: { taskID: unknown; dayID: unknown }) =>
    edit(userID, 'Mine', { basicData: { calendarID }, ...(event && { editOptions: event as never }) })
  const mine = (await place(1, ben)).event
  // Ben may add to none of these, neither by creating nor by moving. With 0 no calendar is chosen,
  // which only templates and drafts allow.
  for (const calendarID of [office, personal, 4, 99, 0]) {
    expect([calendarID, (await place(calendarID, ben)).success]).toEqual([calendarID, false])
    expect([calendarID, (await place(calendarID, ben, mine)).success]).toEqual([calendarID, false])
  }
  expect((await place(kitchen, ben, mine)).event.calendarID).toBe(kitchen)
  // Ben's appointment is already in the kitchen calendar, whose ID is 2. It can still be saved
  // there, because permittedChange() checks the calendar only if it changes, but new ones are
  // refused.
  app.db.run('UPDATE calendars SET isActive = 0 WHERE ID = 2')
  expect((await place(kitchen, ben)).success).toBe(false)
  expect((await place(kitchen, ben, mine)).success).toBe(true)

  // Even administrators can't see personal calendars.
  const secret = await edit(dora, 'Doctor', { basicData: { calendarID: personal }, recipients: { user: [] } })
  expect(await detail(ann, secret.event)).toBeUndefined()

  app.db.run(
    `INSERT INTO treeNodes (ID, tree, quorlID, parentID, name, createTime) VALUES (7, 'locations', 2, NULL, 'Park', 1)`,
  )
  // The location belongs to hotel 2. It is dropped without an error, like the template, Cem and
  // group 2, and the rest is saved.
  const elsewhere = await create('Tour', {
    basicData: { locationID: 7, templateID: 99 },
    recipients: { user: [ben, cem], group: [2, 3] },
  })
  expect([elsewhere.locationID, elsewhere.templateID]).toEqual([undefined, undefined])
  expect(elsewhere.recipients).toEqual({ user: [ben], group: [3] })
  // Ben is invited, but that doesn't let him delete the appointment.
  expect((await call(ben, 'calendar2/delete', { editOptions: { ...elsewhere, editMode: 'onlyMe' } })).success).toBe(
    false,
  )
})

test('a colleague who takes over the appointment of a user who has left can become its creator', async () => {
  const { edit, removeFinn } = await createHotelWithOthers()
  const briefing = { basicData: { calendarID: personal }, recipients: { user: [ben, otto] } }
  const { taskID, dayID } = (await edit(finn, 'Briefing', briefing)).event
  removeFinn()
  // The form keeps Finn's personal calendar, which Ben may do because the calendar doesn't change.
  // He can name himself as creator since he manages the appointment once Finn has left.
  const taken = await edit(ben, 'Briefing', { ...briefing, editOptions: { taskID, dayID, newCreaterID: ben } })
  expect(taken.event.createrID).toBe(ben)
})
