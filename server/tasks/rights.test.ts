/*
 * Checks who may read and change a task, first on `taskRights()` alone, then through calls to an
 * app that each scenario opens with `openTaskHotel()`. The scenarios usually let one user try
 * something and read the task back, often as another user. This second look is needed because a
 * forbidden change is often not refused: the call succeeds and only the forbidden part is dropped.
 */
import type { TaskEvent } from '../../api/tasks/tasks.ts'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { ann, ben, cem, dora, openTaskHotel, type Changes } from './fixture.ts'
import type { OccurrenceRow, TaskOptions } from './rows.ts'
import { taskRights, type TaskRelation, type TaskRights } from './rights.ts'

type Right = keyof TaskRights
/**
 * Mixes two columns of the row with options that are stored as JSON. The test separates them
 * again.
 */
type Entry = Partial<Pick<OccurrenceRow, 'list' | 'state'> & TaskOptions>

/**
 * Each case names only the relations that differ from this, so a new relation has to be added here
 * as false.
 */
const nobody: TaskRelation = {
  isAdmin: false,
  isCreater: false,
  isRecipient: false,
  isDispatcher: false,
  editsTemplate: false,
}
/**
 * In alphabetical order, as the test sorts the rights before comparing. 'park' and 'dispatch' are
 * missing, since they depend on the list and the state, even for an administrator.
 */
const manager: Right[] = ['close', 'comment', 'edit', 'manage', 'readResults']

// Each case has a name, the relations, the task and the complete list of rights, so a right too
// many fails as well as one too few. Unless a case says otherwise, the task is in the list 'tasks'
// and in progress.
test.for<[string, Partial<TaskRelation>, Entry, Right[]]>([
  ['a reader', {}, {}, ['comment', 'readResults']],
  ['a reader, when results are private', {}, { privateResult: true }, ['comment']],
  ['its creator', { isCreater: true }, { privateResult: true }, manager],
  ['an administrator', { isAdmin: true }, { privateResult: true }, manager],
  ['a recipient', { isRecipient: true }, {}, ['comment', 'readResults']],
  ['a recipient who may edit', { isRecipient: true }, { recipientEdit: true }, ['comment', 'edit', 'readResults']],
  [
    'a recipient, after lost property was returned',
    { isRecipient: true },
    { list: 'FOUND', state: 'done', recipientEdit: true },
    ['comment', 'readResults'],
  ],
  ['a reader, when recipients may edit', {}, { recipientEdit: true }, ['comment', 'readResults']],
  ['the recipient of a repair', { isRecipient: true }, { list: 'repair' }, ['comment', 'park', 'readResults']],
  [
    'the recipient of a completed repair',
    { isRecipient: true },
    { list: 'repair', state: 'done' },
    ['comment', 'readResults'],
  ],
  ['the reader of a repair', {}, { list: 'repair' }, ['comment', 'readResults']],
  ['an editor of the template', { editsTemplate: true }, { list: 'template' }, ['comment', 'edit', 'readResults']],
  [
    'the recipient in a template',
    { isRecipient: true },
    { list: 'template', recipientEdit: true },
    ['comment', 'readResults'],
  ],
  ['a dispatcher', { isDispatcher: true }, { state: 'inDispatch' }, ['comment', 'dispatch', 'edit', 'readResults']],
  ['a dispatcher, after dispatching', { isDispatcher: true }, {}, ['comment', 'readResults']],
])('rights on a task: %s', ([, standing, { list = 'tasks', state = 'inProgress', ...options }, expected]) => {
  // The options are passed as JSON text, as the row holds them.
  const rights = taskRights({ list, state, options: JSON.stringify(options) }, { ...nobody, ...standing })
  expect(
    Object.keys(rights)
      .filter(right => rights[right as Right])
      .sort(),
  ).toEqual(expected)
})

/**
 * Without `isPublic`, colleagues can't read the task, so access in these cases must come from a
 * role.
 */
const hidden: Changes = { basicData: { isPublic: 0 } }
const forDora: Changes = { ...hidden, recipients: { user: [dora] } }

