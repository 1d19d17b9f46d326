import type { TagInputItem } from '@/core/people/recipients.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { describe, expect, test } from 'vitest'
import { fromEvent, toRequest, type Names, type SaveContext } from './formRequest.ts'
import { newTaskForm, defaultNotifications, type TaskForm } from './taskForm.ts'

const named = (type: 'user' | 'group', ID: unknown) => ({ type, ID, name: `${type} ${ID}` }) as TagInputItem
const node = (ID: unknown) => ({ type: 'category', ID, name: `node ${ID}`, shortName: '' }) as TagInputItem
const names: Names = {
  people: ({ user = [], group = [] }) => [...group.map(ID => named('group', ID)), ...user.map(ID => named('user', ID))],
  category: node,
  location: node,
}
const timezone = 'Europe/Berlin'
/** Thursday at nine in the hotel's time zone. */
const deadline = Date.UTC(2026, 11, 24, 8) / 1000

const event = (more: Partial<TaskEvent>) =>
  ({
    taskID: 7,
    dayID: 20261224,
    type: 'TASK',
    quorlID: 1,
    title: 'Open the pool',
    text: '<p>With <b>care</b></p>',
    priority: 'high',
    deadline,
    categoryID: 5,
    catExtra: 'Bar, Pool',
    locationID: 6,
    tags: ['early', 'daily'],
    isPublic: 0,
    realRecipients: { user: [3], group: [4] },
    observers: { user: [], group: [9] },
    options: { finishType: 'coop', needsResult: true, notificationType: 'RECIPIENTS' },
    detailMeta: { escalationTime: 120, escalationType: 'deadline' },
    notificationConfig: { ...defaultNotifications, commentCreater: false },
    reminder: { CREATER: 'no', RECIPIENTS: '30', SUBSCRIBER: '15' },
    repeat: { type: 'weekly', rate: 2, dayOfWeek: [1, 4], end: Date.UTC(2027, 2, 31, 12) / 1000 },
    ...more,
  }) as TaskEvent

const changed = { taskID: 7, dayID: 20261224, editMode: 'future' as const }

test('saving an unchanged entry sends the loaded values', () => {
  const task = event({})
  const form = fromEvent(task, names, 'future', timezone)
  const { basicData, timeOptions, ...request } = toRequest(form, {
    quorlID: 1,
    type: 'TASK',
    changed,
    ticket: null,
    before: task,
    timezone,
  })
  expect(request).toMatchObject({
    editOptions: { ...changed, type: 'TASK', sendCreateNotification: true },
    stateOptions: { finishType: 'coop', needsResult: true, needsAcception: false },
    recipients: task.realRecipients,
    observers: task.observers,
    notificationOptions: { role: task.reminder },
  })
  expect(basicData).toMatchObject({
    head: task.title,
    text: task.text,
    categoryID: 5,
    category: 'Bar, Pool',
    locationID: 6,
    location: '',
    tags: 'early,daily',
    isPublic: 0,
    priority: 'high',
    deadlineType: 'deadline',
    detailMeta: task.detailMeta,
    notificationConfig: { commentCreater: 0, commentRecipient: 1, createCreater: 0 },
  })
  expect(timeOptions).toMatchObject({ start: `@${deadline}`, repeatType: 'weekly', rate: 2, dayOfWeek: [1, 4] })
  const again = { ...task, repeat: { ...task.repeat!, end: Number(timeOptions.repeatEndDate!.slice(1)) } }
  expect(fromEvent(again, names, 'future', timezone).repeat).toEqual(form.repeat)
})

describe('converts a form to a request', () => {
  const context: SaveContext = { quorlID: 1, type: 'TASK', ticket: null, timezone }
  const cases: [what: string, form: Partial<TaskForm>, context: Partial<SaveContext>, request: object][] = [
    ['a new entry has no ID', {}, {}, { editOptions: { taskID: 0, type: 'TASK' } }],
    ['a to-do without a date', { deadline: null }, {}, { timeOptions: {}, basicData: { deadlineType: 'noDeadline' } }],
    ['guest requests have no time', {}, { type: 'GUEST' }, { timeOptions: {} }],
    ['the template of a to-do', {}, { type: 'TODO', role: 'template' }, { editOptions: { type: 'TASK_TEMPLATE' } }],
    [
      'an entry for everybody',
      { toAll: true, public: null },
      {},
      { recipients: { all: true }, basicData: { isPublic: 1 } },
    ],
    [
      'undecided settings',
      { public: null, taskType: null },
      {},
      { stateOptions: { finishType: 'one' }, basicData: { isPublic: -1 } },
    ],
    [
      'an escalation that notifies nobody',
      {
        escalationTime: '60',
        notificationConfig: {
          ...defaultNotifications,
          escalationCreater: false,
          escalationRecipient: false,
          escalationSubscriber: false,
        },
      },
      {},
      { basicData: { detailMeta: { escalationType: 'createTime', escalationTime: 'no' } } },
    ],
    [
      'a series is escalated after its deadline, whatever was selected before',
      {
        deadline,
        repeat: { ...newTaskForm().repeat, useRepeats: true },
        escalationTime: '60',
        escalationType: 'createTime',
      },
      {},
      { basicData: { detailMeta: { escalationType: 'deadline', escalationTime: 60 } } },
    ],
    [
      'an unchanged escalation',
      { escalationTime: 'keep' },
      { changed, before: event({}) },
      { ignoreEscalationData: true, basicData: { detailMeta: event({}).detailMeta } },
    ],
    [
      'a new repeat rule begins with this occurrence',
      { deadline, repeat: { ...newTaskForm().repeat, useRepeats: true, repeatType: 'daily' } },
      { changed: { ...changed, editMode: 'onlyMe' } },
      { editOptions: { editMode: 'future' } },
    ],
  ]
  test.each(cases)('%s', (_, form, more, request) => {
    expect(toRequest({ ...newTaskForm(), ...form }, { ...context, ...more })).toMatchObject(request)
  })
})
