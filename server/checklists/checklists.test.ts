import type { Checklist, Quest, QuestRespondAnswer, QuestResponse } from '../../api/tasks/checklists.ts'
import type { Id } from '../../api/common.ts'
import type { RepeatRef } from '../../api/tasks/tasks.ts'
import { expect, test } from 'vitest'
import { unixNow } from '../core/time/time.ts'
import { ann, ben, dora, openTaskHotel } from '../tasks/fixture.ts'

const quest = (text: string, more: Partial<Quest> = {}): Quest => ({
  quest: `<p>${text}</p>`,
  questType: 'quest',
  response: 'none',
  ...more,
})
const quests = [
  quest('Bathroom', { questType: 'headline' }),
  quest('Towels'),
  quest('Mirror'),
  quest('Temperature', { response: 'number', meta: { numberMax: '7' } }),
]

async function createChecklistTask(finishType: 'one' | 'all' = 'one', recipients: number[] = [ben, dora]) {
  const hotel = await openTaskHotel()
  const mode = finishType === 'all' ? 'each' : 'alone'
  const { ticket, checklist } = await hotel.attach(ann, { quests, mode })
  const task = await hotel.create('Room 214', {
    basicData: { ticket },
    stateOptions: { finishType },
    recipients: { user: recipients },
  })
  const item = { taskID: task.taskID, dayID: task.dayID }
  const respond = (
    userID: number,
    at: number,
    more: object = {},
    list: Checklist = checklist,
  ): Promise<QuestRespondAnswer> =>
    hotel.call(userID, 'tm2/checklists/respond', {
      checklistID: list.ID,
      questID: list.quests[at]!.ID,
      item,
      userID,
      activeUserID: userID,
      state: 'done',
      response: null,
      comment: null,
      createTime: unixNow(),
      latestResponseCreateTime: 'unset',
      ...more,
    })
  const answers = async (userID = ann): Promise<QuestResponse[]> => (await hotel.detail(userID, task)).clResponses!
  return { ...hotel, task, checklist, respond, answers }
}

test('a repeated answer is stored once, and the last answer offers to complete the task', async () => {
  const { respond, answers, detail, task } = await createChecklistTask()
  const createTime = unixNow()
  const first = await respond(ben, 1, { createTime })
  expect(first).toMatchObject({
    success: true,
    info: 'taskStateChanged',
    changes: { new: [{ state: 'done', activeUserID: ben }] },
  })
  // A retry after a lost response doesn't store the answer twice.
  expect(await respond(ben, 1, { createTime, responseTime: createTime + 5 })).toMatchObject({ success: true })
  expect(await answers()).toHaveLength(1)

  expect(await respond(ben, 3, { response: '12' })).toMatchObject({
    success: false,
    errors: [{ key: 'The number is too big!' }],
  })
  await respond(ben, 3, { response: '4,5' })
  const last = await respond(ben, 2)
  expect(last).toMatchObject({ info: 'checklistCompleted', actions: { [ben]: [{ action: 'do' }] } })
  expect((await detail(ann, task)).clMeta).toMatchObject({ questCount: 3, done: 3, problem: 0, skipped: 0 })
})

test('if one recipient becomes enough for a task, several answers to an item count as one', async () => {
  const { respond, edit, detail, task } = await createChecklistTask('all')
  const createTime = unixNow()
  for (const [userID, at] of [
    [ben, 1],
    [dora, 1],
    [dora, 2],
  ] as const)
    await respond(userID, at, { createTime })
  expect((await detail(ann, task)).clMeta).toMatchObject({ questCount: 3, done: 3, recipients: 2 })
  await edit(ann, 'Room 214', { editOptions: task, recipients: { user: [ben, dora] } })
  expect((await detail(ann, task)).clMeta).toMatchObject({ questCount: 3, done: 2 })
  await respond(ben, 1, { state: 'unset', formerResponse: { createTime } })
  expect((await respond(dora, 3, { response: '4' })).info).not.toBe('checklistCompleted')
})

