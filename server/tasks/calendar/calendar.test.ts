import { expect, test, vi } from 'vitest'
import { secondsPerHour } from '../../core/time/time.ts'
import { resolveEnded } from '../../entries/notifications/resolveEnded.ts'
import { simulateLongUptime } from '../../testing/fixture.ts'
import { ann, at, ben, dora, createCalendarTestHotel } from './fixture.ts'
import { remindOfAppointments } from './reminders.ts'

async function createHotel() {
  const hotel = await createCalendarTestHotel()
  const { app, as, call, get } = hotel
  return {
    ...hotel,
    /** Returns the types of the user's notifications, and deletes them. */
    takeNotifications(userID: number): string[] {
      const rows = app.db.all<{ action: string }>(
        "DELETE FROM notifications WHERE userID = ? AND kind = 'calendar' RETURNING action",
        userID,
      )
      return rows.map(({ action }) => action)
    },
    search: async (userID: number, q: string, more = {}) =>
      (await call(userID, 'sphinxSearch.json', { q, ...more })).results,
    read: async (userID: number, path: string) => (await get(`/${path}`, as(userID))).json(),
    /** Returns the ticket of a form with one attachment. */
    async attach(userID: number, link: string, more = {}): Promise<string> {
      const { ticket } = await call(userID, 'tasks/attachement/getTicket', more)
      await call(userID, 'tasks/attachement/addRef', { ticket, role: 'attachement', item: { link } })
      return ticket
    },
  }
}

test('occurrences of a series share their files until one of them is edited', async () => {
  const { app, attach, call, create, detail, edit, rows } = await createHotel()
  const series = { repeatType: 'daily', rate: 1 } as const
  const event = await create('Briefing', { basicData: { ticket: await attach(ann, 'plan') }, timeOptions: series })
  const [, second, third] = event.repeats!
  const files = async (place: typeof event | typeof second) =>
    (await detail(ben, place as typeof event)).attachements.map(({ item }) => (item as { link: string }).link).sort()
  expect([await files(event), await files(third)]).toEqual([['plan'], ['plan']])

  const { attachementPoolID: poolId } = await detail(ann, second!)
  const ticket = await attach(ann, 'menu', { poolId })
  const times = { start: `@${at(2, 10)}`, end: `@${at(2, 11)}` }
  const editOptions = { ...second, editMode: 'onlyMe' as const }
  await edit(ann, 'Long briefing', { editOptions, basicData: { ticket }, timeOptions: times })
  await edit(ann, 'Longer briefing', { editOptions, timeOptions: times })
  expect([await files(event), await files(second), await files(third)]).toEqual([['plan'], ['menu', 'plan'], ['plan']])

  expect((await rows(ben, 1, 3)).map(({ title }) => title)).toEqual(['Briefing', 'Longer briefing', 'Briefing'])

  // Open forms refer to the attachment pools, so their IDs must not change.
  const pools = () =>
    Promise.all(
      [event, second].map(async occurrence => (await detail(ann, occurrence as typeof event)).attachementPoolID),
    )
  const previous = await pools()
  await edit(ann, 'Meeting', { editOptions: { ...event, editMode: 'future' }, timeOptions: series })
  expect([await pools(), await files(event), await files(second)]).toEqual([previous, ['plan'], ['menu', 'plan']])
  await call(ann, 'calendar2/delete', { editOptions: { ...event, editMode: 'future' } })
  expect(app.db.all('SELECT * FROM attachmentPools')).toEqual([])
})

