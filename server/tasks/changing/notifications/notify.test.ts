import { expect, test } from 'vitest'
import type { NotificationRecord } from '../../../../api/entries/notifications.ts'
import { ann, ben, cem, dora, openTaskHotel, type Changes } from '../../fixture.ts'

type Hotel = Awaited<ReturnType<typeof openTaskHotel>>
type TestStep = (hotel: Hotel, task: { taskID: number; dayID: number }) => Promise<unknown>

const take =
  (who: number, action: string, more = {}): TestStep =>
  ({ act }, task) =>
    act(who, task, action, more)
const change =
  (changes: Changes, title = 'Oven'): TestStep =>
  ({ edit }, task) =>
    edit(ann, title, { ...toBoth, ...changes, editOptions: { ...task, type: 'TASK', ...changes.editOptions } })
const look =
  (who: number): TestStep =>
  ({ detail }, task) =>
    detail(who, task)
const remove: TestStep = ({ call }, task) =>
  call(ann, 'tasks2/delete', { editOptions: { ...task, editMode: 'onlyMe' } })
const goOnHoliday =
  (userID: number): TestStep =>
  async ({ app }) =>
    app.db.insert('absences', { userID, startTime: 0, endTime: 9e9 })
const comment =
  (who: number = ann): TestStep =>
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
const passOn: TestStep = ({ edit }, task) =>
  edit(ben, 'Oven', { ...changedByAll, editOptions: { ...task, type: 'TASK' }, recipients: { user: [dora] } })
const unannounced: Changes = { basicData: { notificationConfig: { createRecipient: false } } }
const onMonday: Changes = { timeOptions: { start: `@${Date.UTC(2100, 0, 4, 10) / 1000}` } }

