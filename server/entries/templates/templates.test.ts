import type { EditTemplateRequest, TemplateRecord } from '../../../api/entries/templates.ts'
import { expect, test } from 'vitest'
import { addNode } from '../../core/org/trees.ts'
import { ann, ben, dora, openTaskHotel, type Changes } from '../../tasks/fixture.ts'

async function openTemplates() {
  const hotel = await openTaskHotel()
  const { call, edit, get, enter } = hotel
  const read = async (userID: number, path: string) => (await get(`/templates/${path}`, enter(userID))).json()

  /** Saves a form as a template or draft: first its content, then the record. */
  async function keep(userID: number, title: string, more: Partial<EditTemplateRequest> = {}, changes: Changes = {}) {
    const isDraft = !!more.isDraft
    const { event, error } = await edit(userID, title, {
      ...changes,
      editOptions: { type: 'TASK_TEMPLATE', ...changes.editOptions },
      basicData: { isDraft, ...changes.basicData },
    })
    if (!event) return { error }
    const record = { title, description: '', categoryID: 0, itemType: 'task', itemID: event.taskID, quorlID: 1 }
    return call(userID, 'templates/editTemplate_task', { ...record, ...more })
  }
  return {
    ...hotel,
    read,
    keep,
    titles: async (userID: number, filter = {}): Promise<string[]> =>
      (await call(userID, 'templates/tm.json', { quorlID: 1, ...filter })).templates.map(
        ({ title }: TemplateRecord) => title,
      ),
    drafts: async (userID: number) => (await read(userID, 'drafts.json')).drafts.task ?? [],
    mayRead: async (userID: number, { itemID }: TemplateRecord) =>
      (await get(`/tasks2/detail?taskID=${itemID}&dayID=0`, enter(userID))).json().success,
  }
}

test('templates are found by category and search terms, and the last used ones are listed', async () => {
  const { app, call, create, keep, read, titles } = await openTemplates()
  const node = { tree: 'template task', quorlID: 1, createTime: 1 } as const
  const root = addNode(app.db, { ...node, parentID: null, name: 'Seaview' })
  const wellness = addNode(app.db, { ...node, parentID: root, name: 'Wellness' })
  const pool = addNode(app.db, { ...node, parentID: wellness, name: 'Pool' })
  const options = { tmFields: { useRepeats: false }, daysAhead: 0 }
  const { template } = await keep(ann, 'Open the pool', { categoryID: pool, description: 'Café, first', options })
  expect(template).toMatchObject({ categoryID: pool, options, currentUserRights: { edit: true }, userRights: null })
  await keep(ann, 'Fire doors')
  await keep(ann, 'Äpfel')

  expect(await titles(ben)).toEqual(['Äpfel', 'Fire doors', 'Open the pool'])
  expect(await titles(ben, { templateCategoryID: root, count: 2, first: 1 })).toEqual(['Fire doors', 'Open the pool'])
  expect(await titles(ben, { templateCategoryID: wellness })).toEqual(['Open the pool'])
  expect(await titles(ben, { search: 'CAFE op' })).toEqual(['Open the pool'])
  expect(await titles(ben, { editMode: true })).toEqual([])

  await create('Open it', { basicData: { templateID: template.ID } })
  const used = async (userID: number) =>
    (await read(userID, 'recentlyUsed.json?type=task&quorlID=1')).recentlyUsed.map(({ ID }: TemplateRecord) => ID)
  expect([await used(ann), await used(ben)]).toEqual([[template.ID], []])

  expect((await call(ben, 'templates/deleteTemplate_tm', { templateID: template.ID })).success).toBe(false)
  expect((await call(ann, 'templates/deleteTemplate_tm', { templateID: template.ID })).success).toBe(true)
  expect([await titles(ann), await used(ann)]).toEqual([['Äpfel', 'Fire doors'], []])
  expect(app.db.get('SELECT 1 FROM tasks WHERE ID = ?', template.itemID)).toBeUndefined()
})

