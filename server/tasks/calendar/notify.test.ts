import { expect, test } from 'vitest'
import type { NotificationRecord } from '../../../api/entries/notifications.ts'
import { ann, at, ben, dora, createCalendarTestHotel, type Changes, type Place } from './fixture.ts'

type Office = Awaited<ReturnType<typeof createCalendarTestHotel>>
type TestStep = (office: Office, event: Place & { repeats?: { dayID: unknown }[] }) => Promise<unknown>

const look =
  (who: number): TestStep =>
  ({ detail }, event) =>
    detail(who, event)
const change =
  (changes: Changes, title = 'Tasting', who: number = ann): TestStep =>
  ({ edit }, event) =>
    edit(who, title, { ...changes, editOptions: { ...event, ...changes.editOptions } })
const remove: TestStep = ({ call }, event) =>
  call(ann, 'calendar2/delete', { editOptions: { ...event, editMode: 'future' } })
const removeOnly =
  (at: number): TestStep =>
  ({ call }, { taskID, repeats }) =>
    call(ann, 'calendar2/delete', { editOptions: { taskID, dayID: repeats![at]!.dayID, editMode: 'onlyMe' } })
const answer =
  (userID: number, action: string): TestStep =>
  ({ call }, { taskID, dayID }) =>
    call(userID, 'calendar2/doAction', { taskID, dayID, userID, action })
const acceptSecond: TestStep = ({ call }, { taskID, repeats }) =>
  call(ben, 'calendar2/doAction', { taskID, dayID: repeats![1]!.dayID, userID: ben, action: 'accept' })
const followSecond: TestStep = async ({ call, detail }, { taskID, repeats }) => {
  const second = { taskID, dayID: Number(repeats![1]!.dayID) }
  await detail(dora, second)
  await call(dora, 'tasks2/observe', second)
}
/** Returns a test step that invites Ben and Dora to one occurrence, and then opens it for both. */
const inviteTo =
  (which: number): TestStep =>
  async ({ detail, edit }, event) => {
    const place = { taskID: event.taskID, dayID: Number(event.repeats![which]!.dayID) }
    await edit(ann, 'Tasting', {
      editOptions: { ...place, editMode: 'onlyMe' },
      timeOptions: { start: `@${at(which + 1, 10)}`, end: `@${at(which + 1, 11)}` },
      basicData: { text: 'Bring a pen' },
      recipients: { user: [ben, dora] },
    } as Changes)
    await detail(ben, event)
    for (const who of [ben, dora]) await detail(who, place)
  }
const inviteToSecond = inviteTo(1)

const hours = (from: number) => ({ start: `@${at(1, from)}`, end: `@${at(1, from + 1)}` })
const daily = { ...hours(10), repeatType: 'daily', repeatEndDate: `@${at(3, 23)}` } as const
/** Notification settings that the form sends by default, with Dora as an observer. */
const watched: Changes = {
  basicData: { notificationConfig: { createSubscriber: 0, commentSubscriber: 0 } },
  observers: { user: [dora] },
}

/** Returns a time as notifications show it, such as "Tue 5 January at 10:00". */
const moment = (days: number, hour: number) =>
  new Intl.DateTimeFormat('en-GB-u-hc-h23', {
    weekday: 'short',
    day: 'numeric',
    month: 'long',
    hour: '2-digit',
    minute: '2-digit',
    timeZone: 'Europe/London',
  }).format(at(days, hour) * 1000)
const [ten, two] = [moment(1, 10), moment(1, 14)]