test.for<[string, Changes, TestStep[], headlines: [string, string, string]]>([
  ['is new', toBoth, [], ['', 'Assigned to you by Ann Lee', 'Assigned to you by Ann Lee']],
  [
    'is edited before Ben has read it',
    {},
    [change({ recipients: { user: [ben] } }, 'Stove')],
    ['', 'Assigned to you by Ann Lee', ''],
  ],
  [
    'is edited after Ben has read it',
    {},
    [look(ben), change({ recipients: {} }, 'Stove')],
    ['', 'Changed by Ann Lee', ''],
  ],
  ['is saved without a change', toBoth, [look(ben), look(dora), change({})], ['', '', '']],
  [
    'gets another recipient without notifications',
    {},
    [look(ben), change({ editOptions: { sendCreateNotification: false } }, 'Stove')],
    ['', '', 'Assigned to you by Ann Lee'],
  ],
  [
    'is taken from Dora',
    { ...toBoth, ...onMonday },
    [change({ ...onMonday, recipients: { user: [ben] } })],
    ['', 'Assigned to you by Ann Lee. Mon 4 January at 10:00', 'You were removed by Ann Lee. Mon 4 January at 10:00'],
  ],
  [
    'goes to Dora, and Ben becomes an observer',
    {},
    [change({ recipients: { user: [dora] }, observers: { user: [ben] } })],
    ['', 'Changed by Ann Lee | You were removed by Ann Lee', 'Assigned to you by Ann Lee'],
  ],
  [
    'gets another creator without notifications',
    {},
    [look(ben), change({ editOptions: { newCreaterID: dora, sendCreateNotification: false }, recipients: {} })],
    ['', '', 'Handed over to you by Ann Lee'],
  ],
  [
    'is taken over from its creator',
    {},
    [
      change({ editOptions: { newCreaterID: dora }, recipients: {} }),
      change({ editOptions: { becomeCreater: true }, recipients: {} }),
    ],
    ['', 'Assigned to you by Ann Lee', 'You were removed by Ann Lee'],
  ],
  ['is deleted', onMonday, [remove], ['', 'Canceled by Ann Lee. Mon 4 January at 10:00', '']],
  [
    'is deleted while Ben, who was not notified, works on it',
    unannounced,
    [take(ben, 'process'), remove],
    ['', 'Canceled by Ann Lee', ''],
  ],
  ['is deleted after it was done', {}, [take(ben, 'do'), remove], ['', '', '']],
  ['is accepted by one of two', accepted, [take(ben, 'accept')], ['Accepted by Ben Bo', '', 'Accepted by Ben Bo']],
  [
    'is taken from the recipient who had accepted it',
    accepted,
    [take(ben, 'accept'), look(dora), change({ ...accepted, recipients: { user: [dora] } })],
    ['', 'You were removed by Ann Lee', 'Assigned to you by Ann Lee'],
  ],
  [
    'gets another recipient after it was accepted',
    { stateOptions: accepted.stateOptions! },
    [take(ben, 'accept'), change({ stateOptions: accepted.stateOptions! })],
    ['', 'Changed by Ann Lee', 'Changed by Ann Lee'],
  ],
  [
    'is declined',
    accepted,
    [take(ben, 'accept'), take(ben, 'cancel')],
    ['Given back by Ben Bo', '', 'Given back by Ben Bo'],
  ],
  [
    'is declined and accepted by a colleague',
    accepted,
    [take(ben, 'accept'), take(ben, 'cancel'), take(dora, 'accept')],
    ['Accepted by Dora Fox', '', ''],
  ],
  ['is done by one of two', toBoth, [take(ben, 'do')], ['Done by Ben Bo', '', '']],
  [
    'is done by Dora while Ben, who had accepted it, is absent',
    accepted,
    [take(ben, 'accept'), goOnHoliday(ben), take(dora, 'accept'), take(dora, 'do')],
    ['Done by Dora Fox', 'Done by Dora Fox', ''],
  ],
  [
    'is done by Dora while Ben works on it',
    toBoth,
    [take(ben, 'process'), take(dora, 'do')],
    ['Done by Dora Fox', 'Done by Dora Fox', ''],
  ],
  [
    'is done by one of several who do it separately',
    toEach,
    [take(ben, 'do')],
    ['Done by Ben Bo', '', 'Assigned to you by Ann Lee'],
  ],
  [
    'is done by one of several, and the other has read it',
    toEach,
    [look(dora), take(ben, 'do')],
    ['Done by Ben Bo', '', ''],
  ],
  [
    'is marked as done for Ben',
    toEach,
    [take(ann, 'do', { userID: ben })],
    ['', 'Done by Ann Lee', 'Assigned to you by Ann Lee'],
  ],
  ['waits for the evaluation', confirmed, [take(ben, 'do')], ['Result to be checked. Done by Ben Bo', '', '']],
  [
    'is rejected for a recipient who has muted it',
    confirmed,
    [({ call }, task) => call(ben, 'tasks2/ignore', task), take(ben, 'do'), take(ann, 'regress')],
    ['', 'Another result requested by Ann Lee', ''],
  ],
  [
    'is rejected for one of several',
    { ...toEach, ...confirmed, stateOptions: { finishType: 'all', needsEvaluation: 1 } },
    [take(ben, 'do'), take(dora, 'do'), look(ben), look(dora), take(ann, 'regress', { userID: ben })],
    ['', 'Another result requested by Ann Lee', ''],
  ],
  [
    'has a reminder for all, and one has done it',
    { ...toEach, stateOptions: { finishType: 'all', needsEvaluation: 1 } },
    [look(dora), take(ben, 'do'), ({ call }, task) => call(ann, 'tasks2/remindAll', task)],
    ['', '', 'Reminder from Ann Lee'],
  ],
  ['is commented on', observed, [look(ben), look(dora), comment()], ['', 'Comment by Ann Lee', 'Comment by Ann Lee']],
  [
    'has a comment, and observers get no notifications of these',
    { ...observed, ...withoutComments },
    [look(ben), look(dora), comment()],
    ['', 'Comment by Ann Lee', ''],
  ],
  [
    'has a comment, and Dora has chosen to observe it',
    withoutComments,
    [look(ben), ({ call }, task) => call(dora, 'tasks2/observe', task), comment()],
    ['', 'Comment by Ann Lee', 'Comment by Ann Lee'],
  ],
  [
    'has a comment after its creator handed it over',
    {},
    [look(ben), change({ editOptions: { newCreaterID: dora } }), look(dora), comment(ben)],
    ['', '', 'Comment by Ben Bo'],
  ],
  [
    'is reassigned and has a comment, and its creator wants no notifications of these',
    changedByAll,
    [change({ ...changedByAll, recipients: {} }, 'Stove'), passOn, comment(dora)],
    ['Changed by Ben Bo', 'Comment by Dora Fox', ''],
  ],
  ['is reassigned and done', changedByAll, [passOn, take(dora, 'do')], ['Done by Dora Fox', '', '']],
  [
    'is reassigned and done, with a result',
    changedByAll,
    [passOn, take(dora, 'do', { result: 'It still leaks' })],
    ['Done by Dora Fox', 'Done by Dora Fox', ''],
  ],
])('notifications of Ann, Ben and Dora when a task %s', async ([, changes, steps, headlines]) => {
  const hotel = await openTaskHotel()
  const task = await hotel.create('Oven', changes)
  for (const step of steps) await step(hotel, { taskID: Number(task.taskID), dayID: Number(task.dayID) })
  const headlinesFor = async (who: number) =>
    (await hotel.call(who, 'notifications.json', {})).notifications
      .map(({ headline }: NotificationRecord) => headline)
      .join(' | ')
  expect([await headlinesFor(ann), await headlinesFor(ben), await headlinesFor(dora)]).toEqual(headlines)
})

const inDays = (days: number) => `@${Math.round(Date.now() / 1000) + days * 86_400}`
const weekly: Changes = { timeOptions: { start: inDays(1), repeatType: 'weekly' } }

