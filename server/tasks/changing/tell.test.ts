import { expect, test } from 'vitest'
import type { NotificationRecord } from '../../../api/entries/notifications.ts'
import { ann, ben, cem, dora, openTaskHotel, type Changes } from '../fixture.ts'

type Hotel = Awaited<ReturnType<typeof openTaskHotel>>
type Deed = (hotel: Hotel, task: { taskID: number; dayID: number }) => Promise<unknown>

const take =
  (who: number, action: string, more = {}): Deed =>
  ({ act }, task) =>
    act(who, task, action, more)
const change =
  (changes: Changes, title = 'Oven'): Deed =>
  ({ edit }, task) =>
    edit(ann, title, { ...toBoth, ...changes, editOptions: { ...task, type: 'TASK', ...changes.editOptions } })
const look =
  (who: number): Deed =>
  ({ detail }, task) =>
    detail(who, task)
const remove: Deed = ({ call }, task) => call(ann, 'tasks2/delete', { editOptions: { ...task, editMode: 'onlyMe' } })
const goOnHoliday =
  (userID: number): Deed =>
  async ({ app }) =>
    app.db.insert('absences', { userID, startTime: 0, endTime: 9e9 })
const comment =
  (who: number = ann): Deed =>
  ({ call }, task) =>
    call(who, 'tasks2/comments/create', { ...task, text: 'Broken', contentType: 'text/plain' })

const toBoth: Changes = { recipients: { user: [ben, dora] } }
const toEach: Changes = { ...toBoth, stateOptions: { finishType: 'all' } }
const accepted: Changes = { ...toBoth, stateOptions: { needsAcception: 1 } }
const confirmed: Changes = { stateOptions: { needsEvaluation: 1 } }
const observed: Changes = { observers: { user: [dora] } }
const withoutComments: Changes = { basicData: { notificationConfig: { commentSubscriber: false } } }
const changedByAll: Changes = {
  stateOptions: { recipientEdit: 1 },
  basicData: { notificationConfig: { commentCreater: false } },
}
const passOn: Deed = ({ edit }, task) =>
  edit(ben, 'Oven', { ...changedByAll, editOptions: { ...task, type: 'TASK' }, recipients: { user: [dora] } })
const unannounced: Changes = { basicData: { notificationConfig: { createRecipient: false } } }
const onMonday: Changes = { timeOptions: { start: `@${Date.UTC(2100, 0, 4, 10) / 1000}` } }