test('scanning a checkpoint replaces the visit of a colleague, but a tap is rejected', async () => {
  const { attach, create, call } = await openTaskHotel()
  const pool = quest('', { questType: 'checkpoint', meta: { locExtra: 'Pool', tagRequired: true } })
  const desk = quest('', { questType: 'checkpoint', meta: { locExtra: 'Desk' } })
  const { ticket, checklist } = await attach(ann, { quests: [pool, desk], mode: 'alone' })
  const { taskID, dayID } = await create('Round', { basicData: { ticket }, recipients: { user: [ben, dora] } })
  const reach = async (at: number, userID: number, createTime: number) => {
    const answer = { checklistID: checklist.ID, questID: checklist.quests[at]!.ID, item: { taskID, dayID }, userID }
    const { changes, error } = await call(userID, 'tm2/checklists/respond', { ...answer, state: 'done', createTime })
    return changes?.new[0].activeUserID ?? error
  }
  const now = unixNow()
  expect([await reach(0, ben, now - 60), await reach(0, dora, now)]).toEqual([ben, dora])
  // This scan was queued offline, and is older than Dora's.
  expect(await reach(0, ben, now - 30)).toBe(dora)
  expect([await reach(1, ben, now - 60), await reach(1, dora, now)]).toEqual([ben, 'noChangeAllowed'])
})

test('a rejected answer returns the current one', async () => {
  const { respond, answers, call, task, checklist } = await createChecklistTask()
  const createTime = unixNow() - 100
  await respond(ben, 1, { state: 'problem', comment: 'None left', createTime })
  const refused = await respond(dora, 1)
  expect(refused).toMatchObject({
    errors: [{ key: 'noChangeAllowed', data: { existingResponse: { state: 'problem', comment: 'None left' } } }],
  })
  // Ann may overwrite Ben's answer, but only if her app has already loaded it.
  expect((await respond(ann, 1)).errors?.[0]?.key).toBe('otherResponseInMeantime')
  expect((await respond(ann, 1, { formerResponse: { createTime } })).success).toBe(true)
  expect(await answers()).toMatchObject([{ state: 'done', activeUserID: ann, formerResponse: { state: 'problem' } }])

  const item = { taskID: task.taskID, dayID: task.dayID }
  const reset = (userID: number) => call(userID, 'tm2/checklists/setIncomplete', { checklistID: checklist.ID, item })
  expect((await reset(dora)).success).toBe(false)
  expect((await reset(ann)).changes.new).toMatchObject([{ state: 'unset' }])
})

test('an answer cannot delete a note that its author has not seen', async () => {
  const { respond, answers } = await createChecklistTask()
  const createTime = unixNow() - 100
  const seen = { createTime, comment: null }
  const notes = async () => (await answers()).map(({ state, comment }) => `${state} ${comment}`)
  await respond(ben, 1, { createTime })
  await respond(ben, 1, { createTime, formerResponse: seen, comment: 'Nearly empty' })
  const rejected = await respond(ann, 1, { state: 'problem', comment: 'Leaks', formerResponse: seen })
  expect(rejected.errors?.[0]?.key).toBe('otherResponseInMeantime')
  await respond(ann, 1, { state: 'unset', formerResponse: seen })
  expect(await notes()).toEqual(['unset Nearly empty'])
  await respond(ann, 0)
  expect(await notes()).toContain('done Nearly empty')
  await respond(ann, 1, { formerResponse: { ...seen, comment: 'Nearly empty' } })
  expect(await notes()).toContain('done null')
})

test('an answer that arrives after a colleague has done the task does not start it again', async () => {
  const { respond, act, task, call } = await createChecklistTask('one')
  await act(ben, task, 'do')
  expect(await respond(dora, 1)).toMatchObject({ success: true, changes: { new: [{ state: 'done' }] } })
  const { notifications } = await call(ann, 'notifications.json', {})
  expect(notifications).toMatchObject([{ headline: 'Done by Ben Bo. Incomplete checklist' }])
})

