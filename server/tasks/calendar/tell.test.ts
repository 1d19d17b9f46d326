import { expect, test } from 'vitest'
import type { NotificationRecord } from '../../../api/entries/notifications.ts'
import { ann, at, ben, dora, openCalendarHotel, type Changes, type Place } from './fixture.ts'

type Office = Awaited<ReturnType<typeof openCalendarHotel>>
type Deed = (office: Office, event: Place & { repeats?: { dayID: unknown }[] }) => Promise<unknown>

const look =
  (who: number): Deed =>
  ({ detail }, event) =>
    detail(who, event)
const change =
  (changes: Changes, title = 'Tasting', who: number = ann): Deed =>
  ({ edit }, event) =>
    edit(who, title, { ...changes, editOptions: { ...event, ...changes.editOptions } })
const remove: Deed = ({ call }, event) =>
  call(ann, 'calendar2/delete', { editOptions: { ...event, editMode: 'future' } })
const removeOnly =
  (at: number): Deed =>
  ({ call }, { taskID, repeats }) =>
    call(ann, 'calendar2/delete', { editOptions: { taskID, dayID: repeats![at]!.dayID, editMode: 'onlyMe' } })
const answer =
  (userID: number, action: string): Deed =>
  ({ call }, { taskID, dayID }) =>
    call(userID, 'calendar2/doAction', { taskID, dayID, userID, action })
const acceptSecond: Deed = ({ call }, { taskID, repeats }) =>
  call(ben, 'calendar2/doAction', { taskID, dayID: repeats![1]!.dayID, userID: ben, action: 'accept' })
const followSecond: Deed = async ({ call, detail }, { taskID, repeats }) => {
  const second = { taskID, dayID: Number(repeats![1]!.dayID) }
  await detail(dora, second)
  await call(dora, 'tasks2/observe', second)
}
/** All have looked by then. */
const inviteTo =
  (which: number): Deed =>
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
/** As the app's form says it, unless somebody chooses otherwise. */
const watched: Changes = {
  basicData: { notificationConfig: { createSubscriber: 0, commentSubscriber: 0 } },
  observers: { user: [dora] },
}

/** "Tue 5 January at 10:00" */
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