test.for<[string, Changes, Deed[], bells: [string, string, string]]>([
  ['is new', toBoth, [], ['', 'Assigned to you by Ann Lee', 'Assigned to you by Ann Lee']],
  ['is changed', {}, [change({ recipients: { user: [ben] } }, 'Stove')], ['', 'Assigned to you by Ann Lee', '']],
  ['is changed after a look', {}, [look(ben), change({ recipients: {} }, 'Stove')], ['', 'Changed by Ann Lee', '']],
  ['is saved without a change', toBoth, [look(ben), look(dora), change({})], ['', '', '']],
  [
    'gets another person in silence',
    {},
    [look(ben), change({ editOptions: { sendCreateNotification: false } }, 'Stove')],
    ['', '', 'Assigned to you by Ann Lee'],
  ],
  [
    'is taken off somebody',
    { ...toBoth, ...onMonday },
    [change({ ...onMonday, recipients: { user: [ben] } })],
    ['', 'Assigned to you by Ann Lee. Mon 4 January at 10:00', 'No longer yours: Ann Lee. Mon 4 January at 10:00'],
  ],
  [
    'goes to another one, and she only follows it',
    {},
    [change({ recipients: { user: [dora] }, observers: { user: [ben] } })],
    ['', 'Changed by Ann Lee | No longer yours: Ann Lee', 'Assigned to you by Ann Lee'],
  ],
  [
    'is handed over to somebody, in silence',
    {},
    [look(ben), change({ editOptions: { newCreaterID: dora, sendCreateNotification: false }, recipients: {} })],
    ['', '', 'Handed over to you by Ann Lee'],
  ],
  [
    'is taken over from who answered for it',
    {},
    [
      change({ editOptions: { newCreaterID: dora }, recipients: {} }),
      change({ editOptions: { becomeCreater: true }, recipients: {} }),
    ],
    ['', 'Assigned to you by Ann Lee', 'No longer yours: Ann Lee'],
  ],
  ['is deleted', onMonday, [remove], ['', 'Cancelled by Ann Lee. Mon 4 January at 10:00', '']],
  [
    'is deleted while somebody is at it who found it herself',
    unannounced,
    [take(ben, 'process'), remove],
    ['', 'Cancelled by Ann Lee', ''],
  ],
  ['is deleted once it was done', {}, [take(ben, 'do'), remove], ['', '', '']],
  ['is taken on by one of two', accepted, [take(ben, 'accept')], ['Accepted by Ben Bo', '', 'Accepted by Ben Bo']],
  [
    'is taken from who had accepted it',
    accepted,
    [take(ben, 'accept'), look(dora), change({ ...accepted, recipients: { user: [dora] } })],
    ['', 'No longer yours: Ann Lee', 'Assigned to you by Ann Lee'],
  ],
  [
    'gets another person once it is taken',
    { stateOptions: accepted.stateOptions! },
    [take(ben, 'accept'), change({ stateOptions: accepted.stateOptions! })],
    ['', 'Changed by Ann Lee', 'Changed by Ann Lee'],
  ],
  [
    'is given back',
    accepted,
    [take(ben, 'accept'), take(ben, 'cancel')],
    ['Given back by Ben Bo', '', 'Given back by Ben Bo'],
  ],
  [
    'is taken on by another one then',
    accepted,
    [take(ben, 'accept'), take(ben, 'cancel'), take(dora, 'accept')],
    ['Accepted by Dora Fox', '', ''],
  ],
  ['is done by one of two', toBoth, [take(ben, 'do')], ['Done by Ben Bo', '', '']],
  [
    'is done by another one while who had accepted it is away',
    accepted,
    [take(ben, 'accept'), goOnHoliday(ben), take(dora, 'accept'), take(dora, 'do')],
    ['Done by Dora Fox', 'Done by Dora Fox', ''],
  ],
  [
    'is done by another one while she is at it',
    toBoth,
    [take(ben, 'process'), take(dora, 'do')],
    ['Done by Dora Fox', 'Done by Dora Fox', ''],
  ],
  ['is done by one of all', toEach, [take(ben, 'do')], ['Done by Ben Bo', '', 'Assigned to you by Ann Lee']],
  ['is done by one of all, who know of it', toEach, [look(dora), take(ben, 'do')], ['Done by Ben Bo', '', '']],
  [
    'is done for her',
    toEach,
    [take(ann, 'do', { userID: ben })],
    ['', 'Done by Ann Lee', 'Assigned to you by Ann Lee'],
  ],
  ['waits for a word', confirmed, [take(ben, 'do')], ['Result to be checked. Done by Ben Bo', '', '']],
  [
    'is sent back to who muted it',
    confirmed,
    [({ call }, task) => call(ben, 'tasks2/ignore', task), take(ben, 'do'), take(ann, 'regress')],
    ['', 'Another result requested by Ann Lee', ''],
  ],
  [
    'is sent back to one of all',
    { ...toEach, ...confirmed, stateOptions: { finishType: 'all', needsEvaluation: 1 } },
    [take(ben, 'do'), take(dora, 'do'), look(ben), look(dora), take(ann, 'regress', { userID: ben })],
    ['', 'Another result requested by Ann Lee', ''],
  ],
  [
    'is recalled to all, of whom one has done hers and waits for a word',
    { ...toEach, stateOptions: { finishType: 'all', needsEvaluation: 1 } },
    [look(dora), take(ben, 'do'), ({ call }, task) => call(ann, 'tasks2/remindAll', task)],
    ['', '', 'Reminder from Ann Lee'],
  ],
  ['is commented on', observed, [look(ben), look(dora), comment()], ['', 'Comment by Ann Lee', 'Comment by Ann Lee']],
  [
    'is commented on, of which its observers hear nothing',
    { ...observed, ...withoutComments },
    [look(ben), look(dora), comment()],
    ['', 'Comment by Ann Lee', ''],
  ],
  [
    'is commented on, and she follows it of her own accord',
    withoutComments,
    [look(ben), ({ call }, task) => call(dora, 'tasks2/observe', task), comment()],
    ['', 'Comment by Ann Lee', 'Comment by Ann Lee'],
  ],
  [
    'is commented on, and its former author has handed it over',
    {},
    [look(ben), change({ editOptions: { newCreaterID: dora } }), look(dora), comment(ben)],
    ['', '', 'Comment by Ben Bo'],
  ],
  [
    'is passed on, with a question, and its author wants to hear of none',
    changedByAll,
    [change({ ...changedByAll, recipients: {} }, 'Stove'), passOn, comment(dora)],
    ['Changed by Ben Bo', 'Comment by Dora Fox', ''],
  ],
  ['is passed on, and done', changedByAll, [passOn, take(dora, 'do')], ['Done by Dora Fox', '', '']],
  [
    'is passed on, and something is said of what was done',
    changedByAll,
    [passOn, take(dora, 'do', { result: 'It still leaks' })],
    ['Done by Dora Fox', 'Done by Dora Fox', ''],
  ],
])('who hears when a task %s', async ([, changes, deeds, bells]) => {
  const hotel = await openTaskHotel()
  const task = await hotel.create('Oven', changes)
  for (const deed of deeds) await deed(hotel, { taskID: Number(task.taskID), dayID: Number(task.dayID) })
  const bellOf = async (who: number) =>
    (await hotel.call(who, 'notifications.json', {})).notifications
      .map(({ headline }: NotificationRecord) => headline)
      .join(' | ')
  expect([await bellOf(ann), await bellOf(ben), await bellOf(dora)]).toEqual(bells)
})