test.for<[answer: { at: number; state: string; comment?: string }, said: string, text: string]>([
  [
    { at: 1, state: 'problem', comment: 'Ajar' },
    'Problem. Incomplete checklist',
    'Not done: Lights · Doors &amp; gates: Ajar · Quiet night',
  ],
  [{ at: 0, state: 'done' }, 'Incomplete checklist', 'Not done: Doors &amp; gates · Quiet night'],
])(
  'the notification of a completed task lists problems and missing answers: %s',
  async ([{ at, ...given }, said, text]) => {
    const { act, attach, call, create, edit } = await openTaskHotel()
    const { ticket, checklist } = await attach(ann, {
      quests: [quest('Lights'), quest('Doors & gates')],
      mode: 'alone',
    })
    const { taskID, dayID } = await create('Night round', {
      basicData: { ticket },
      stateOptions: { needsEvaluation: 1 },
    })
    const answer = { checklistID: checklist.ID, item: { taskID, dayID }, userID: ben, createTime: unixNow() }
    await call(ben, 'tm2/checklists/respond', { ...answer, ...given, questID: checklist.quests[at]!.ID })
    await act(ben, { taskID, dayID }, 'do', { result: '<p>Quiet night</p>' })
    expect((await call(ann, 'notifications.json', {})).notifications).toMatchObject([
      { headline: `Result to be checked. Done by Ben Bo. ${said}`, actions: [{ text }] },
    ])

    const isMentioned = async () => JSON.stringify(await call(dora, 'activities.json', {})).includes('Quiet night')
    expect(await isMentioned()).toBe(true)
    await edit(ann, 'Night round', { editOptions: { taskID, dayID }, stateOptions: { privateResult: true } })
    expect(await isMentioned()).toBe(false)
  },
)

test('private answers are hidden from other recipients', async () => {
  const { act, app, call, detail, edit, respond, task } = await createChecklistTask('all')
  const { taskID, dayID } = task
  const change = (userID: number, user: number[], finishType: 'one' | 'all' = 'all') =>
    edit(userID, 'How are you?', {
      editOptions: { taskID, dayID },
      stateOptions: { finishType, privateResult: 1, recipientEdit: 1 },
      recipients: { user },
    })
  const read = async (userID: number) => {
    const table = await call(userID, 'tmExport/checklist', { subject: { taskID, dayID }, format: 'csv' })
    return [(await detail(userID, task)).clResponses?.length, JSON.stringify(table).includes('Ill')]
  }
  await change(ann, [ben])
  await respond(ben, 1, { state: 'problem', comment: 'Ill' })
  // Users who aren't recipients don't get an empty list, either: it would mean that nobody has answered.
  expect(await read(dora)).toEqual([undefined, false])
  await change(ann, [ben, dora])
  expect([await read(ann), await read(ben), await read(dora)]).toEqual([
    [1, true],
    [1, true],
    [0, false],
  ])
  const problems = async (userID: number) => (await call(userID, 'tasks2.json', {})).events[0].clMeta.problem
  expect([await problems(ann), await problems(dora)]).toEqual([1, 0])
  await act(ben, task, 'do')
  expect(app.db.all("SELECT action, userID FROM notifications WHERE action LIKE '%Problem'")).toHaveLength(1)
  expect(app.db.get("SELECT 1 FROM activities WHERE action LIKE '%Problem'")).toBeUndefined()
  // Other recipients' answers are also hidden from recipients with edit rights.
  expect(JSON.stringify(await respond(dora, 1, { userID: ben }))).not.toContain('Ill')
  await change(dora, [ben, dora], 'one')
  expect(await read(dora)).toEqual([1, false])
})

