import { expect, test } from 'vitest'
import { addNode } from '../../core/org/trees.ts'
import { openHotel } from '../../testing/fixture.ts'

/** Ann and Ben both manage Seaview. */
async function openOffice() {
  const hotel = await openHotel()
  const { db } = hotel.app
  db.run('INSERT INTO groupMembers (groupID, userID) VALUES (1, 2)')
  db.run(`UPDATE quorls SET products = '["tasks2", "repairTool", "calendar2", "news", "handovers", "ideas", "handbook",
    "assets", "ppm"]'`)
  db.run("INSERT INTO calendars (ID, quorlID, name, color) VALUES (1, 1, 'House', '#0b6b62')")
  const node = (tree: 'handbookCats' | 'assetTypes', parentID: number | null, name: string) =>
    addNode(db, { tree, quorlID: 1, parentID, name, createTime: 1 })
  node('handbookCats', null, 'Seaview')
  const assetTypeID = node('assetTypes', node('assetTypes', null, 'Seaview'), 'Boilers')
  const [ann, ben] = [hotel.enter(1), hotel.enter(2)]

  const post = { public: 2, text: '<p>x</p>', quorlID: 1, recipients: [1] }
  const onDay = (type: string | undefined, ID: number, title: string) => ({
    editOptions: { taskID: ID, type },
    stateOptions: {},
    basicData: { head: title, quorlID: 1, calendarID: 1, isPublic: 1 },
    timeOptions: { start: '@1900000000', end: '@1900003600' },
    recipients: { user: [1] },
  })
  const saves: Record<string, (ID: number, title: string) => [path: string, body: object]> = {
    news: (ID, title) => [ID ? `news/change/${ID}` : 'news/create', { ...post, title }],
    handover: (ID, title) => [ID ? `handover/change/${ID}` : 'handover/create', { ...post, title }],
    idea: (ID, title) => ['ideas/save', { ...post, title, ideaID: ID || null }],
    article: (ID, title) => [ID ? `article/change/${ID}` : 'article/create', { ...post, title, newVersion: true }],
    task: (ID, title) => ['tasks2/edit', onDay('TASK', ID, title)],
    repair: (ID, title) => ['tasks2/edit', onDay('REPAIR', ID, title)],
    calendar: (ID, title) => ['calendar2/edit', onDay(undefined, ID, title)],
    asset: (assetID, name) => [
      'assetManagement/save',
      { basicData: { name }, status: ['inUse'], assetTypeID, quorlID: 1, assetID },
    ],
  }
  return {
    ...hotel,
    ann,
    ben,
    async save(who: object, kind: string, ID: number, title: string, more: object = {}, key?: string) {
      const [path, body] = saves[kind]!(ID, title)
      const reply = await hotel.post(`/${path}`, { ...body, ...more }, { ...who, ...(key && { 'x-request-key': key }) })
      return { status: reply.statusCode, ...reply.json() }
    },
    /** Opens the form of an entry, and returns the version that it edits. */
    async open(kind: string, ID: number): Promise<{ editVersion: number }> {
      const paths: Record<string, string> = { idea: 'ideas.json', article: 'article.json' }
      const reply =
        kind === 'asset'
          ? await hotel.post('/assetManagement/detail', { assetID: ID }, ann)
          : ['task', 'repair', 'calendar'].includes(kind)
            ? await hotel.post(`/${kind === 'calendar' ? 'calendar2' : 'tasks2'}/detail`, { taskID: ID }, ann)
            : await hotel.get(`/${paths[kind] ?? `${kind}.json`}/${ID}`, ann)
      const { editVersion } = reply.json()
      return { editVersion }
    },
  }
}

test.each(['news', 'handover', 'idea', 'article', 'task', 'repair', 'calendar', 'asset'])(
  'rejects a form that was opened before a colleague changed the entry: %s',
  async kind => {
    const { ann, ben, save, open } = await openOffice()
    const made = await save(ann, kind, 0, 'Pool')
    const { ID, taskID = ID } = made[kind] ?? made.event
    const opened = await open(kind, taskID)
    expect(opened.editVersion).toBeTypeOf('number')
    expect(await save(ann, kind, taskID, 'Pool is closed', opened, 'form')).toMatchObject({ success: true })
    expect(await save(ben, kind, taskID, 'Pool is cold', opened)).toMatchObject({ status: 409, changedBy: ['Ann Lee'] })

    // Saves with the same key are retries after a lost response: they succeed, even if the text was edited meanwhile.
    expect(await save(ann, kind, taskID, 'Pool is closed', opened, 'form')).toMatchObject({ success: true })
    expect(await save(ann, kind, taskID, 'Pool is shut', opened, 'form')).toMatchObject({ success: true })
    // The request comes from another form of the same account, for instance on a shared computer.
    expect(await save(ann, kind, taskID, 'Pool is open', opened, 'other form')).toMatchObject({ status: 409 })

    expect(await save(ben, kind, taskID, 'Pool is cold', await open(kind, taskID))).toMatchObject({ success: true })
    expect(await save(ann, kind, taskID, 'Pool is warm')).toMatchObject({ success: true })
  },
)