const inDays = (days: number) => `@${Math.round(Date.now() / 1000) + days * 86_400}`
const weekly: Changes = { timeOptions: { start: inDays(1), repeatType: 'weekly' } }

test.for<[string, Deed, string]>([
  ['deleted', remove, 'callOff'],
  ['somebody else’s', change({ ...weekly, recipients: { user: [dora] } }), 'takeOff'],
  ['moved behind it', change({ timeOptions: { start: inDays(10) } }), 'edit'],
])(
  'who hasn’t seen yet that a series is hers finds it at its next day when the first one is %s',
  async ([, deed, told]) => {
    const hotel = await openTaskHotel()
    const { taskID, dayID } = await hotel.create('Oven', weekly)
    await deed(hotel, { taskID: Number(taskID), dayID: Number(dayID) })
    const { notifications } = await hotel.call(ben, 'notifications.json', {})
    expect(notifications.map(({ actionTypes }: NotificationRecord) => actionTypes)).toEqual([[told], ['assign']])
  },
)

test('there it says what is to be done on that day', async () => {
  const hotel = await openTaskHotel()
  const { taskID, dayID } = await hotel.create('Oven', { ...weekly, basicData: { text: 'Inside' } })
  const task = { taskID: Number(taskID), dayID: Number(dayID) }
  await change({ ...weekly, basicData: { text: 'The door, too' } })(hotel, task)
  await remove(hotel, task)
  const { notifications } = await hotel.call(ben, 'notifications.json', {})
  expect(notifications).toMatchObject([{ actionTypes: ['callOff'] }, { actions: [{ text: 'Inside' }] }])
})

test.for<[string, Changes, Deed, string]>([
  ['all later ones, though she had given back this one', toBoth, take(ben, 'cancel'), 'takeOffAll'],
  [
    'this one, where a later one stays hers',
    { recipients: { user: [], group: [3] } },
    async (hotel, { taskID }) => {
      const [, , third] = (await hotel.detail(ann, { taskID, dayID: 0 })).repeats!
      const dayID = Number(third!.dayID)
      const timeOptions = { ...weekly.timeOptions, start: `@${third!.deadline}` }
      const toBen: Changes = { timeOptions, recipients: { user: [ben] }, editOptions: { editMode: 'future' } }
      return change(toBen)(hotel, { taskID, dayID })
    },
    'takeOff',
  ],
])('who loses days of a series hears that of %s', async ([, changes, deed, told]) => {
  const hotel = await openTaskHotel()
  const { taskID, dayID } = await hotel.create('Oven', { ...weekly, ...changes })
  const task = { taskID: Number(taskID), dayID: Number(dayID) }
  await deed(hotel, task)
  await change({ ...weekly, recipients: { user: [dora] }, editOptions: { editMode: 'future' } })(hotel, task)
  const { notifications } = await hotel.call(ben, 'notifications.json', {})
  expect(notifications[0].actionTypes).toEqual([told])
})