test.each([
  ['even if another occurrence shares them', 3],
  ['even if no other occurrence has them', 2],
])('if two users edit an occurrence, both of their changes to its files are applied, %s', async (_, lastDay) => {
  const { attach, call, create, detail, edit } = await createHotel()
  const ticket = await attach(ann, 'plan')
  const item = { link: 'menu' }
  await call(ann, 'tasks/attachement/addRef', { ticket, role: 'attachement', item })
  const series = { repeatType: 'daily', rate: 1, repeatEndDate: `@${at(lastDay, 10)}` } as const
  const [first, second] = (await create('Briefing', { basicData: { ticket }, timeOptions: series })).repeats!
  const { attachementPoolID: poolId, attachements } = await detail(ann, second!)
  const forms = await Promise.all(['wine', 'cheese'].map(link => attach(ann, link, { poolId })))
  await edit(ann, 'Short briefing', { editOptions: { ...first, editMode: 'onlyMe' } })
  for (const [which, ticket] of forms.entries()) {
    await call(ann, 'tasks/attachement/remove', { ticket, index: attachements[which]!.index })
    const timeOptions = { start: `@${at(2, 10)}`, end: `@${at(2, 11)}` }
    await edit(ann, 'Briefing', { editOptions: { ...second, editMode: 'onlyMe' }, basicData: { ticket }, timeOptions })
  }
  expect((await detail(ann, second!)).attachements.map(file => file.item)).toEqual([
    { link: 'wine' },
    { link: 'cheese' },
  ])
})

test('invitations, answers, edits and comments notify the users concerned', async () => {
  const { call, create, detail, edit, takeNotifications, rows } = await createHotel()
  const event = await create('Tasting', { observers: { user: [dora] } })
  expect([takeNotifications(ann), takeNotifications(ben), takeNotifications(dora)]).toEqual([[], ['invite'], ['add']])
  expect(await rows(ben)).toMatchObject([{ title: 'Tasting', ownState: 'pending', calendarID: 1 }])

  const answer = (userID: number, action: string, who = userID) =>
    call(userID, 'calendar2/doAction', { taskID: event.taskID, dayID: event.dayID, userID: who, action })
  for (const who of [ben, ben]) expect((await answer(ann, 'remind', who)).success).toBe(true)
  for (const who of [ben, ben]) expect((await answer(who, 'accept')).success).toBe(true)
  expect([takeNotifications(ann), takeNotifications(ben)]).toEqual([['accept'], ['remind']])
  expect((await answer(ann, 'remind', ben)).errors).toBe('INVALID_ACTION')
  expect((await answer(ann, 'deny', ben)).errors).toBe('INVALID_ACTION')
  expect((await answer(dora, 'accept')).errors).toBe('INVALID_ACTION')
  const { userStates, actions } = await detail(ben, event)
  expect(userStates).toMatchObject([{ recipientID: ben, stateString: 'accepted' }])
  expect(actions).toEqual({ length: 1, elements: { [ben]: [{ action: 'maybe' }, { action: 'deny' }] } })

  await call(dora, 'calendar2/ignore', event)
  await edit(ann, 'Wine tasting', { editOptions: event })
  expect([takeNotifications(ben), takeNotifications(dora)]).toEqual([['edit'], []])
  expect((await detail(ben, event)).userStates).toMatchObject([{ stateString: 'accepted' }])
  const later = { start: `@${at(1, 14)}`, end: `@${at(1, 15)}` }
  const moved = await edit(ann, 'Wine tasting', { editOptions: event, timeOptions: later })
  expect(moved.event.userStates).toMatchObject([{ recipientID: ben, stateString: 'pending' }])
  expect(takeNotifications(ben)).toEqual(['move'])
  await call(dora, 'calendar2/unignore', event)
  await call(ben, 'calendar/comments/create', { ...event, text: 'Which wine?', contentType: 'text/plain' })
  expect([takeNotifications(ann), takeNotifications(dora)]).toEqual([['comment'], ['comment']])
  expect((await call(ben, 'calendar/comments/close', event)).success).toBe(false)
  expect((await call(ann, 'calendar/comments/close', event)).success).toBe(true)
})

test('the reminder of an appointment does not name a creator who has left', async () => {
  const { app, call, edit, takeNotifications } = await createHotel()
  await edit(dora, 'Briefing', { notificationOptions: { role: { RECIPIENTS: 60 } }, recipients: { user: [ben] } })
  takeNotifications(ben)
  app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", dora)
  vi.useFakeTimers({ toFake: ['Date'], now: at(1, 9.5) * 1000 })
  remindOfAppointments(app.db)
  const { notifications } = await call(ben, 'notifications.json', {})
  vi.useRealTimers()
  expect(notifications[0].headline).toMatch(/^Starting soon, with Ben/)
})