// Each case has a name, whether dora can read the task, the changes to the task and the states of
// her membership. The external observer needs no hidden task, since the case before shows that
// external users can't read a public one either.
test.for<[string, boolean, Changes, string]>([
  ['a colleague', true, {}, ''],
  ['a colleague, if it is private', false, hidden, ''],
  ['its recipient', true, forDora, ''],
  ['its observer', true, { ...hidden, observers: { user: [dora] } }, ''],
  ['an external user', false, {}, 'external'],
  ['an external recipient', true, forDora, 'external'],
  ['an external observer', true, { observers: { user: [dora] } }, 'external'],
  ['a recipient who is locked out', false, forDora, 'external,noTasks'],
])(
  'details, lists, search, activities and exports agree on who can read a task: %s',
  async ([, expected, changes, states]) => {
    const { create, call, detail, titles, app } = await openTaskHotel()
    // `noTasks` is held back until the task exists and set afterwards. The last case thus starts
    // with 'external' and tests a recipient who is locked out later, not one who was never
    // accepted.
    app.db.run('UPDATE memberships SET states = ? WHERE userID = ?', states.replace(',noTasks', ''), dora)
    const task = await create('Pool party', changes)
    app.db.run('UPDATE memberships SET states = ? WHERE userID = ?', states, dora)

    const table = { type: '', quorlID: 1, cols: { title: true }, format: 'csv' }
    // Every way to reach the task is reduced to a yes or no for dora. A new way to read tasks
    // belongs here too.
    const places = {
      detail: !!(await detail(dora, task)),
      list: (await titles(dora, { filter: 'all' })).length > 0,
      ofColleague: (await titles(dora, { filter: 'all', userID: ann })).length > 0,
      single: (await titles(dora, { singleItem: 1, taskID: task.taskID, dayID: task.dayID })).length > 0,
      search: (await call(dora, 'sphinxSearch.json', { q: 'party', type: 9 })).results.length > 0,
      stream: (await call(dora, 'activities.json', {})).activities.length > 0,
      table: (await call(dora, 'tmExport/task2Export', table)).csv.includes('Pool'),
    }
    // Compares all places at once, so a failure shows by name which of them disagrees.
    expect(places).toEqual(Object.fromEntries(Object.keys(places).map(place => [place, expected])))
  },
)

const quests = [{ quest: 'Towels', questType: 'quest', response: 'none' } as const]
/**
 * A checklist is an attachment with its own role. The result is undefined if the task has none.
 */
const checklistOf = ({ attachements }: TaskEvent) => attachements.find(({ role }) => role === 'checklist')?.item

test('a user without edit rights cannot remove attachments from a task, or attach a checklist', async () => {
  const { attach, create, call, act, detail } = await openTaskHotel()
  const { ticket, checklist } = await attach(ann, { quests })
  const task = await create('Room 214', { basicData: { ticket } })
  // Ben can read the task and so knows the index of the file, which he needs for trying to remove
  // it.
  const [file] = (await detail(ben, task)).attachements
  const place = { taskID: task.taskID, dayID: task.dayID }

  const own = await call(ben, 'tasks/attachement/getTicket', { ...place, poolId: task.attachementPoolID })
  await call(ben, 'tasks/attachement/remove', { ticket: own.ticket, index: file!.index })
  // The removal above only concerns the ticket. It could reach the task when an action is sent
  // with that ticket, so the action must succeed while the attachment stays.
  expect((await act(ben, task, 'process', { ticket: own.ticket })).success).toBe(true)
  expect((await detail(ann, task)).attachements).toHaveLength(1)

  const { checklist: item } = await attach(ben, { quests })
  const reference = { ticket: own.ticket, role: 'checklist', hidden: true, item }
  const directlyAddTo = { type: 'TASK', ...place }
  // The second way skips the action and adds the reference directly to the task. This one is
  // refused openly.
  expect((await call(ben, 'tasks/attachement/addRef', { ...reference, directlyAddTo })).success).toBe(false)
  // The task must still have ann's checklist, not the one that ben made.
  expect(checklistOf(await detail(ann, task))).toMatchObject({ ID: checklist.ID })
})

test('the author of a checklist cannot change it on a task that they may no longer edit', async () => {
  const { attach, call, create, detail, edit } = await openTaskHotel()
  // Lets recipients edit, which is the only reason why ben can attach his checklist below.
  const stateOptions = { recipientEdit: 1 } as const
  const { taskID, dayID } = await create('Room 214', { stateOptions })
  const change = { editOptions: { taskID, dayID }, stateOptions }
  const { ticket, checklist } = await attach(ben, { quests })
  await edit(ben, 'Room 214', { ...change, basicData: { ticket } })
  // Makes dora the only recipient, which ends ben's right to edit. His checklist stays on the
  // task.
  await edit(ann, 'Room 214', { ...change, recipients: { user: [dora] } })

  const others = { quorlID: 1, copyList: false, quests: [{ ...quests[0], quest: 'Nothing' }] }
  // Ben is still the author of the checklist, but saving it would now change a task that he may
  // not edit. The reply isn't checked; what counts is that ann still sees 'Towels'.
  await call(ben, `tm2/checklists/save/${checklist.ID}`, others)
  expect(checklistOf(await detail(ann, { taskID, dayID }))).toMatchObject({ quests: [{ quest: 'Towels' }] })
})