test('if every recipient does a task separately, notifications list the problems of each', async () => {
  const { respond, act, task, call } = await createChecklistTask('all')
  await respond(ben, 1, { state: 'problem', comment: 'Torn' })
  await respond(ben, 2)
  await respond(ben, 3, { response: '4' })
  await respond(dora, 1, { state: 'problem', comment: 'Wet' })
  await act(ben, task, 'do')
  await act(dora, task, 'do')
  const { notifications } = await call(ann, 'notifications.json', {})
  expect(notifications).toMatchObject([
    {
      headline: 'Done by Dora Fox. Problem. Incomplete checklist. Done by Ben Bo. Problem',
      actions: [
        { userID: dora, text: 'Not done: Mirror, Temperature · Towels: Wet' },
        { userID: ben, text: 'Towels: Torn' },
      ],
    },
  ])

  await act(dora, task, 'reopen')
  await respond(dora, 2)
  await respond(dora, 3, { response: '4' })
  await act(dora, task, 'do')
  expect((await call(ann, 'notifications.json', {})).notifications).toMatchObject([
    { headline: 'Done by Dora Fox, Ben Bo. Problem', actions: [{ text: 'Towels: Wet' }, { text: 'Towels: Torn' }] },
  ])
})

test('colleagues who do a task separately are notified of problems, but not of missing answers', async () => {
  const { respond, act, task, call } = await createChecklistTask('all')
  const actionsFor = async () => (await call(dora, 'notifications.json', {})).notifications[0].actionTypes
  await act(ben, task, 'do')
  expect(await actionsFor()).toEqual(['assign'])
  await act(ben, task, 'reopen')
  await respond(ben, 1, { state: 'problem', comment: 'Torn' })
  await act(ben, task, 'do')
  expect(await actionsFor()).toEqual(['doInPartWithProblem', 'assign'])
})

test('a problem disappears from the notifications when the same part is done again by anybody', async () => {
  const problem = { state: 'problem', comment: 'Torn' }
  const each = await createChecklistTask('all', [ann, ben])
  await each.respond(ann, 1, { ...problem, userID: ben })
  for (const [action, userID] of [
    ['do', ben],
    ['do', ann],
    ['reopen', ann],
    ['do', ann],
  ] as const)
    await each.act(ann, each.task, action, { userID })
  expect((await each.call(ben, 'notifications.json', {})).notifications).toMatchObject([
    {
      headline: 'Done by Ann Lee. Problem. Incomplete checklist',
      actions: [{ text: 'Not done: Mirror, Temperature · Towels: Torn' }],
    },
  ])

  const one = await createChecklistTask()
  await one.respond(ben, 3, { ...problem, response: '12' })
  for (const [who, action] of [
    [ben, 'do'],
    [ben, 'reopen'],
    [dora, 'do'],
  ] as const)
    await one.act(who, one.task, action)
  expect((await one.call(ann, 'notifications.json', {})).notifications).toMatchObject([
    {
      headline: 'Done by Dora Fox. Problem. Incomplete checklist',
      actions: [{ userID: dora, text: 'Not done: Towels, Mirror · Temperature: 12, Torn' }],
    },
  ])
})

test('a repeated result does not resolve the request to check the results of others', async () => {
  const { act, attach, call, edit } = await openTaskHotel()
  const { ticket } = await attach(dora, { quests, mode: 'each' })
  const { event } = await edit(dora, 'Rooms', {
    basicData: { ticket },
    stateOptions: { finishType: 'all', needsEvaluation: 1 },
    recipients: { user: [ann, ben] },
  })
  await act(ben, event, 'do')
  await act(ann, event, 'do')
  await act(ann, event, 'regress', { userID: ben })
  await act(ben, event, 'do')
  const { notifications } = await call(dora, 'notifications.json', {})
  expect(notifications).toMatchObject([{ headline: 'Result to be checked. Done by Ben Bo' }])
})