test('reminders are sent once, but not to users who declined or muted the appointment', async () => {
  const { app, call, create, edit, takeNotifications } = await createHotel()
  const event = await create('Tasting', {
    notificationOptions: { role: { CREATER: '0', RECIPIENTS: '60', SUBSCRIBER: 'no' } },
    recipients: { user: [ann, ben, dora] },
  })
  const muted = await create('Muted', { notificationOptions: { role: { RECIPIENTS: 60 } } })
  await call(ben, 'calendar2/ignore', muted)
  await call(dora, 'calendar2/doAction', { ...event, userID: dora, action: 'deny' })
  for (const userID of [ann, ben, dora]) takeNotifications(userID)

  /** Runs the reminder job at this hour of tomorrow, and returns the new notifications of each user. */
  function lookAt(hour: number) {
    vi.useFakeTimers({ toFake: ['Date'], now: at(1, hour) * 1000 })
    remindOfAppointments(app.db)
    vi.useRealTimers()
    return [ann, ben, dora].map(takeNotifications)
  }
  expect(lookAt(8.9)).toEqual([[], [], []])
  expect(lookAt(9.1)).toEqual([['start'], ['start'], []])
  expect(lookAt(9.1)).toEqual([[], [], []])
  expect(lookAt(10)).toEqual([['start'], [], []])
  expect(lookAt(12)).toEqual([[], [], []])

  // Reminders are resolved when the appointment has ended.
  const time = { start: `@${at(1, 14)}`, end: `@${at(1, 15)}` }
  await create('Late tasting', { notificationOptions: { role: { RECIPIENTS: 60 } }, timeOptions: time })
  const open = (hour: number) => {
    vi.useFakeTimers({ toFake: ['Date'], now: at(1, hour) * 1000 })
    remindOfAppointments(app.db)
    resolveEnded(app.db)
    vi.useRealTimers()
    return app.db.all("SELECT userID FROM notifications WHERE action = 'start' AND isOpen = 1").length
  }
  expect([open(13.5), open(15.5)]).toEqual([1, 0])

  // Reminders are also resolved if the appointment is postponed, unless it still begins soon.
  const dinner = (begins: number, editOptions = {}) =>
    edit(ann, 'Dinner', {
      editOptions,
      notificationOptions: { role: { RECIPIENTS: 60 } },
      timeOptions: { start: `@${begins}`, end: `@${begins + secondsPerHour}` },
    })
  const { event: place } = await dinner(at(1, 18))
  expect(open(17.5)).toBe(1)
  vi.useFakeTimers({ toFake: ['Date'], now: at(1, 17.5) * 1000 })
  await dinner(at(1, 18.25), place)
  expect(open(17.6)).toBe(1)
  await dinner(at(5, 18), place)
  expect(open(17.6)).toBe(0)

  // Reminders still work after the server's clock was a month ahead and has been corrected.
  simulateLongUptime()
  await create('Lunch', {
    timeOptions: { start: `@${at(2, 10)}`, end: `@${at(2, 11)}` },
    notificationOptions: { role: { RECIPIENTS: 60 } },
  })
  for (const hour of [720, 13]) lookAt(hour)
  expect(lookAt(33.1)).toEqual([[], ['start'], []])
})