test('a new task ignores recipients, checklists, types and locations that its author cannot access', async () => {
  const { attach, create, call, detail, app } = await openTaskHotel()
  // Cem's checklist belongs to quorl 2, while the task is created in quorl 1. Ben only refers to
  // it by its ID.
  const { checklist } = await attach(cem, { quests }, { quorlID: 2 })
  const { ticket } = await call(ben, 'tasks/attachement/getTicket', {})
  await call(ben, 'tasks/attachement/addRef', { ticket, role: 'checklist', hidden: true, item: { ID: checklist.ID } })
  // Both locations belong to quorl 2. 9 lies below 8, so the task asks for a nested one.
  const addNode =
    "INSERT INTO treeNodes (ID, tree, quorlID, parentID, name, createTime) VALUES (?, 'locations', 2, ?, ?, 1)"
  app.db.run(addNode, 8, null, 'Park')
  app.db.run(addNode, 9, 8, 'Safe')
  const dataTypeID = app.db.insert('dataTypes', { quorlID: 2, module: 'repair', name: 'Safe' })

  // Nothing here makes the call fail. Each value is checked for itself and dropped if it isn't
  // allowed; 9 is also no category, as it was added to the tree of locations.
  const task = await create('Curious', {
    basicData: { locationID: 9, categoryID: 9, templateID: 99 },
    dataTypeID,
    recipients: { user: [ben, cem], group: [2, 3] },
  })
  // Only cem and group 2 are removed; the other recipients of the same request stay.
  expect(task.realRecipients).toEqual({ user: [ben], group: [3] })
  // Names and IDs that were dropped are undefined, so nothing is left after filtering. A single
  // accepted value would appear in the failure.
  expect([task.locName, task.catName, task.dataTypeID, task.templateID].filter(Boolean)).toEqual([])
  const own = await call(ben, 'tasks2/edit', {
    editOptions: { taskID: 0 },
    basicData: { head: 'Mine', quorlID: 1, ticket },
    stateOptions: {},
    timeOptions: {},
    recipients: { user: [ben] },
  })
  // The task itself was created, only without the checklist from the ticket.
  expect(checklistOf(await detail(ben, own.event))).toBeUndefined()
})

test('a recipient with edit rights cannot make private results public', async () => {
  const { act, create, detail, edit } = await openTaskHotel()
  const stateOptions = { finishType: 'all', needsResult: 1, privateResult: 1, recipientEdit: 1 } as const
  const recipients = { user: [ben, dora] }
  const { taskID, dayID } = await create('Why were you away?', { stateOptions, recipients })
  // Dora answers while results are still private. The edit that follows must not reveal this
  // answer afterwards.
  await act(dora, { taskID, dayID }, 'do', { result: 'In hospital' })
  const open = { ...stateOptions, privateResult: 0 } as const
  // Combines the forbidden option with a new title, which ben may change. The title shows that the
  // edit was really saved and not refused as a whole.
  const change = { editOptions: { taskID, dayID }, stateOptions: open, recipients }
  expect((await edit(ben, 'Why?', change)).event.title).toBe('Why?')
  // Searches the whole record as text, so the answer is found in whatever field it might appear.
  expect(JSON.stringify(await detail(ben, { taskID, dayID }))).not.toContain('hospital')
})