test.for<[string, Changes, TestStep[], headlines: [string, string, string]]>([
  [
    'is new, with a location',
    { basicData: { location: 'Lobby' } },
    [],
    ['', `Invitation from Ann Lee. Lobby, ${ten}`, ''],
  ],
  [
    'is new, and its first occurrence was yesterday',
    { timeOptions: { start: `@${at(-1, 10)}`, end: `@${at(-1, 11)}`, repeatType: 'weekly' } },
    [],
    ['', `Invitation from Ann Lee. ${moment(6, 10)}`, ''],
  ],
  [
    'is declined by Ben, and accepted by Dora after she had declined',
    { recipients: { user: [ben, dora] } },
    [look(ben), look(dora), answer(dora, 'deny'), answer(ben, 'deny'), answer(dora, 'accept')],
    [`Can’t come: Ben Bo. Accepted by Dora Fox. ${ten}`, '', ''],
  ],
  [
    'no longer invites Ben, who had declined',
    { recipients: { user: [ben, dora] }, stateOptions: { recipientEdit: 1 } },
    [look(ben), look(dora), answer(ben, 'deny'), change({ recipients: { user: [dora] } }, 'Tasting', dora)],
    [`Changed by Dora Fox. ${ten}`, '', ''],
  ],
  [
    'invites another user',
    {},
    [look(ben), change({ recipients: { user: [ben, dora] } })],
    ['', '', `Invitation from Ann Lee. ${ten}`],
  ],
  [
    'is moved',
    watched,
    [look(dora), change({ ...watched, timeOptions: hours(14) })],
    ['', `New time: ${two}. Are you coming?`, `Changed by Ann Lee. ${two}`],
  ],
  [
    'no longer invites Ben, and has a new title',
    {},
    [change({ recipients: { user: [dora] } }, 'Talk about Ben')],
    ['', `You were removed by Ann Lee. ${ten}`, `Invitation from Ann Lee. ${ten}`],
  ],
  [
    'gets another creator without notifications',
    {},
    [look(ben), change({ editOptions: { newCreaterID: dora, sendCreateNotification: false } })],
    ['', '', `Handed over to you by Ann Lee. ${ten}`],
  ],
  [
    'is taken over from its creator',
    {},
    [change({ editOptions: { newCreaterID: dora } }), change({ editOptions: { becomeCreater: true } })],
    ['', `Invitation from Ann Lee. ${ten}`, `You were removed by Ann Lee. ${ten}`],
  ],
  [
    'is cancelled with all occurrences',
    { ...watched, timeOptions: daily },
    [look(dora), acceptSecond, remove],
    ['', `Canceled by Ann Lee. ${ten} and all later dates`, `Canceled by Ann Lee. ${ten} and all later dates`],
  ],
  [
    'is cancelled with all occurrences, and Dora observes the second',
    { timeOptions: daily },
    [followSecond, remove],
    ['', `Canceled by Ann Lee. ${ten} and all later dates`, `Canceled by Ann Lee. ${moment(2, 10)}`],
  ],
  [
    'is cancelled, and its observer has lost access',
    { timeOptions: daily },
    [
      followSecond,
      async ({ app }) => app.db.run("UPDATE memberships SET states = 'noCalendar' WHERE userID = ?", dora),
      remove,
    ],
    ['', `Canceled by Ann Lee. ${ten} and all later dates`, ''],
  ],
  [
    'is cancelled, and its observer has muted it',
    watched,
    [look(dora), ({ call }, { taskID, dayID }) => call(dora, 'calendar2/ignore', { taskID, dayID }), remove],
    ['', `Canceled by Ann Lee. ${ten}`, ''],
  ],
  [
    'is moved with all occurrences',
    { timeOptions: daily },
    [acceptSecond, change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, ...hours(14) } })],
    ['', `New time: ${two} and all later dates. Are you coming?`, ''],
  ],
  [
    'is moved with all occurrences, and Dora observes the second',
    { timeOptions: daily },
    [followSecond, change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, ...hours(14) } })],
    ['', `New time: ${two} and all later dates. Are you coming?`, `Changed by Ann Lee. ${moment(2, 14)}`],
  ],
  [
    'is moved with all occurrences, and Dora is invited to the second',
    { timeOptions: daily },
    [inviteToSecond, change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, ...hours(14) } })],
    ['', `New time: ${two} and all later dates. Are you coming?`, `New time: ${moment(2, 14)}. Are you coming?`],
  ],
  [
    'is moved with all occurrences, and Dora was only invited to the first',
    { timeOptions: daily },
    [
      inviteTo(0),
      change({
        editOptions: { editMode: 'future' },
        recipients: { user: [ben, dora] },
        timeOptions: { ...daily, ...hours(14) },
      }),
    ],
    ['', `New time: ${two} and all later dates. Are you coming?`, `New time: ${two}. Are you coming?`],
  ],
  [
    'is moved with all occurrences, and users are only invited to the second',
    { timeOptions: daily, recipients: { user: [] } },
    [
      inviteToSecond,
      change({
        editOptions: { editMode: 'future' },
        recipients: { user: [] },
        timeOptions: { ...daily, ...hours(14) },
      }),
    ],
    ['', `New time: ${moment(2, 14)}. Are you coming?`, `New time: ${moment(2, 14)}. Are you coming?`],
  ],
  [
    'begins a day later with another text, and the third occurrence, with Dora, stays where it is',
    { timeOptions: daily, basicData: { text: 'Bring a pen' } },
    [
      inviteTo(2),
      change({
        editOptions: { editMode: 'future' },
        timeOptions: { ...daily, start: `@${at(2, 10)}`, end: `@${at(2, 11)}` },
        basicData: { text: 'Wine' },
      }),
    ],
    ['', `New time: ${moment(2, 10)} and all later dates. Are you coming?`, `Changed by Ann Lee. ${moment(3, 10)}`],
  ],
  [
    'has another text in all occurrences, and Dora is invited to the second',
    { timeOptions: daily, basicData: { text: 'Bring a pen' } },
    [inviteToSecond, change({ editOptions: { editMode: 'future' }, timeOptions: daily, basicData: { text: 'Wine' } })],
    ['', `Changed by Ann Lee. ${ten} and all later dates`, `Changed by Ann Lee. ${moment(2, 10)}`],
  ],
  [
    'loses the occurrence to which Dora was invited',
    { timeOptions: daily },
    [
      inviteToSecond,
      change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, repeatEndDate: `@${at(1, 23)}` } }),
    ],
    ['', `Changed by Ann Lee. ${ten}`, `Canceled by Ann Lee. ${moment(2, 10)}`],
  ],
  [
    'moves to the date of the occurrence to which Dora was invited',
    { timeOptions: daily },
    [
      inviteTo(2),
      change({
        editOptions: { editMode: 'future' },
        timeOptions: { ...daily, start: `@${at(3, 10)}`, end: `@${at(3, 11)}` },
      }),
    ],
    ['', `New time: ${moment(3, 10)}. Are you coming?`, `Canceled by Ann Lee. ${moment(3, 10)}`],
  ],
  [
    'moves to the date of the occurrence that Dora observes',
    { timeOptions: daily },
    [
      followSecond,
      change({
        editOptions: { editMode: 'future' },
        timeOptions: { ...daily, start: `@${at(2, 10)}`, end: `@${at(2, 11)}` },
      }),
    ],
    ['', `New time: ${moment(2, 10)} and all later dates. Are you coming?`, ''],
  ],
  [
    'has another location in all occurrences',
    { timeOptions: daily },
    [look(ben), change({ editOptions: { editMode: 'future' }, timeOptions: daily, basicData: { location: 'Lobby' } })],
    ['', `Changed by Ann Lee. Lobby, ${ten} and all later dates`, ''],
  ],
  [
    'loses the occurrence that Ben had accepted',
    { timeOptions: daily },
    [
      look(ben),
      acceptSecond,
      change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, repeatEndDate: `@${at(1, 23)}` } }),
    ],
    ['', `Changed by Ann Lee. ${ten} | Canceled by Ann Lee. ${moment(2, 10)}`, ''],
  ],
  [
    'loses the two occurrences that Ben had accepted',
    { timeOptions: daily },
    [
      look(ben),
      acceptSecond,
      ({ call }, { taskID, repeats }) =>
        call(ben, 'calendar2/doAction', { taskID, dayID: repeats![2]!.dayID, userID: ben, action: 'accept' }),
      change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, repeatEndDate: `@${at(1, 23)}` } }),
    ],
    ['', `Changed by Ann Lee. ${ten} | Canceled by Ann Lee. ${moment(2, 10)} and all later dates`, ''],
  ],
  [
    'loses the occurrence that Dora observes',
    { timeOptions: daily },
    [
      followSecond,
      change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, repeatEndDate: `@${at(1, 23)}` } }),
    ],
    ['', `Invitation from Ann Lee. ${ten}`, `Canceled by Ann Lee. ${moment(2, 10)}`],
  ],
  [
    'asks for no answers, and ends with its first occurrence',
    { timeOptions: daily, stateOptions: { participation: 0 } },
    [
      look(ben),
      change({
        editOptions: { editMode: 'future' },
        stateOptions: { participation: 0 },
        timeOptions: { ...daily, repeatEndDate: `@${at(1, 23)}` },
      }),
    ],
    ['', `Changed by Ann Lee. ${ten} | Canceled by Ann Lee. ${moment(2, 10)} and all later dates`, ''],
  ],
  [
    'no longer invites Ben, and one occurrence was just moved',
    { timeOptions: daily },
    [
      ({ edit }, { taskID, repeats }) =>
        edit(ann, 'Tasting', {
          editOptions: { taskID, dayID: String(repeats![1]!.dayID), editMode: 'onlyMe' },
          timeOptions: { start: `@${at(2, 14)}`, end: `@${at(2, 15)}` },
        }),
      change({ editOptions: { editMode: 'future' }, timeOptions: daily, recipients: { user: [dora] } }),
    ],
    ['', `You were removed by Ann Lee. ${ten} and all later dates`, `Invitation from Ann Lee. ${ten}`],
  ],
  [
    'no longer invites Ben, who had declined the first occurrence',
    { timeOptions: daily },
    [
      ({ call }, { taskID, dayID }) => call(ben, 'calendar2/doAction', { taskID, dayID, userID: ben, action: 'deny' }),
      change({ editOptions: { editMode: 'future' }, timeOptions: daily, recipients: { user: [dora] } }),
    ],
    ['', `You were removed by Ann Lee. ${ten} and all later dates`, `Invitation from Ann Lee. ${ten}`],
  ],
  [
    'no longer invites Ben, and loses the last occurrence, which he had declined',
    { timeOptions: daily },
    [
      ({ call }, { taskID, repeats }) =>
        call(ben, 'calendar2/doAction', { taskID, dayID: repeats![2]!.dayID, userID: ben, action: 'deny' }),
      change({
        editOptions: { editMode: 'future' },
        timeOptions: { ...daily, repeatEndDate: `@${at(2, 23)}` },
        recipients: { user: [dora] },
      }),
    ],
    ['', `You were removed by Ann Lee. ${ten} and all later dates`, `Invitation from Ann Lee. ${ten}`],
  ],
  [
    'is cancelled with all occurrences, which Ben had declined',
    { timeOptions: { ...daily, repeatEndDate: `@${at(2, 23)}` } },
    [
      ({ call }, { taskID, repeats }) =>
        Promise.all(
          repeats!.map(({ dayID }) => call(ben, 'calendar2/doAction', { taskID, dayID, userID: ben, action: 'deny' })),
        ),
      remove,
    ],
    ['', '', ''],
  ],
  [
    'is moved with all occurrences, and loses the first before Ben has read this',
    { timeOptions: daily },
    [change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, ...hours(14) } }), removeOnly(0)],
    ['', `Canceled by Ann Lee. ${two} | New time: ${moment(2, 14)} and all later dates. Are you coming?`, ''],
  ],
  [
    'is moved with all occurrences, and ends with the first before Ben has read this',
    { timeOptions: daily },
    [
      change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, ...hours(14) } }),
      change({ editOptions: { editMode: 'future' }, timeOptions: hours(14) }),
    ],
    ['', `New time: ${two}. Are you coming?`, ''],
  ],
  [
    'was created without notifications, was read by Dora, and is cancelled',
    {
      editOptions: { sendCreateNotification: false },
      basicData: { notifyType: 'NONE' },
      recipients: { user: [ben, dora] },
    },
    [look(dora), remove],
    ['', '', `Canceled by Ann Lee. ${ten}`],
  ],
  [
    'was created without notifications, and loses the occurrence that Ben had accepted',
    {
      editOptions: { sendCreateNotification: false },
      basicData: { notifyType: 'NONE' },
      timeOptions: daily,
    },
    [
      acceptSecond,
      change({
        editOptions: { editMode: 'future', sendCreateNotification: false },
        basicData: { notifyType: 'NONE' },
        timeOptions: { ...daily, repeatEndDate: `@${at(1, 23)}` },
      }),
    ],
    ['', `Canceled by Ann Lee. ${moment(2, 10)}`, ''],
  ],
  [
    'gets more occurrences, and Dora is only invited to the second',
    { timeOptions: daily },
    [
      inviteToSecond,
      change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, repeatEndDate: `@${at(5, 23)}` } }),
    ],
    ['', `Changed by Ann Lee. ${ten} and all later dates`, ''],
  ],
  [
    'is cancelled one occurrence at a time',
    { timeOptions: daily },
    [look(ben), removeOnly(0), removeOnly(1)],
    ['', `Canceled by Ann Lee. ${moment(2, 10)} | Canceled by Ann Lee. ${ten}`, ''],
  ],
  [
    'no longer invites Ben to the first occurrence, before he has read it',
    { timeOptions: daily },
    [change({ editOptions: { editMode: 'onlyMe' }, timeOptions: hours(10), recipients: { user: [dora] } })],
    [
      '',
      `You were removed by Ann Lee. ${ten} | Invitation from Ann Lee. ${moment(2, 10)}`,
      `Invitation from Ann Lee. ${ten}`,
    ],
  ],
  [
    'no longer invites Ben to the second occurrence, and loses the first before he has read it',
    { timeOptions: daily },
    [
      ({ edit }, { taskID, repeats }) =>
        edit(ann, 'Tasting', {
          editOptions: { taskID, dayID: String(repeats![1]!.dayID), editMode: 'onlyMe' },
          timeOptions: { start: `@${at(2, 10)}`, end: `@${at(2, 11)}` },
          recipients: { user: [dora] },
        }),
      removeOnly(0),
    ],
    [
      '',
      `Canceled by Ann Lee. ${ten} | You were removed by Ann Lee. ${moment(2, 10)} | Invitation from Ann Lee. ${moment(3, 10)}`,
      `Invitation from Ann Lee. ${moment(2, 10)}`,
    ],
  ],
  [
    'has its first occurrence moved behind the second, before Ben has read it',
    { timeOptions: { ...hours(10), repeatType: 'weekly' } },
    [change({ editOptions: { editMode: 'onlyMe' }, timeOptions: { start: `@${at(9, 10)}`, end: `@${at(9, 11)}` } })],
    ['', `New time: ${moment(9, 10)}. Are you coming? | Invitation from Ann Lee. ${moment(8, 10)}`, ''],
  ],
  [
    'asks for no answers, and has its first occurrence moved behind the second',
    { timeOptions: { ...hours(10), repeatType: 'weekly' }, stateOptions: { participation: 0 } },
    [
      change({
        stateOptions: { participation: 0 },
        timeOptions: { start: `@${at(9, 10)}`, end: `@${at(9, 11)}` },
      }),
    ],
    ['', `Changed by Ann Lee. ${moment(9, 10)} | Invitation from Ann Lee. ${moment(8, 10)}`, ''],
  ],
  [
    'loses its last occurrence',
    { timeOptions: { ...hours(10), repeatType: 'weekly', repeatEndDate: `@${at(10, 23)}` } },
    [look(ben), (office, { taskID, repeats }) => remove(office, { taskID, dayID: Number(repeats!.at(-1)!.dayID) })],
    ['', `Canceled by Ann Lee. ${moment(8, 10)}`, ''],
  ],
  [
    'was missed yesterday, and is moved to tomorrow with all occurrences',
    { timeOptions: { start: `@${at(-1, 10)}`, end: `@${at(-1, 11)}`, repeatType: 'weekly' } },
    [change({ editOptions: { editMode: 'future' }, timeOptions: { ...hours(14), repeatType: 'weekly' } })],
    ['', `New time: ${two} and all later dates. Are you coming?`, ''],
  ],
])('notifications of Ann, Ben and Dora when an appointment %s', async ([, changes, steps, headlines]) => {
  const office = await createCalendarTestHotel()
  const event = await office.create('Tasting', changes)
  for (const step of steps) await step(office, event)
  const notificationsFor = async (who: number): Promise<NotificationRecord[]> =>
    (await office.call(who, 'notifications.json', {})).notifications
  const headlinesFor = async (who: number) => (await notificationsFor(who)).map(({ headline }) => headline).join(' | ')
  expect([await headlinesFor(ann), await headlinesFor(ben), await headlinesFor(dora)]).toEqual(headlines)
  expect((await notificationsFor(ben)).every(({ itemTitle }) => itemTitle === 'Tasting')).toBe(true)
})

test('answers to the previous time of an appointment are not shown with the new time', async () => {
  const office = await createCalendarTestHotel()
  const event = await office.create('Tasting')
  await office.call(ben, 'calendar2/doAction', { ...event, userID: ben, action: 'accept' })
  await change({ timeOptions: hours(14) })(office, event)
  await look(ben)(office, event)
  const headlines = async (who: number) =>
    (await office.call(who, 'notifications/all', {})).notifications.map(
      (notification: NotificationRecord) => notification.headline,
    )
  expect([await headlines(ann), await headlines(ben)]).toEqual([['Accepted by Ben Bo'], [`Changed by Ann Lee. ${two}`]])
})