test('whoever has handed over a series hears of no comments, also where she had given it to others on a later day', async () => {
  const hotel = await openTaskHotel()
  const { taskID } = await hotel.create('Oven', weekly)
  const [, third] = (await hotel.detail(ann, { taskID, dayID: 0 })).repeats!
  const task = { taskID: Number(taskID), dayID: Number(third!.dayID) }
  const toDora = { recipients: { user: [dora] }, timeOptions: { ...weekly.timeOptions, start: `@${third!.deadline}` } }
  await change({ ...toDora, editOptions: { editMode: 'future' } })(hotel, task)
  await change({ ...toDora, editOptions: { editMode: 'future', newCreaterID: ben } })(hotel, task)
  await comment(dora)(hotel, task)
  expect((await hotel.call(ann, 'notifications.json', {})).notifications).toEqual([])
})

test('whoever has given back one day of a series hears that all later ones have changed', async () => {
  const hotel = await openTaskHotel()
  const { taskID, dayID } = await hotel.create('Oven', { ...weekly, ...toBoth })
  const task = { taskID: Number(taskID), dayID: Number(dayID) }
  await take(ben, 'cancel')(hotel, task)
  const earlier = { ...weekly.timeOptions, start: inDays(0.9) }
  await change({ timeOptions: earlier, editOptions: { editMode: 'future' } })(hotel, task)
  const { notifications } = await hotel.call(ben, 'notifications.json', {})
  expect(notifications[0].actionTypes).toEqual(['editAll'])
})

test('whoever was told that a series is off hears that it goes on after all', async () => {
  const hotel = await openTaskHotel()
  const { taskID, dayID } = await hotel.create('Oven', weekly)
  const [second] = (await hotel.detail(ann, { taskID, dayID: 0 })).repeats!
  const editOptions = { taskID, dayID: second!.dayID, editMode: 'future' }
  await hotel.call(ann, 'tasks2/delete', { editOptions })
  const task = { taskID: Number(taskID), dayID: Number(dayID) }
  await take(ben, 'do')(hotel, task)
  await change({ ...weekly, editOptions: { editMode: 'future' }, recipients: { user: [ben] } })(hotel, task)
  const { notifications } = await hotel.call(ben, 'notifications.json', {})
  const told = notifications.map(({ actionTypes }: NotificationRecord) => actionTypes[0])
  expect(told).toEqual(['assign', 'edit', 'callOffAll'])
})

test('whoever has an entry that becomes a series hears of it once', async () => {
  const hotel = await openTaskHotel()
  const { taskID, dayID } = await hotel.create('Oven')
  const task = { taskID: Number(taskID), dayID: Number(dayID) }
  await look(ben)(hotel, task)
  await change({ ...weekly, editOptions: { editMode: 'future' } })(hotel, task)
  const { notifications } = await hotel.call(ben, 'notifications.json', {})
  expect(notifications.map(({ actionTypes }: NotificationRecord) => actionTypes)).toEqual([['edit']])
})

test('that a series is to be handed out is said of the day that comes first', async () => {
  const { app, call, create, edit } = await openTaskHotel()
  const fields = JSON.stringify({ dispatcher: { user: [dora] } })
  app.db.insert('treeNodes', { tree: 'repairTypes', quorlID: 1, name: 'Seaview', fields, createTime: 1 })
  const { taskID, dayID } = await create('Lift', { ...weekly, editOptions: { type: 'REPAIR' } })
  await edit(ann, 'Lift', { editOptions: { taskID, dayID, type: 'REPAIR' }, timeOptions: { start: inDays(10) } })
  const { notifications } = await call(dora, 'notifications.json', {})
  expect(notifications.map(({ actionTypes }: NotificationRecord) => actionTypes)).toEqual([['edit'], ['dispatchable']])
})

test('a result that waits for any administrator stays with all of them when one corrects a word', async () => {
  const { act, app, call, edit } = await openTaskHotel()
  const { event } = await edit(dora, 'Menu', confirmed)
  app.db.run('INSERT INTO memberships (quorlID, userID) VALUES (1, ?)', cem)
  app.db.run('INSERT INTO groupMembers (groupID, userID) VALUES (1, ?)', cem)
  app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", dora)
  await act(ben, event, 'do')
  await edit(ann, 'Menus', { ...confirmed, editOptions: { ...event, type: 'TASK' } })
  const { notifications } = await call(cem, 'notifications.json', {})
  expect(notifications.map(({ actionTypes }: NotificationRecord) => actionTypes)).toEqual([['do']])
})