test('editing a task cannot change what the user may not decide when creating one', async () => {
  const { create, edit, detail, titles, app } = await openTaskHotel()
  // Taken from everybody, so that ben has neither the right to assign tasks to others nor the one
  // to decide whether a task is public.
  app.db.run("DELETE FROM rights WHERE (module, action) IN (('tasks', 'createOther'), ('task', 'public'))")
  const stateOptions = { recipientEdit: 1 } as const
  const open = await create('Order flowers', { stateOptions, recipients: { user: [ben, dora] } })
  // Always addresses the existing task, while a case can still override other edit options, such
  // as the type.
  const change = (changes: Changes) => {
    const editOptions = { taskID: open.taskID, dayID: open.dayID, ...changes.editOptions }
    return edit(ben, 'Order roses', { stateOptions, ...changes, editOptions })
  }
  // Another type is refused as a whole, unlike the fields below, which are ignored.
  expect((await change({ editOptions: { type: 'REPAIR' } })).success).toBe(false)
  // The new title is saved, but the draft, the visibility and the removal of dora are not.
  const { event } = await change({ basicData: { isDraft: true, isPublic: 0 }, recipients: { user: [ben] } })
  expect(event).toMatchObject({ title: 'Order roses', isPublic: 1, realRecipients: { user: [ben, dora] } })
  // Dora would lose the task if it had become a draft or if she had been removed, so she looks at
  // it herself.
  expect((await detail(dora, open)).title).toBe('Order roses')
  expect(await titles(dora, { filter: 'forMe' })).toEqual(['Order roses'])

  // A draft can be saved without the permission to create tasks.
  app.db.run("DELETE FROM rights WHERE module = 'tasks'")
  // There is no `taskID`, so each call tries to create something new.
  const keep = async (type: string, isDraft: boolean) =>
    (await edit(ben, 'Order …', { editOptions: { type }, basicData: { isDraft } })).success
  // Only the draft of a template is accepted. Publishing the template needs the permission, and so
  // does an ordinary task, even as a draft.
  expect([await keep('TASK_TEMPLATE', true), await keep('TASK_TEMPLATE', false), await keep('TASK', true)]).toEqual([
    true,
    false,
    false,
  ])
})

test('a recipient with edit rights can reassign a walkthrough without the permission to create one', async () => {
  const { create, edit } = await openTaskHotel()
  // The walkthrough is not public, so ben can read it only as its recipient.
  const walk = { stateOptions: { recipientEdit: 1 }, basicData: { isPublic: 0 } } as const
  const { taskID, dayID } = await create('Look at the pool', {
    ...walk,
    editOptions: { type: 'WALK' },
    recipients: { user: [ben] },
  })
  const wish = { ...walk, editOptions: { type: 'WALK', taskID, dayID }, recipients: { user: [dora] } }
  // By passing the task on, ben gives up his own access. `isLost` reports this in the reply to his
  // successful edit.
  expect(await edit(ben, 'Look at the pool', wish)).toMatchObject({
    event: { realRecipients: { user: [dora] } },
    isLost: true,
  })
  // Without a `taskID`, the same type is a new walkthrough, which ben may not create. This shows
  // that the edit above didn't succeed through a general permission.
  expect((await edit(ben, 'Another one', { editOptions: { type: 'WALK' } })).success).toBe(false)
})

test('only the creator and its author can read a private result and its photos', async () => {
  const { create, act, call, detail } = await openTaskHotel()
  const task = await create('Count the safe', {
    stateOptions: { needsResult: true, privateResult: true },
    recipients: { user: [ben, dora] },
  })
  // A real JPEG of 9 by 9 pixels, so that the upload gets a valid picture.
  const picture = await sharp({ create: { width: 9, height: 9, channels: 3, background: '#c33' } })
    .jpeg()
    .toBuffer()
  const { ticket } = await call(ben, 'tasks/attachement/getTicket', { poolId: task.attachementPoolID })
  const baseMedia = [{ type: 'image', format: 'jpeg', baseData: picture.toString('base64'), hash: 1 }]
  const [file] = (await call(ben, 'tasks/attachement/uploadBase64', { ticket, baseMedia })).files
  // The ticket connects the uploaded photo with this result, so the photo follows the rules for
  // the result.
  await act(ben, task, 'do', { result: '<p>Ten thousand</p>', ticket })

  // Ann created the task, ben wrote the result, and dora is only another recipient.
  for (const [reader, mayRead] of [
    [ann, true],
    [ben, true],
    [dora, false],
  ] as const) {
    const { history, attachements } = await detail(reader, task)
    // The photo belongs to the entry in the history. It must not appear among the attachments of
    // the task, where no right to the result is checked.
    expect(attachements).toEqual([])
    // For dora the list is undefined, not empty, as `toHistoryRecord()` leaves out files together
    // with the text.
    expect(history[0]?.attachements?.map(({ ID }) => ID)).toEqual(mayRead ? [file.ID] : undefined)
    const { requestID } = await call(reader, 'attachements/zipped', { attachements: [file.ID] })
    // Knowing the ID of the file must not be enough to download it.
    expect(!!requestID).toBe(mayRead)
    const lists = [await call(reader, 'notifications/all', {}), await call(reader, 'activities.json', {})]
    // Only ann gets the text in notifications or activities. Ben may read his own result in the
    // task, but it isn't repeated to him in these lists.
    expect(JSON.stringify(lists).includes('thousand')).toBe(reader === ann)
  }
})
