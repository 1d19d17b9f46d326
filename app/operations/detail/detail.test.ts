import type { WorkDetails, WorkFlag, WorkStatusChange } from '@api/operations/works/records.ts'
import type { WorkStatus, WorkStep } from '@api/operations/works/steps.ts'
import { expect, test } from 'vitest'
import { isTagOfRoom } from './roomTag.ts'
import { arrangeSteps, stepText } from './stepTexts.ts'
import { checklistsOf, withLabels } from './workChecklists.ts'
import { arrivingGuests } from './workFacts.ts'
import { lastWorkPeriod, workForRoomStatus, reworkReason } from './workHistory.ts'

const named: WorkStep[] = ['in_progress', 'done', 'open', 'abort']
test.each<[string, WorkFlag[], string]>([
  ['housekeeping', ['hasArrival'], 'Start cleaning, Clean, Dirty, Abort cleaning'],
  ['inspection', [], 'Start inspecting, Inspected, Not inspected, Abort inspection'],
  ['inspection', ['miniWork'], 'Start task, Task completed, Reopen task, Abort cleaning'],
  ['housekeeping', ['isRefresh'], 'Start task, Task completed, Reopen task, Abort cleaning'],
  ['maintenance', [], 'Start task, Done, Open, Abort'],
])('buttons for %s work with the flags %j: %s', (routineType, flags, texts) => {
  expect(named.map(step => stepText(step, { routineType, flags })).join(', ')).toBe(texts)
})

test.each<[WorkStep[], WorkStep | undefined, WorkStep | undefined, WorkStep[]]>([
  [['in_progress', 'delay'], 'in_progress', 'delay', []],
  [['done', 'paused', 'delay', 'abort'], 'done', 'paused', ['delay', 'abort']],
  [['done', 'paused', 'rework', 'abort'], 'done', 'rework', ['paused', 'abort']],
  [['in_progress', 'remove_dnd'], 'in_progress', 'remove_dnd', []],
  [['open', 'delay'], undefined, 'open', ['delay']],
  [['open'], undefined, 'open', []],
])('of the steps %j, %s gets the main button and %s the one beside it', (steps, main, beside, others) => {
  expect(arrangeSteps(steps)).toEqual({ main, beside, others })
})

const work = (workStatus: WorkStatus, more: Partial<WorkDetails> = {}) =>
  ({ workStatus, flags: [], ...more }) as WorkDetails
test('picks the work that determines the status of the room', () => {
  const cleaning = work('in_progress')
  const inspection = work('open')
  const shown = (one: WorkDetails) => workForRoomStatus(one).workStatus
  expect(shown(work('waiting', { previousWork: cleaning }))).toBe('in_progress')
  expect(shown(work('open', { previousWork: work('inspection_pending') }))).toBe('open')
  expect(shown(work('inspection_pending', { followUpWork: inspection }))).toBe('open')
  expect(shown(work('done', { flags: ['miniWork'], followUpWork: inspection }))).toBe('done')
})

test.each<[WorkStatus[], string]>([
  [['rework', 'inspection_pending'], 'Hair'],
  [['in_progress', 'rework', 'inspection_pending'], 'Hair'],
  [['inspection_pending', 'in_progress', 'rework'], ''],
  [['open', 'inspection_pending', 'in_progress', 'rework'], 'Hair'],
])('after the statuses %j, latest first, the reason for rework is "%s"', (statuses, expected) => {
  const statusChanges = statuses.map(newStatus => ({ newStatus, userID: 1, createTime: 1, result: 'Hair' }))
  expect(reworkReason({ statusChanges })).toBe(expected)
})

const change = (newStatus: WorkStatusChange['newStatus'], userID: number, createTime: number) => ({
  newStatus,
  userID,
  createTime,
})
test.each<[WorkStatusChange[], object]>([
  [[], { userID: 7 }],
  [[change('rework', 1, 5), change('done', 2, 4)], { userID: 7 }],
  [
    [
      change('done', 0, 9),
      change('inspection_pending', 2, 6),
      change('in_progress', 2, 3),
      change('in_progress', 3, 1),
    ],
    { userID: 2, startedTime: 3, finishedTime: 6 },
  ],
])('after the changes %j, the user and times are %j', (statusChanges, course) => {
  expect(lastWorkPeriod({ userID: 7, statusChanges })).toEqual(course)
})

test.each([
  [{ smartTagID: '123' }, '123', true],
  [{ smartTagID: '\u0004123' }, '123', true],
  [{ nfcID: '04:a1' }, '04:a1', true],
  [{ smartTagID: '123' }, '12', false],
  [{ smartTagID: '1' }, '', false],
])('tag %j belongs to a room with the code "%s": %s', (tag, code, isThere) => {
  expect(isTagOfRoom(tag, [{ code }])).toBe(isThere)
})

test('arriving guests include all reservations for the night, but none that end on the same day', () => {
  const [date, departure] = ['31.12.2026', '01.01.2027']
  const guest = (ID: number, until: string) => ({
    ID,
    arrival: date,
    departure: until,
    adults: 1,
    children: 0,
    babies: 0,
  })
  const reservations = { 1: guest(1, date), 2: guest(2, departure), 3: guest(3, departure) }
  expect(arrivingGuests({ date, reservations }).map(({ ID }) => ID)).toEqual([2, 3])
})

test('each case and each label has its checklist, and labels are only added where their rules allow it', () => {
  const point = { questType: 'measurement', response: 'number' } as const
  const meter = { ID: 8, name: 'Water meter' }
  const quests = [
    { ...point, ID: 1 },
    { ...point, ID: 2, asset: meter },
  ]
  const entry = (ID: number, labelIDs: number[], allowed: number[]) => ({
    ID,
    condition: 'stay',
    workLabels: labelIDs.map(labelID => ({ labelID })),
    workSetting: { labelSettings: allowed.map(labelID => ({ labelID, settingID: 1 })) },
  })
  const machine = { ID: 9, name: 'Boiler' }
  const shown = {
    ...work('open'),
    ID: 5,
    userID: 0,
    workUnit: { type: 'asset', objID: 9, asset: machine },
    works: { stay: { ...entry(1, [4, 5], [4]), checklist: { quests } }, checkout: entry(2, [4], []) },
  } as unknown as WorkDetails
  const label = { ID: 4, name: 'Cot', color: 'red', checklist: { quests } } as never
  const lists = checklistsOf(shown, { flavour: 'ppm', userID: 3, getLabelByID: ID => (ID === 4 ? label : undefined) })
  expect(lists.map(({ api }) => [api.subject.workID, api.subject.labelID])).toEqual([
    [1, null],
    [1, 4],
    [2, 4],
  ])
  expect(lists[0]!.api).toMatchObject({
    recipients: { 3: { roles: ['recipient'] } },
    checklist: { quests: [{ asset: machine, meta: { assetID: 9 } }, { asset: meter }] },
  })
  const ahead = checklistsOf(shown, { flavour: 'ppm', userID: 3, getLabelByID: () => undefined, isReadOnly: true })
  expect(ahead[0]!.api.recipients).toEqual({})
  expect(withLabels(shown, new Map([['4', false]]))).toEqual({
    1: { workLabels: [5], before: [4, 5] },
    2: { workLabels: [], before: [4] },
  })
  expect(withLabels(shown, new Map([['4', true]]))).toMatchObject({
    1: { workLabels: [5, '4'] },
    2: { workLabels: [] },
  })
})