test('each recipient has answers of their own, and a subheading answers all items that need no value', async () => {
  const { respond, answers } = await createChecklistTask('all')
  expect((await respond(ben, 0)).changes?.new).toHaveLength(2)
  expect((await respond(dora, 1, { state: 'skipped', comment: 'Not here' })).success).toBe(true)
  const states = (await answers()).map(({ userID, state }) => [userID, state])
  expect(states).toEqual([
    [ben, 'done'],
    [ben, 'done'],
    [dora, 'skipped'],
  ])

  const together = await createChecklistTask()
  await together.respond(ben, 3, { response: '4' })
  expect(await together.respond(ben, 0)).toMatchObject({
    info: 'checklistCompleted',
    actions: { [ben]: [{ action: 'do' }] },
  })
})

test('if every recipient has a checklist of their own, the creator cannot complete it for them', async () => {
  const outside = await createChecklistTask('all')
  await outside.respond(ann, 0)
  expect((await outside.respond(ann, 3, { response: '4' })).info).toBeUndefined()
  expect((await outside.detail(ann, outside.task)).clMeta).toMatchObject({ done: 0, recipients: 2 })

  const inside = await createChecklistTask('all', [ann, ben])
  await inside.act(ann, inside.task, 'do', { userID: ann })
  await inside.respond(ann, 0)
  expect((await inside.respond(ann, 3, { response: '4' })).info).toBeUndefined()
})

test('answers survive a change of the checklist, even those sent for the previous version', async () => {
  const { respond, answers, attach, edit, task, checklist, detail } = await createChecklistTask()
  await respond(ben, 1)
  const [headline, towels, mirror] = checklist.quests
  const changed = {
    ...checklist,
    quests: [headline!, quest('Soap'), { ...towels!, quest: '<p>Four towels</p>' }, mirror!],
  }
  const { ticket, checklist: next } = await attach(ann, changed, { transferResponses: true })
  const editOptions = { taskID: task.taskID, dayID: task.dayID }
  await edit(ann, 'Room 214', { editOptions, basicData: { ticket }, recipients: { user: [ben, dora] } })

  expect((await answers()).map(({ questID }) => questID)).toEqual([next.quests[2]!.ID])
  // This device doesn't know the new version of the checklist yet.
  expect((await respond(ben, 2)).changes?.new).toMatchObject([{ questID: next.quests[3]!.ID }])
  expect((await detail(ben, task)).clMeta).toMatchObject({ questCount: 3, done: 2 })
})

test('new tags are stored for the whole series and keep all answers, other changes create a new checklist', async () => {
  const { attach, create, call, detail } = await openTaskHotel()
  const meta = { nfcRequired: true, location: [{ type: 'tag' as const, name: 'Pool' }] }
  const stop = quest('', { questType: 'checkpoint', meta })
  const { ticket, checklist } = await attach(ann, { quests: [stop, quest('Lights out')], mode: 'alone' })
  const now = unixNow()
  const timeOptions = { start: `@${now}`, repeatType: 'daily', rate: 1, repeatEndDate: `@${now + 3 * 86_400}` } as const
  const first = await create('Night round', { basicData: { ticket }, timeOptions })
  const item = { taskID: first.taskID, dayID: first.dayID }
  const answer = { checklistID: checklist.ID, questID: checklist.quests[1]!.ID, item, userID: ben, state: 'done' }
  await call(ben, 'tm2/checklists/respond', { ...answer, createTime: now })

  const save = async (quests: Quest[]) =>
    (await call(ann, `tm2/checklists/save/${checklist.ID}`, { ...item, ...checklist, quests, copyList: false }))
      .checklist
  const bound = [{ ...checklist.quests[0]!, meta: { ...meta, nfcID: '04' } }, checklist.quests[1]!]
  expect((await save(bound)).ID).toBe(checklist.ID)
  const { repeats, clResponses } = await detail(ann, first)
  expect(clResponses).toMatchObject([{ state: 'done' }])
  const other = await detail(ben, { taskID: first.taskID, dayID: repeats!.at(-1)!.dayID })
  expect(other.dayID).not.toBe(first.dayID)
  const shown = other.attachements.find(({ role }) => role === 'checklist')!.item as Checklist
  expect(shown.quests[0]).toMatchObject({ meta: { nfcID: '04' } })

  expect((await save([bound[0]!, { ...bound[1]!, quest: '<p>Lights on</p>' }])).ID).not.toBe(checklist.ID)
})