test('deleting a category moves its templates to the parent category', async () => {
  const { app, call, keep, titles } = await openTemplates()
  const node = { tree: 'template task', quorlID: 1, parentID: null, name: 'Seaview', createTime: 1 } as const
  const root = addNode(app.db, node)
  const add = async (userID: number, name: string, parentID: unknown) => {
    const { success } = await call(userID, 'templates/saveCategory_task', { name, parentID })
    return success && app.db.get<{ ID: number }>('SELECT ID FROM treeNodes WHERE name = ?', name)!.ID
  }
  expect(await add(ben, 'Spa', root)).toBe(false)
  const spa = await add(ann, 'Spa', root)
  const pool = await add(ann, 'Pool', spa)
  await keep(ann, 'Open the pool', { categoryID: pool })
  const remove = (userID: number) => call(userID, 'templates/deleteCategory_task', { categoryID: pool })
  expect([(await remove(ben)).success, (await remove(ann)).success]).toEqual([false, true])
  expect(await titles(ben, { templateCategoryID: spa })).toEqual(['Open the pool'])
})

test.for<[string, Partial<EditTemplateRequest>, { uses?: number[]; edits?: number[] }]>([
  ['everybody, which template authors may edit', {}, { uses: [ben, dora], edits: [dora] }],
  ['one user', { base: 'named', userRights: { [ben]: 'use' } }, { uses: [ben] }],
  ['a group that may edit it', { base: 'named', groupRights: { 3: 'edit' } }, { uses: [ben], edits: [ben] }],
  [
    'everybody, which one more user may edit',
    { userRights: { [ben]: 'edit' } },
    { uses: [ben, dora], edits: [ben, dora] },
  ],
  ['nobody, since it is a draft', { isDraft: true }, {}],
])('a template for %s', async ([, record, { uses = [], edits = [] }]) => {
  const { app, keep, mayRead, read } = await openTemplates()
  app.db.run("INSERT INTO groups (ID, quorlID, name) VALUES (4, 1, 'Office')")
  app.db.run('INSERT INTO groupMembers (groupID, userID) VALUES (4, ?)', dora)
  app.db.run("INSERT INTO rights (quorlID, groupID, module, action) VALUES (1, 4, 'tmTemplate', 'write')")
  const { template } = await keep(ann, 'Open the pool', record)
  const { ID: templateID, itemID } = template

  for (const userID of [ben, dora]) {
    const isUser = uses.includes(userID)
    expect((await read(userID, `get.json?templateID=${templateID}`)).success).toBe(isUser)
    expect(await mayRead(userID, template)).toBe(isUser)
    const changed = await keep(userID, 'Close it', { ...record, templateID }, { editOptions: { taskID: itemID } })
    expect(changed.template?.title).toBe(edits.includes(userID) ? 'Close it' : undefined)
  }
})

test('a follow-up template is shown only to users who may use it', async () => {
  const { call, create, detail, keep } = await openTemplates()
  const { template } = await keep(ann, 'Sweep', { base: 'named' })
  const { ID: templateID, itemID: taskID, title, itemType } = template
  const { ticket } = await call(ann, 'tasks/attachement/getTicket', {})
  const item = { ID: templateID, title, itemType }
  await call(ann, 'tasks/attachement/addRef', { ticket, role: 'template', hidden: true, item })
  const task = await create('Paint the door', { basicData: { ticket } })
  await keep(ann, 'Sweep up', { base: 'named', templateID }, { editOptions: { taskID } })

  const next = async (userID: number) => (await detail(userID, task)).attachements.map(file => file.title)
  expect([await next(ann), await next(ben)]).toEqual([['Sweep up'], []])
  await call(ann, 'templates/deleteTemplate_tm', { templateID })
  expect(await next(ann)).toEqual([])
})