test.each<[string, change: string, body: (ID: number) => object]>([
  ['task', 'tasks2/includeInAnalytics', taskID => ({ taskID, includeInAnalytics: true })],
  ['article', 'article.json/ID/setLang', () => ({ lang: 'de_DE.utf8.stavora' })],
  ['article', 'article/moveSelection', ID => ({ itemsList: { [`${ID}article`]: {} }, destinationID: 1 })],
  [
    'asset',
    'assetManagement/save',
    ID => ({ basicData: { name: 'New' }, status: ['inUse'], assetTypeID: 3, quorlID: 1, replacedAssetID: ID }),
  ],
])('changes that are made without a form make open forms outdated: %s, %s', async (kind, change, body) => {
  const { ann, ben, post, save, open } = await openOffice()
  const made = await save(ann, kind, 0, 'Pool')
  const { ID, taskID = ID } = made[kind] ?? made.event
  const opened = await open(kind, taskID)
  expect((await post(`/${change.replace('ID', taskID)}`, body(taskID), ann)).json()).toMatchObject({ success: true })
  expect(await save(ben, kind, taskID, 'Pool is cold', opened)).toMatchObject({ status: 409, changedBy: ['Ann Lee'] })
})

test('rejects outdated forms of templates, and outdated drafts of the same user', async () => {
  const { app, ann, ben, post, save, open } = await openOffice()
  const editOptions = { taskID: 0, type: 'TASK_TEMPLATE' }
  const { taskID } = (await save(ann, 'task', 0, 'Pool', { editOptions })).event
  const content = { editOptions: { taskID, type: 'TASK_TEMPLATE' } }
  const draft = await open('task', taskID)
  const { editVersion } = await save(ann, 'task', taskID, 'Pool 1', { ...content, ...draft })
  expect(await save(ann, 'task', taskID, 'Pool 2', { ...content, ...draft })).toMatchObject({
    status: 409,
    isOwn: true,
  })
  expect(await save(ann, 'task', taskID, 'Pool 2', { ...content, editVersion })).toMatchObject({ success: true })

  const settings = { title: 'Pool', description: '', itemType: 'TASK', itemID: taskID, quorlID: 1 }
  expect((await post('/templates/editTemplate_task', settings, ann)).json()).toMatchObject({ success: true })
  const opened = await open('task', taskID)
  expect(await save(ann, 'task', taskID, 'Pool 3', { ...content, ...opened })).toMatchObject({ success: true })
  expect(await save(ben, 'task', taskID, 'Pool 4', { ...content, ...opened })).toMatchObject({ status: 409 })
  expect(app.db.get('SELECT title FROM taskVersions WHERE title LIKE ?', 'Pool%')).toEqual({ title: 'Pool 3' })
})

test('a category can be changed repeatedly, but not over the change of a colleague', async () => {
  const { ann, ben, post } = await openOffice()
  const change = async (who: typeof ann, name: string, editVersion: number) =>
    (await post('/handbook/changeCategory', { categoryID: 1, name, editVersion }, who)).json()
  const { editVersion } = await change(ann, 'Harbour', 0)
  expect(await change(ben, 'Beach', 0)).toMatchObject({ changedBy: ['Ann Lee'] })
  expect(await change(ann, 'Harbour view', editVersion)).toMatchObject({ success: true })
})

test.each(['news', 'article', 'task', 'calendar'])(
  "sending an entry deletes its draft, which can't be sent a second time: %s",
  async kind => {
    const { app, ann, post, save } = await openOffice()
    const hidden = {
      type: 'TEMPLATE',
      isDraft: true,
      editOptions: { taskID: 0, type: kind === 'calendar' ? 'CALENDAR_TEMPLATE' : 'TASK_TEMPLATE' },
    }
    async function keepDraft(more = {}) {
      const made = await save(ann, kind, 0, 'Pool', { ...hidden, ...more })
      const { ID, taskID: itemID = ID } = made[kind] ?? made.event
      const record = { title: '', description: '', itemType: kind, itemID, quorlID: 1, isDraft: true }
      const { template } = (await post(`/templates/editTemplate_${kind}`, record, ann)).json()
      return { draftID: template.ID, draftVersion: made.editVersion, itemID }
    }
    const drafts = () => app.db.all('SELECT ID FROM templates WHERE isDraft = 1').length

    // The file stays in the open form, even though the draft is deleted.
    const { ticket } = (await post('/news/attachement/getTicket', {}, ann)).json()
    await post('/news/attachement/addRef', { ticket, role: 'attachement', item: { link: 'plan' } }, ann)
    const basicData = { head: 'Pool', quorlID: 1, calendarID: 1, isPublic: 1, ticket }
    const { draftID: templateID } = await keepDraft({ ticket, basicData })
    await post('/templates/deleteDraft', { templateID }, ann)

    const sent = { ...(await keepDraft({ ticket, basicData })), ticket, basicData }
    expect(await save(ann, kind, 0, 'Pool', sent)).toMatchObject({ success: true })
    expect(drafts()).toBe(0)
    // The file was moved to the entry, since nothing else contains it.
    expect(app.db.all("SELECT poolID > 0 AS isKept FROM attachments WHERE item LIKE '%plan%'")).toEqual([{ isKept: 1 }])
    expect(await save(ann, kind, 0, 'Pool is open', sent)).toMatchObject({ status: 409, isDraftGone: true })

    // The draft was changed on another device before this form was sent.
    const other = await keepDraft()
    await save(ann, kind, other.itemID, 'Pool and sauna', {
      ...hidden,
      editOptions: { ...hidden.editOptions, taskID: other.itemID },
    })
    expect(await save(ann, kind, 0, 'Pool', other)).toMatchObject({ success: true })
    await post('/templates/deleteDraft', { ...other, templateID: other.draftID }, ann)
    expect(drafts()).toBe(1)

    // The change came from this device, but the response got lost.
    app.db.run("UPDATE entryEdits SET requestKey = 'own' WHERE entryID = ?", other.itemID)
    expect(await save(ann, kind, 0, 'Pool', { ...other, draftKey: 'own' })).toMatchObject({ success: true })
    expect(drafts()).toBe(0)
  },
)