test('an unread invitation to a series moves to the next occurrence after the first one', async () => {
  const { app, create, detail } = await createHotel()
  const hours = { start: `@${at(1, 10)}`, end: `@${at(1, 11)}` }
  const { taskID, repeats } = await create('Round', {
    timeOptions: { ...hours, repeatType: 'daily', repeatEndDate: `@${at(2, 23)}` },
    recipients: { user: [ben, dora] },
  })
  // Dora has read the second occurrence herself after she was invited.
  app.db.run('UPDATE notifications SET timestamp = timestamp - 60')
  await detail(dora, { taskID, dayID: repeats![1]!.dayID })
  const invitedOn = (days: number) => {
    vi.useFakeTimers({ toFake: ['Date'], now: at(days, 12) * 1000 })
    resolveEnded(app.db)
    vi.useRealTimers()
    return app.db.all("SELECT userID FROM notifications WHERE action = 'invite' AND isOpen = 1")
  }
  expect([invitedOn(1), invitedOn(2)]).toEqual([[{ userID: ben }], []])
})

test('an appointment that has ended keeps its invited users when groups change', async () => {
  const { app, call, create, detail, edit, rows } = await createHotel()
  const kitchen = 3
  app.db.run('INSERT INTO groupMembers (groupID, userID) VALUES (?, ?)', kitchen, ann)
  const recipients = { user: [], group: [kitchen] }
  const event = await create('Fire safety training', { recipients })
  await call(ben, 'calendar2/doAction', { ...event, userID: ben, action: 'accept' })
  vi.useFakeTimers({ toFake: ['Date'], now: at(1, 12) * 1000 })
  remindOfAppointments(app.db)
  app.db.run('UPDATE groupMembers SET userID = ? WHERE groupID = ? AND userID = ?', dora, kitchen, ben)

  const came = async () => {
    const { userStates } = await detail(ann, event)
    return userStates.map(({ recipientID, stateString }) => [recipientID, stateString])
  }
  const atFirst = [
    [ann, 'pending'],
    [ben, 'accepted'],
  ]
  expect(await came()).toEqual(atFirst)
  const own = await Promise.all([ben, dora].map(async userID => (await rows(userID))[0]!.ownState))
  expect(own).toEqual(['accepted', undefined])
  await edit(ann, 'Fire training', { editOptions: event, recipients })
  expect(await came()).toEqual(atFirst)
  await edit(ann, 'Fire training', { editOptions: event, recipients: { ...recipients, user: [dora] } })
  expect(await came()).toEqual([...atFirst, [dora, 'pending']])
  vi.useRealTimers()
})

test('appointments can be searched, observed, bookmarked, locked and printed like tasks, but are none', async () => {
  const { app, as, call, create, detail, post, read, search } = await createHotel()
  const series = { repeatType: 'weekly', rate: 1 } as const
  const event = await create('Tasting', {
    basicData: { tags: 'wine', text: '<p>In the cellar</p>' },
    timeOptions: series,
  })
  const place = { taskID: event.taskID, dayID: event.dayID }

  expect(await search(ben, 'cellar')).toMatchObject([
    { headline: 'Tasting', itemType: 'calendarEvent', ID: event.eventID, info: place, startTime: event.startTime },
  ])
  expect(await search(dora, 'wine', { type: 11, listingObj: true, sort: 'time' })).toMatchObject([
    { title: 'Tasting', type: 'CALENDAR', startTime: event.startTime },
  ])
  expect(await search(ben, 'cellar', { type: 9 })).toEqual([])

  expect((await call(dora, 'tasks2/observe', place)).success).toBe(true)
  expect((await detail(dora, event)).roles).toEqual({
    [ann]: ['CREATER'],
    [ben]: ['RECIPIENT'],
    [dora]: ['SUBSCRIBER'],
  })
  await call(ben, 'watchList/add/tm2', place)
  expect((await read(ben, 'watchList/get')).items).toMatchObject([{ itemType: 'calendarEntry', headline: 'Tasting' }])

  const lock = { itemType: 'task', itemID: event.taskID, quorlID: 1 }
  expect((await call(ann, 'postWriteLock/lock', lock)).success).toBe(true)
  expect((await call(ben, 'calendar2/detail', place)).isLocked).toBe(1)
  expect((await call(ann, 'postWriteLock/unlock', lock)).deletedLocks).toHaveLength(1)

  for (const header of [['logo', 'title', 'url'], { left: 'Seaview', right: '%date' }]) {
    const pdf = { ...place, pdfOption: { comments: true }, header, footer: header }
    const answer = await post('/calendar2/showCalendarEventPDFVersion', pdf, as(ben))
    expect([answer.statusCode, answer.body.slice(0, 5)]).toEqual([200, '%PDF-'])
  }

  const task = await call(ann, 'tasks2/edit', {
    editOptions: { taskID: 0, type: 'TASK' },
    stateOptions: {},
    timeOptions: {},
    basicData: { head: 'Buy wine', text: '', quorlID: 1 },
    recipients: { user: [ben] },
  })
  expect(task.event.taskID).toBeGreaterThan(Number(event.taskID))
  const { last } = app.db.get<{ last: number }>('SELECT max(eventID) AS last FROM appointmentDays')!
  expect(task.event.eventID).toBeGreaterThan(last)
  for (const path of ['tasks2/detail', 'tasks2/getRepeats']) expect((await call(ann, path, place)).success).toBe(false)
})