test.for<[string, Changes, Deed[], bells: [string, string, string]]>([
  [
    'is new, in the lobby',
    { basicData: { location: 'Lobby' } },
    [],
    ['', `Invitation from Ann Lee. Lobby, ${ten}`, ''],
  ],
  [
    'is new, and has begun yesterday',
    { timeOptions: { start: `@${at(-1, 10)}`, end: `@${at(-1, 11)}`, repeatType: 'weekly' } },
    [],
    ['', `Invitation from Ann Lee. ${moment(6, 10)}`, ''],
  ],
  [
    'is nothing for one of them, and another one comes after all',
    { recipients: { user: [ben, dora] } },
    [look(ben), look(dora), answer(dora, 'deny'), answer(ben, 'deny'), answer(dora, 'accept')],
    [`Can’t come: Ben Bo. Accepted by Dora Fox. ${ten}`, '', ''],
  ],
  [
    'is no longer for who can’t come',
    { recipients: { user: [ben, dora] }, stateOptions: { recipientEdit: 1 } },
    [look(ben), look(dora), answer(ben, 'deny'), change({ recipients: { user: [dora] } }, 'Tasting', dora)],
    [`Changed by Dora Fox. ${ten}`, '', ''],
  ],
  [
    'is for one more',
    {},
    [look(ben), change({ recipients: { user: [ben, dora] } })],
    ['', '', `Invitation from Ann Lee. ${ten}`],
  ],
  [
    'is moved',
    watched,
    [look(dora), change({ ...watched, timeOptions: hours(14) })],
    ['', `Now on ${two}. Are you coming?`, `Changed by Ann Lee. ${two}`],
  ],
  [
    'isn’t hers any more, and is about her now',
    {},
    [change({ recipients: { user: [dora] } }, 'Talk about Ben')],
    ['', `No longer yours: Ann Lee. ${ten}`, `Invitation from Ann Lee. ${ten}`],
  ],
  [
    'is handed over in silence',
    {},
    [look(ben), change({ editOptions: { newCreaterID: dora, sendCreateNotification: false } })],
    ['', '', `Handed over to you by Ann Lee. ${ten}`],
  ],
  [
    'is taken over from who answered for it',
    {},
    [change({ editOptions: { newCreaterID: dora } }), change({ editOptions: { becomeCreater: true } })],
    ['', `Invitation from Ann Lee. ${ten}`, `No longer yours: Ann Lee. ${ten}`],
  ],
  [
    'is called off with all its days',
    { ...watched, timeOptions: daily },
    [look(dora), acceptSecond, remove],
    ['', `Cancelled by Ann Lee. ${ten} and all later dates`, `Cancelled by Ann Lee. ${ten} and all later dates`],
  ],
  [
    'is called off with all its days, of which somebody follows the second',
    { timeOptions: daily },
    [followSecond, remove],
    ['', `Cancelled by Ann Lee. ${ten} and all later dates`, `Cancelled by Ann Lee. ${moment(2, 10)}`],
  ],
  [
    'is called off, and who followed it may not see it any more',
    { timeOptions: daily },
    [
      followSecond,
      async ({ app }) => app.db.run("UPDATE memberships SET states = 'noCalendar' WHERE userID = ?", dora),
      remove,
    ],
    ['', `Cancelled by Ann Lee. ${ten} and all later dates`, ''],
  ],
  [
    'is called off, and who follows it has muted it',
    watched,
    [look(dora), ({ call }, { taskID, dayID }) => call(dora, 'calendar2/ignore', { taskID, dayID }), remove],
    ['', `Cancelled by Ann Lee. ${ten}`, ''],
  ],
  [
    'is moved with all its days',
    { timeOptions: daily },
    [acceptSecond, change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, ...hours(14) } })],
    ['', `Now on ${two} and all later dates. Are you coming?`, ''],
  ],
  [
    'is moved with all its days, of which somebody follows the second',
    { timeOptions: daily },
    [followSecond, change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, ...hours(14) } })],
    ['', `Now on ${two} and all later dates. Are you coming?`, `Changed by Ann Lee. ${moment(2, 14)}`],
  ],
  [
    'is moved with all its days, of which the second is for somebody else, too',
    { timeOptions: daily },
    [inviteToSecond, change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, ...hours(14) } })],
    ['', `Now on ${two} and all later dates. Are you coming?`, `Now on ${moment(2, 14)}. Are you coming?`],
  ],
  [
    'is moved with all its days, of which the first is for somebody else, too',
    { timeOptions: daily },
    [
      inviteTo(0),
      change({
        editOptions: { editMode: 'future' },
        recipients: { user: [ben, dora] },
        timeOptions: { ...daily, ...hours(14) },
      }),
    ],
    ['', `Now on ${two} and all later dates. Are you coming?`, `Now on ${two}. Are you coming?`],
  ],
  [
    'is moved with all its days, of which only the second is for anybody',
    { timeOptions: daily, recipients: { user: [] } },
    [
      inviteToSecond,
      change({
        editOptions: { editMode: 'future' },
        recipients: { user: [] },
        timeOptions: { ...daily, ...hours(14) },
      }),
    ],
    ['', `Now on ${moment(2, 14)}. Are you coming?`, `Now on ${moment(2, 14)}. Are you coming?`],
  ],
  [
    'begins a day later with another text, and the third, for somebody else, too, stays where it is',
    { timeOptions: daily, basicData: { text: 'Bring a pen' } },
    [
      inviteTo(2),
      change({
        editOptions: { editMode: 'future' },
        timeOptions: { ...daily, start: `@${at(2, 10)}`, end: `@${at(2, 11)}` },
        basicData: { text: 'Wine' },
      }),
    ],
    ['', `Now on ${moment(2, 10)} and all later dates. Are you coming?`, `Changed by Ann Lee. ${moment(3, 10)}`],
  ],
  [
    'has another text on all its days, of which the second is for somebody else, too',
    { timeOptions: daily, basicData: { text: 'Bring a pen' } },
    [inviteToSecond, change({ editOptions: { editMode: 'future' }, timeOptions: daily, basicData: { text: 'Wine' } })],
    ['', `Changed by Ann Lee. ${ten} and all later dates`, `Changed by Ann Lee. ${moment(2, 10)}`],
  ],
  [
    'loses the day that was for somebody else, too',
    { timeOptions: daily },
    [
      inviteToSecond,
      change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, repeatEndDate: `@${at(1, 23)}` } }),
    ],
    ['', `Changed by Ann Lee. ${ten}`, `Cancelled by Ann Lee. ${moment(2, 10)}`],
  ],
  [
    'takes the place of the day that was for somebody else, too',
    { timeOptions: daily },
    [
      inviteTo(2),
      change({
        editOptions: { editMode: 'future' },
        timeOptions: { ...daily, start: `@${at(3, 10)}`, end: `@${at(3, 11)}` },
      }),
    ],
    ['', `Now on ${moment(3, 10)}. Are you coming?`, `Cancelled by Ann Lee. ${moment(3, 10)}`],
  ],
  [
    'takes the place of the day that somebody follows',
    { timeOptions: daily },
    [
      followSecond,
      change({
        editOptions: { editMode: 'future' },
        timeOptions: { ...daily, start: `@${at(2, 10)}`, end: `@${at(2, 11)}` },
      }),
    ],
    ['', `Now on ${moment(2, 10)} and all later dates. Are you coming?`, ''],
  ],
  [
    'has another place on all its days',
    { timeOptions: daily },
    [look(ben), change({ editOptions: { editMode: 'future' }, timeOptions: daily, basicData: { location: 'Lobby' } })],
    ['', `Changed by Ann Lee. Lobby, ${ten} and all later dates`, ''],
  ],
  [
    'loses the day for which she had accepted',
    { timeOptions: daily },
    [
      look(ben),
      acceptSecond,
      change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, repeatEndDate: `@${at(1, 23)}` } }),
    ],
    ['', `Changed by Ann Lee. ${ten} | Cancelled by Ann Lee. ${moment(2, 10)}`, ''],
  ],
  [
    'loses the two days for which she had accepted',
    { timeOptions: daily },
    [
      look(ben),
      acceptSecond,
      ({ call }, { taskID, repeats }) =>
        call(ben, 'calendar2/doAction', { taskID, dayID: repeats![2]!.dayID, userID: ben, action: 'accept' }),
      change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, repeatEndDate: `@${at(1, 23)}` } }),
    ],
    ['', `Changed by Ann Lee. ${ten} | Cancelled by Ann Lee. ${moment(2, 10)} and all later dates`, ''],
  ],
  [
    'loses the day that somebody follows',
    { timeOptions: daily },
    [
      followSecond,
      change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, repeatEndDate: `@${at(1, 23)}` } }),
    ],
    ['', `Invitation from Ann Lee. ${ten}`, `Cancelled by Ann Lee. ${moment(2, 10)}`],
  ],
  [
    'asks nobody who comes, and ends with its first day',
    { timeOptions: daily, stateOptions: { participation: 0 } },
    [
      look(ben),
      change({
        editOptions: { editMode: 'future' },
        stateOptions: { participation: 0 },
        timeOptions: { ...daily, repeatEndDate: `@${at(1, 23)}` },
      }),
    ],
    ['', `Changed by Ann Lee. ${ten} | Cancelled by Ann Lee. ${moment(2, 10)} and all later dates`, ''],
  ],
  [
    'isn’t hers any more with all its days, of which one has just been moved',
    { timeOptions: daily },
    [
      ({ edit }, { taskID, repeats }) =>
        edit(ann, 'Tasting', {
          editOptions: { taskID, dayID: String(repeats![1]!.dayID), editMode: 'onlyMe' },
          timeOptions: { start: `@${at(2, 14)}`, end: `@${at(2, 15)}` },
        }),
      change({ editOptions: { editMode: 'future' }, timeOptions: daily, recipients: { user: [dora] } }),
    ],
    ['', `No longer yours: Ann Lee. ${ten} and all later dates`, `Invitation from Ann Lee. ${ten}`],
  ],
  [
    'isn’t hers any more with all its days, of which she couldn’t come to the first',
    { timeOptions: daily },
    [
      ({ call }, { taskID, dayID }) => call(ben, 'calendar2/doAction', { taskID, dayID, userID: ben, action: 'deny' }),
      change({ editOptions: { editMode: 'future' }, timeOptions: daily, recipients: { user: [dora] } }),
    ],
    ['', `No longer yours: Ann Lee. ${ten} and all later dates`, `Invitation from Ann Lee. ${ten}`],
  ],
  [
    'isn’t hers any more, and loses its last day, to which she couldn’t come',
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
    ['', `No longer yours: Ann Lee. ${ten} and all later dates`, `Invitation from Ann Lee. ${ten}`],
  ],
  [
    'is called off with all its days, to none of which she could come',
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
    'is moved with all its days, and loses the first before anybody has looked',
    { timeOptions: daily },
    [change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, ...hours(14) } }), removeOnly(0)],
    ['', `Cancelled by Ann Lee. ${two} | Now on ${moment(2, 14)} and all later dates. Are you coming?`, ''],
  ],
  [
    'is moved with all its days, and ends with the first before anybody has looked',
    { timeOptions: daily },
    [
      change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, ...hours(14) } }),
      change({ editOptions: { editMode: 'future' }, timeOptions: hours(14) }),
    ],
    ['', `Now on ${two}. Are you coming?`, ''],
  ],
  [
    'was made in silence, found by one of two, and is called off',
    {
      editOptions: { sendCreateNotification: false },
      basicData: { notifyType: 'NONE' },
      recipients: { user: [ben, dora] },
    },
    [look(dora), remove],
    ['', '', `Cancelled by Ann Lee. ${ten}`],
  ],
  [
    'was made in silence, and loses the day for which she had accepted',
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
    ['', `Cancelled by Ann Lee. ${moment(2, 10)}`, ''],
  ],
  [
    'gets more days, and is hers only on the second',
    { timeOptions: daily },
    [
      inviteToSecond,
      change({ editOptions: { editMode: 'future' }, timeOptions: { ...daily, repeatEndDate: `@${at(5, 23)}` } }),
    ],
    ['', `Changed by Ann Lee. ${ten} and all later dates`, ''],
  ],
  [
    'is called off day by day',
    { timeOptions: daily },
    [look(ben), removeOnly(0), removeOnly(1)],
    ['', `Cancelled by Ann Lee. ${moment(2, 10)} | Cancelled by Ann Lee. ${ten}`, ''],
  ],
  [
    'isn’t hers on its first day, before she has looked',
    { timeOptions: daily },
    [change({ editOptions: { editMode: 'onlyMe' }, timeOptions: hours(10), recipients: { user: [dora] } })],
    [
      '',
      `No longer yours: Ann Lee. ${ten} | Invitation from Ann Lee. ${moment(2, 10)}`,
      `Invitation from Ann Lee. ${ten}`,
    ],
  ],
  [
    'isn’t hers on its second day, and loses the first before she has looked',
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
      `Cancelled by Ann Lee. ${ten} | No longer yours: Ann Lee. ${moment(2, 10)} | Invitation from Ann Lee. ${moment(3, 10)}`,
      `Invitation from Ann Lee. ${moment(2, 10)}`,
    ],
  ],
  [
    'has its first day moved behind the second, before anybody has looked',
    { timeOptions: { ...hours(10), repeatType: 'weekly' } },
    [change({ editOptions: { editMode: 'onlyMe' }, timeOptions: { start: `@${at(9, 10)}`, end: `@${at(9, 11)}` } })],
    ['', `Now on ${moment(9, 10)}. Are you coming? | Invitation from Ann Lee. ${moment(8, 10)}`, ''],
  ],
  [
    'asks nobody who comes, and has its first day moved behind the second',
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
    'loses its last day, and none that would follow',
    { timeOptions: { ...hours(10), repeatType: 'weekly', repeatEndDate: `@${at(10, 23)}` } },
    [look(ben), (office, { taskID, repeats }) => remove(office, { taskID, dayID: Number(repeats!.at(-1)!.dayID) })],
    ['', `Cancelled by Ann Lee. ${moment(8, 10)}`, ''],
  ],
  [
    'didn’t take place yesterday, and is moved to tomorrow with all its days',
    { timeOptions: { start: `@${at(-1, 10)}`, end: `@${at(-1, 11)}`, repeatType: 'weekly' } },
    [change({ editOptions: { editMode: 'future' }, timeOptions: { ...hours(14), repeatType: 'weekly' } })],
    ['', `Now on ${two} and all later dates. Are you coming?`, ''],
  ],
])('who hears when an appointment %s', async ([, changes, deeds, bells]) => {
  const office = await openCalendarHotel()
  const event = await office.create('Tasting', changes)
  for (const deed of deeds) await deed(office, event)
  const told = async (who: number): Promise<NotificationRecord[]> =>
    (await office.call(who, 'notifications.json', {})).notifications
  const bellOf = async (who: number) => (await told(who)).map(({ headline }) => headline).join(' | ')
  expect([await bellOf(ann), await bellOf(ben), await bellOf(dora)]).toEqual(bells)
  expect((await told(ben)).every(({ itemTitle }) => itemTitle === 'Tasting')).toBe(true)
})

test('what was said of the former time isn’t read as if it were of the new one', async () => {
  const office = await openCalendarHotel()
  const event = await office.create('Tasting')
  await office.call(ben, 'calendar2/doAction', { ...event, userID: ben, action: 'accept' })
  await change({ timeOptions: hours(14) })(office, event)
  await look(ben)(office, event)
  const headlines = async (who: number) =>
    (await office.call(who, 'notifications/all', {})).notifications.map((one: NotificationRecord) => one.headline)
  expect([await headlines(ann), await headlines(ben)]).toEqual([['Accepted by Ben Bo'], [`Changed by Ann Lee. ${two}`]])
})