test('occurrences keep their answers and their own checklist when an earlier one is edited with all later ones', async () => {
  const { attach, create, edit, call, detail } = await openTaskHotel()
  const listOf = async (occurrence: { taskID: Id; dayID: Id }) =>
    (await detail(ben, occurrence)).attachements.find(({ role }) => role === 'checklist')!.item as Checklist
  const { ticket, checklist } = await attach(ann, { quests: [quest('Lights'), quest('Doors')], mode: 'alone' })
  const now = unixNow()
  const timeOptions = { start: `@${now}`, repeatType: 'daily', rate: 1 } as const
  const { taskID, dayID } = await create('Night round', { basicData: { ticket }, timeOptions })
  const [{ dayID: nextID, deadline }, third] = (await detail(ann, { taskID, dayID })).repeats! as [RepeatRef, RepeatRef]
  const next = { taskID, dayID: nextID }
  const own = await attach(ann, { ...checklist, quests: [quest('Pool'), ...checklist.quests] }, next)
  await edit(ann, 'Pool party', {
    editOptions: { ...next, editMode: 'onlyMe' },
    timeOptions: { ...timeOptions, start: `@${deadline}` },
    basicData: { ticket: own.ticket },
  })
  const [, , doors] = (await listOf(next)).quests
  const answer = { checklistID: own.checklist.ID, questID: doors!.ID, item: next, userID: ben, createTime: now }
  await call(ben, 'tm2/checklists/respond', { ...answer, state: 'problem', comment: 'Open' })
  const [lights, alike] = (await listOf(third)).quests
  const onThird = { ...answer, checklistID: checklist.ID, item: { taskID, dayID: third.dayID } }
  await call(ben, 'tm2/checklists/respond', { ...onThird, questID: alike!.ID, state: 'problem', comment: 'Open' })

  const later = { editOptions: { taskID, dayID, editMode: 'future' }, timeOptions } as const
  await edit(ann, 'Late round', later)
  const { title, clResponses } = await detail(ben, next)
  expect([title, clResponses]).toMatchObject(['Pool party', [{ questID: doors!.ID, comment: 'Open' }]])

  const { ticket: changed, checklist: list } = await attach(ann, checklist, { transferResponses: true })
  await edit(ann, 'Late round', { ...later, basicData: { ticket: changed } })
  expect((await detail(ben, next)).clResponses).toMatchObject([{ questID: doors!.ID, comment: 'Open' }])
  expect((await detail(ben, third)).clResponses).toMatchObject([{ questID: list.quests[1]!.ID, comment: 'Open' }])
  // This device still has the previous version of the checklist.
  const { changes } = await call(ben, 'tm2/checklists/respond', { ...onThird, questID: lights!.ID, state: 'done' })
  expect(changes.new).toMatchObject([{ questID: list.quests[0]!.ID }])

  // A checklist that was set for all later occurrences stays, even if files are added.
  const forAll = await attach(ann, { ...own.checklist, quests: [quest('Roof'), ...own.checklist.quests] }, next)
  await edit(ann, 'Late round', {
    editOptions: { ...next, editMode: 'future' },
    timeOptions: { ...timeOptions, start: `@${deadline}` },
    basicData: { ticket: forAll.ticket },
  })
  const { ticket: withPlan } = await call(ann, 'tasks/attachement/getTicket', {})
  await call(ann, 'tasks/attachement/addRef', { ticket: withPlan, role: 'attachement', item: { link: 'plan' } })
  await edit(ann, 'Late round', {
    editOptions: { taskID, dayID: third.dayID, editMode: 'onlyMe' },
    timeOptions: { ...timeOptions, start: `@${third.deadline}` },
    basicData: { ticket: withPlan },
  })
  expect((await listOf(third)).ID).toBe(forAll.checklist.ID)
})