test('a form is saved as a draft or template', async () => {
  const { app, call, create, detail, edit, read, rows } = await createHotel()
  async function keep(userID: number, title: string, isDraft: boolean) {
    const { event, error } = await edit(userID, title, {
      editOptions: { type: 'CALENDAR_TEMPLATE' },
      basicData: { isDraft, calendarID: '' },
      timeOptions: isDraft ? { start: undefined, end: undefined } : { repeatType: 'weekly' },
    })
    if (!event) return { error }
    const record = { title, description: '', categoryID: 0, itemType: 'calendar', itemID: event.taskID, quorlID: 1 }
    return call(userID, 'templates/editTemplate_calendar', { ...record, isDraft, options: { allDay: false } })
  }
  expect((await keep(ben, 'Weekly tasting', false)).error).toMatch('permission')
  const { template } = await keep(ann, 'Weekly tasting', false)
  const content = await read(ben, `calendar2/detail?taskID=${template.itemID}&dayID=0`)
  expect(content.event).toMatchObject({ title: 'Weekly tasting', isTemplate: true, repeat: { type: 'weekly' } })
  expect((await call(ben, 'templates/calendar.json', { quorlID: 1 })).templates).toHaveLength(1)

  // Drafts don't need the permission to create appointments.
  app.db.run("DELETE FROM rights WHERE module = 'calendar'")
  const draft = await keep(ben, 'Half a thought', true)
  expect((await read(ben, 'templates/drafts.json')).drafts.calendar).toMatchObject([
    { ID: draft.template.ID, draft: { title: 'Half a thought', isDraft: true } },
  ])
  expect((await read(ann, `calendar2/detail?taskID=${draft.template.itemID}&dayID=0`)).success).toBe(false)
  expect(await rows(ann)).toEqual([])

  const made = await create('From a template', { basicData: { templateID: template.ID } })
  expect((await detail(ben, made)).templateID).toBe(template.ID)
  expect((await call(ann, 'templates/deleteTemplate_calendar', { templateID: template.ID })).success).toBe(true)
  expect((await call(ben, 'templates/deleteDraft', { templateID: draft.template.ID })).success).toBe(true)
  expect(app.db.all('SELECT ID FROM appointments')).toEqual([{ ID: made.taskID }])
})

test('invalid times are rejected with a specific error', async () => {
  const { edit } = await createHotel()
  const start = `@${at(1, 10)}`
  for (const [error, timeOptions] of [
    ['The end can’t be before the start.', { start, end: `@${at(1, 9)}` }],
    ['Start and end time should not be equal!', { start, end: start }],
    ['Please choose when it begins and ends', { allDay: 'on', startDate: '31.02.2027', endDate: '01.03.2027' }],
    ['An appointment can’t last longer than a year', { start, end: `@${at(400, 10)}` }],
    ['The last day can’t be before the first one.', { repeatType: 'daily', repeatEndDate: '01.01.2020' }],
  ] as const) {
    expect((await edit(ann, 'Wrong', { timeOptions } as object)).error).toBe(error)
  }
})