test('a draft is available on other devices, and deleted together with its content', async () => {
  const { app, call, create, edit, drafts, keep, mayRead } = await openTemplates()
  const { taskID, dayID } = await create('Paint the door')
  const options = { isEdit: true, originalPostID: { taskID, dayID } }
  const { template } = await keep(ann, 'Paint the doors', { isDraft: true, title: '', options })
  expect(await drafts(ann)).toMatchObject([{ ID: template.ID, options, draft: { title: 'Paint the doors' } }])
  expect((await drafts(ann))[0].draft.originalLastChange).toBeUndefined()
  await edit(ann, 'Paint the gate', { editOptions: { taskID, dayID } })
  expect((await drafts(ann))[0].draft.originalLastChange).toBeGreaterThan(0)

  // Saving from another device replaces the content.
  const { template: next } = await keep(ann, 'Paint all', { isDraft: true, templateID: template.ID })
  expect([next.ID, next.itemID === template.itemID]).toEqual([template.ID, false])
  expect([await mayRead(ann, template), await mayRead(ann, next)]).toEqual([false, true])
  expect([await drafts(ben), await mayRead(ben, next)]).toEqual([[], false])

  expect((await call(ben, 'templates/deleteDraft', { templateID: next.ID })).success).toBe(false)
  expect((await call(ann, 'templates/deleteDraft', { templateID: next.ID })).success).toBe(true)
  expect([await drafts(ann), await mayRead(ann, next)]).toEqual([[], false])
  expect(app.db.all('SELECT title FROM taskDays JOIN taskVersions ON taskVersions.ID = versionID')).toHaveLength(1)
})

test('a template accepts only hidden entries that its author may change', async () => {
  const { app, call, create, keep } = await openTemplates()
  const { taskID } = await create('Work')
  const { template } = await keep(ann, 'Open the pool')
  const record = { title: 'Mine', description: '', itemType: 'task', quorlID: 1, isDraft: true }
  const name = async (userID: number, itemID: unknown) =>
    (await call(userID, 'templates/editTemplate_task', { ...record, itemID })).success
  expect([await name(ann, taskID), await name(ben, template.itemID)]).toEqual([false, false])
  expect((await keep(ben, 'For all')).error).toMatch('permission')

  const node = { tree: 'template task', quorlID: 1, parentID: null, name: 'Head office', createTime: 1 } as const
  const closed = addNode(app.db, { ...node, fields: { onlyAdmins: true } })
  app.db.run("INSERT INTO rights (quorlID, module, action) VALUES (1, 'tmTemplate', 'write')")
  expect((await keep(ben, 'For all', { categoryID: closed })).error).toMatch('permission to write')
  expect((await keep(ann, 'For all', { categoryID: closed })).success).toBe(true)

  const { ID: templateID, itemID } = template
  const restricted = await keep(ben, 'For us', { templateID, base: 'named' }, { editOptions: { taskID: itemID } })
  expect(restricted.template).toMatchObject({ title: 'For us', currentUserRights: { edit: true } })
})

test('users who edit the same entry are warned, but not blocked', async () => {
  const { app, call, create, get, enter, post } = await openTaskHotel()
  const { taskID, dayID } = await create('Paint the door', { stateOptions: { recipientEdit: 1 } })
  const form = { public: 2, title: 'Tap in 214', text: '<p>It drips</p>', quorlID: 1 }
  const { news } = (await post('/news/create', form, enter(ann))).json()

  for (const [lock, detail] of [
    [{ itemType: 'task', itemID: taskID, quorlID: 1 }, `tasks2/detail?taskID=${taskID}&dayID=${dayID}`],
    [{ itemType: 'news', itemID: news.ID, quorlID: 1 }, `news.json/${news.ID}`],
  ] as const) {
    const isLocked = async (userID: number) => (await get(`/${detail}`, enter(userID))).json().isLocked
    const send = (userID: number, word: string) => call(userID, `postWriteLock/${word}`, lock)
    expect((await send(ann, 'lock')).writeLock.ID).toBeGreaterThan(0)
    expect([await isLocked(ann), await isLocked(ben)]).toEqual([undefined, 1])
    expect((await send(dora, 'lock')).success).toBe(false)
    expect((await send(ben, 'unlock')).error).toBe('no locks found')
    expect(await isLocked(ben)).toBe(1)

    app.db.run('UPDATE editLocks SET time = time - 200')
    expect(await isLocked(ben)).toBeUndefined()
    expect((await send(ann, 'refreshLock')).writeLocks).toHaveLength(1)
    expect(await isLocked(ben)).toBe(1)
    expect((await send(ann, 'unlock')).deletedLocks).toHaveLength(1)
    expect(await isLocked(ben)).toBeUndefined()
  }
})