test.for<[string, TestStep, string]>([
  ['deleted', remove, 'callOff'],
  ['reassigned', change({ ...weekly, recipients: { user: [dora] } }), 'takeOff'],
  ['moved behind the next one', change({ timeOptions: { start: inDays(10) } }), 'edit'],
])('an unread assignment of a series moves to the next occurrence when the first one is %s', async ([, deed, told]) => {
  const hotel = await openTaskHotel()
  const { taskID, dayID } = await hotel.create('Oven', weekly)
  await deed(hotel, { taskID: Number(taskID), dayID: Number(dayID) })
  const { notifications } = await hotel.call(ben, 'notifications.json', {})
  expect(notifications.map(({ actionTypes }: NotificationRecord) => actionTypes)).toEqual([[told], ['assign']])
})

test('a notification that moved to the next occurrence shows the text of that one', async () => {
  const hotel = await openTaskHotel()
  const { taskID, dayID } = await hotel.create('Oven', { ...weekly, basicData: { text: 'Inside' } })
  const task = { taskID: Number(taskID), dayID: Number(dayID) }
  await change({ ...weekly, basicData: { text: 'The door, too' } })(hotel, task)
  await remove(hotel, task)
  const { notifications } = await hotel.call(ben, 'notifications.json', {})
  expect(notifications).toMatchObject([{ actionTypes: ['callOff'] }, { actions: [{ text: 'Inside' }] }])
})

test.for<[string, Changes, TestStep, string]>([
  ['all later ones, even if they had declined this one', toBoth, take(ben, 'cancel'), 'takeOffAll'],
  [
    'only this one, if a later one is still theirs',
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
])('a user who loses occurrences of a series is notified of %s', async ([, changes, deed, told]) => {
  const hotel = await openTaskHotel()
  const { taskID, dayID } = await hotel.create('Oven', { ...weekly, ...changes })
  const task = { taskID: Number(taskID), dayID: Number(dayID) }
  await deed(hotel, task)
  await change({ ...weekly, recipients: { user: [dora] }, editOptions: { editMode: 'future' } })(hotel, task)
  const { notifications } = await hotel.call(ben, 'notifications.json', {})
  expect(notifications[0].actionTypes).toEqual([told])
})

test('the previous creator of a series gets no notifications of comments, even if they had assigned it', async () => {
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

test('a user who declined one occurrence is notified when all later ones change', async () => {
  const hotel = await openTaskHotel()
  const { taskID, dayID } = await hotel.create('Oven', { ...weekly, ...toBoth })
  const task = { taskID: Number(taskID), dayID: Number(dayID) }
  await take(ben, 'cancel')(hotel, task)
  const earlier = { ...weekly.timeOptions, start: inDays(0.9) }
  await change({ timeOptions: earlier, editOptions: { editMode: 'future' } })(hotel, task)
  const { notifications } = await hotel.call(ben, 'notifications.json', {})
  expect(notifications[0].actionTypes).toEqual(['editAll'])
})

test('users who were notified that a series was cancelled are notified when it continues', async () => {
  const hotel = await openTaskHotel()
  const { taskID, dayID } = await hotel.create('Oven', weekly)
  const [second] = (await hotel.detail(ann, { taskID, dayID: 0 })).repeats!
  const editOptions = { taskID, dayID: second!.dayID, editMode: 'future' }
  await hotel.call(ann, 'tasks2/delete', { editOptions })
  const task = { taskID: Number(taskID), dayID: Number(dayID) }
  await take(ben, 'do')(hotel, task)
  await change({ ...weekly, editOptions: { editMode: 'future' }, recipients: { user: [ben] } })(hotel, task)
  const { notifications } = await hotel.call(ben, 'notifications.json', {})
  const actions = notifications.map(({ actionTypes }: NotificationRecord) => actionTypes[0])
  expect(actions).toEqual(['assign', 'edit', 'callOffAll'])
})

test('the recipient of a task that becomes a series is notified once', async () => {
  const hotel = await openTaskHotel()
  const { taskID, dayID } = await hotel.create('Oven')
  const task = { taskID: Number(taskID), dayID: Number(dayID) }
  await look(ben)(hotel, task)
  await change({ ...weekly, editOptions: { editMode: 'future' } })(hotel, task)
  const { notifications } = await hotel.call(ben, 'notifications.json', {})
  expect(notifications.map(({ actionTypes }: NotificationRecord) => actionTypes)).toEqual([['edit']])
})

test('the request to dispatch a series refers to its first occurrence', async () => {
  const { app, call, create, edit } = await openTaskHotel()
  const fields = JSON.stringify({ dispatcher: { user: [dora] } })
  app.db.insert('treeNodes', { tree: 'repairTypes', quorlID: 1, name: 'Seaview', fields, createTime: 1 })
  const { taskID, dayID } = await create('Lift', { ...weekly, editOptions: { type: 'REPAIR' } })
  await edit(ann, 'Lift', { editOptions: { taskID, dayID, type: 'REPAIR' }, timeOptions: { start: inDays(10) } })
  const { notifications } = await call(dora, 'notifications.json', {})
  expect(notifications.map(({ actionTypes }: NotificationRecord) => actionTypes)).toEqual([['edit'], ['dispatchable']])
})

test('if several administrators can evaluate a result, an edit by one keeps the request to the others', async () => {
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
