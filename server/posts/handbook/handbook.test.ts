import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { processImage } from '../../core/pictures.ts'
import { unixNow } from '../../core/time/time.ts'
import { ann, ben, cem, dora, eli, fay, openHandbook } from './fixture.ts'

test('groups the languages of an article', async () => {
  const { categories, call, write, read } = await openHandbook()
  const english = await write(dora, 'Towels')
  const german = await write(dora, 'Handtücher', { lang: 'de_DE.utf8.stavora', langGroup: english })
  const secret = await write(ann, 'Ręczniki', {
    lang: 'pl_PL.utf8.stavora',
    category: categories.staff,
    base: { read: 2, edit: 2 },
  })
  const group = async (who: number, ID: number) => {
    const { langGroup, languageDuplicates } = await call(who, `article.json/${ID}/langGroup`)
    return [langGroup.map((one: { curentVersion: { title: string } }) => one.curentVersion.title), languageDuplicates]
  }
  expect(await group(fay, german)).toEqual([['Towels', 'Handtücher'], []])
  const add = (who: number, ID: number) => call(who, `article.json/${ID}/langGroup/add`, { langGroup: english })
  expect([(await add(fay, secret)).success, (await add(ann, secret)).success]).toEqual([false, true])
  await call(dora, `article.json/${german}/setLang`, { lang: 'en_US.utf8.stavora' })
  expect(await group(fay, english)).toEqual([['Towels', 'Handtücher', ''], ['en_US.utf8.stavora']])

  // The original article leaves the group, and starts another one.
  await call(dora, `article.json/${english}/remove`)
  const sheets = await write(dora, 'Towels again', { langGroup: (await read(dora, english)).article.langGroup })
  expect([await group(fay, german), await group(fay, sheets)]).toEqual([
    [['Handtücher', ''], []],
    [['Towels', 'Towels again'], ['en_US.utf8.stavora']],
  ])
  // The original article was deleted while somebody translated it.
  expect(await group(fay, await write(dora, 'Serviettes', { langGroup: 999 }))).toEqual([['Serviettes'], []])
})

test('an article whose title matches exactly is found first, however old it is', async () => {
  const { app, call, write } = await openHandbook()
  const ID = await write(dora, 'Towel')
  app.db.run('UPDATE articles SET createTime = 1, isPublished = isPublished WHERE ID = ?', ID)
  await write(dora, 'Towels of the pool')
  await write(dora, 'Laundry', { text: '<p>Two towels are missing</p>' })
  expect((await call(fay, 'sphinxSearch.json', { q: 'towel' })).results).toMatchObject([
    { ID },
    { headline: 'Towels of the pool' },
    { headline: 'Laundry' },
  ])
})

test('returns the tags in use, in their most frequent spelling', async () => {
  const { get, write } = await openHandbook()
  for (const tags of ['fire', 'FIRE, lift', 'FIRE']) await write(dora, 'Alarm', { tags })
  await write(ann, 'Plans', { tags: 'secret', base: { read: 2, edit: 2 } })
  expect((await get(fay, 'handbook/getTagCloud')).tagCloud).toEqual({ FIRE: 3, lift: 1 })
})

test('moves what the user may move, and returns the rest', async () => {
  const { categories, call, write } = await openHandbook()
  const [own, foreign] = [await write(dora, 'Mine'), await write(ann, 'Not mine', { base: { read: 5, edit: 2 } })]
  const { fire, kitchen, root } = categories
  const move = (who: number, keys: string[], destinationID: number) => {
    const items = keys.map(key => [key, key.replace(/\d+/, '')])
    return call(who, 'article/moveSelection', {
      itemsList: { ...Object.fromEntries(items), length: keys.length },
      destinationID,
    })
  }
  const { unsuccessfulEdits } = await move(dora, [`${own}article`, `${foreign}article`, `${fire}category`], kitchen)
  expect(unsuccessfulEdits).toMatchObject([{ curentVersion: { title: 'Not mine' } }, { name: 'Fire' }])
  expect((await move(ann, [`${own}article`, `${kitchen}category`], kitchen)).error).toMatch('inside itself')
  expect((await move(ann, [`${fire}category`], kitchen)).unsuccessfulEdits).toEqual([])
  // A form of the category that was opened before the move would undo it, so it is rejected.
  const form = { categoryID: fire, name: 'Fire', newParent: root, editVersion: 0 }
  expect(await call(ann, 'handbook/changeCategory', form)).toMatchObject({ success: false, isOwn: true })
  const names = async (categoryID: number, who = fay) =>
    (await call(who, 'handbook.json', { categoryID })).results.map(
      (one: { name?: string; curentVersion?: { title: string } }) => one.name ?? one.curentVersion?.title,
    )
  expect([await names(kitchen), await names(root)]).toEqual([
    ['Fire', 'Mine'],
    ['Kitchen', 'Not mine'],
  ])
  // Ben sees only his own article there.
  await move(ann, [`${await write(ben, 'Of Ben')}article`, `${foreign}article`], categories.staff)
  expect(await names(categories.staff, ben)).toEqual(['Of Ben'])

  // A form is also rejected if it contains the previous parent category, which was deleted in the meantime.
  const { editVersion } = await call(ann, 'handbook/changeCategory', { categoryID: fire, name: 'Fire' })
  await call(ann, 'handbook/deleteCategory', { categoryID: kitchen })
  const late = { ...form, newParent: kitchen, editVersion }
  expect(await call(ann, 'handbook/changeCategory', late)).toMatchObject({ success: false, isOwn: true })
})

test('sends an article by email, with its files', async () => {
  const { dataDir, call, enter, post, write, read } = await openHandbook()
  const { ticket } = await call(dora, 'article/attachement/getTicket', {})
  const baseMedia = [{ type: 'text', format: 'txt', baseData: Buffer.from('Plan').toString('base64'), hash: 1 }]
  await call(dora, 'article/attachement/uploadBase64', { ticket, baseMedia })
  const dot = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="2" height="2"/>')
  const picture = (await processImage(dot, one => one.png().toBuffer())).toString('base64')
  const { files } = await call(dora, 'article/attachement/uploadBase64', {
    ticket,
    baseMedia: [{ type: 'image', format: 'png', baseData: picture, hash: 2 }],
  })
  const ID = await write(dora, 'Fire plan', {
    ticket,
    text: `<p><a href="#!/tasks">Stairs</a> <img src="/uploads/f/a.png"><img src="/${files[0].fileName}"></p>`,
  })
  const other = await write(ann, 'Secret', { base: { read: 2, edit: 2 } })
  const file = (await read(dora, ID)).attachements[0]!.ID
  const form = {
    articleID: ID,
    title: 'Für Sie',
    text: 'As promised',
    emailAddresses: ['guest@mail.example'],
    attachements: [file],
  }
  const send = (who: number, fields: object) => call(who, 'article/sendAsEmail', { ...form, ...fields })
  const rejected = [
    await send(dora, { emailAddresses: ['guest@mail.example, all@mail.example'] }),
    await send(dora, { articleID: other }),
    await send(ann, { articleID: other }),
    await send(cem, {}),
  ]
  expect(rejected.map(({ success }) => success)).toEqual([false, false, false, false])
  // The second request is a retry after a lost response, which must not send another e-mail.
  const headers = { ...enter(dora), 'x-request-key': 'one' }
  const ask = async () => (await post('/article/sendAsEmail', form, headers)).json().success
  expect([await ask(), await ask()]).toEqual([true, true])
  const folder = join(dataDir, 'mail')
  const [mail, ...others] = readdirSync(folder).map(name => readFileSync(join(folder, name), 'utf8'))
  expect(others).toEqual([])
  expect(mail).toContain('To: guest@mail.example')
  expect(mail).toContain('UGxhbg==')
  expect(mail).not.toContain('uploads/')
  expect(mail).toMatch(/<img src=3D"cid:[\s\S]+<[\w.-]+\.png>/)
  expect(mail).toMatch(/http:[^"]+#!\/tasks"/)

  const addresses = (day: number) => Array.from({ length: 20 }, (_, at) => `guest${day}-${at}@mail.example`)
  const answers = []
  for (const day of [1, 2, 3, 4, 5]) answers.push((await send(dora, { emailAddresses: addresses(day) })).success)
  expect(answers).toEqual([true, true, true, true, false])
})

test("the content of drafts and templates isn't listed", async () => {
  const { call, get, read, form, change, write } = await openHandbook()
  // Fay may not write articles, but she may edit this one.
  const original = await write(dora, 'Sauna', { base: { read: 5, edit: 3 }, userRights: { edit: [fay] } })
  const { article } = await call(
    fay,
    'article/create',
    form('Sauna, half written', { type: 'TEMPLATE', isDraft: true }),
  )
  const record = { title: '', description: '', itemType: 'article', itemID: article.ID, quorlID: 1, isDraft: true }
  await call(fay, 'templates/editTemplate_article', { ...record, options: { isEdit: true, originalPostID: original } })
  await change(fay, article.ID, 'Sauna, nearly done')
  const drafts = async () => (await get(fay, 'templates/drafts.json')).drafts.article
  expect(await drafts()).toMatchObject([
    { draft: { title: 'Sauna, nearly done', originalLastChange: expect.any(Number) } },
  ])
  expect([(await read(ben, article.ID)).success, (await call(fay, 'article/create', form('Open'))).success]).toEqual([
    false,
    false,
  ])
  expect(
    (await call(fay, 'handbook.json', {})).results.filter((one: { itemType?: string }) => one.itemType),
  ).toHaveLength(1)
  await change(fay, original, 'Sauna, done')
  expect((await read(ben, original)).article.curentVersion.title).toBe('Sauna, done')
  await call(fay, 'templates/deleteDraft', { templateID: (await drafts())[0].ID })
  expect(await drafts()).toBeUndefined()
})

test('users named as editors of a category can write there without any other right, and nobody else can', async () => {
  const { categories, call, form } = await openHandbook()
  const { root, kitchen } = categories
  await call(ann, 'handbook/changeCategory', { name: 'Kitchen', categoryID: kitchen, editRights: { user: [fay] } })
  const writes = async (who: number, category: number) =>
    (await call(who, 'article/create', form('Soup', { category }))).success
  expect([await writes(fay, kitchen), await writes(fay, root)]).toEqual([true, false])
  expect([await writes(dora, kitchen), await writes(dora, root)]).toEqual([false, true])
})

test('a category loses its default template when that is deleted', async () => {
  const { categories, call, get, form } = await openHandbook()
  const { kitchen } = categories
  const { article } = await call(ann, 'article/create', { ...form('Recipe'), type: 'TEMPLATE' })
  const record = { title: 'Recipe', description: '', itemType: 'article', itemID: article.ID, quorlID: 1 }
  const templateID = (await call(ann, 'templates/editTemplate_article', record)).template.ID
  const choose = () =>
    call(ann, 'handbook/changeCategory', { categoryID: kitchen, name: 'Kitchen', defaultTemplateID: templateID })
  const defaultTemplate = async () => {
    const trees = (await get(ann, 'handbook/categories')).categories
    return trees[1].children.find(({ ID }: { ID: number }) => ID === kitchen).defaultTemplateID ?? null
  }

  await choose()
  expect(await defaultTemplate()).toBe(templateID)
  await call(ann, 'templates/deleteTemplate_article', { templateID })
  expect(await defaultTemplate()).toBeNull()
  // A form that was opened before the deletion still sends it.
  expect(await choose()).toMatchObject({ success: true })
  expect(await defaultTemplate()).toBeNull()
})

test('deleting an article needs approval where new versions do', async () => {
  const { categories, call, write, read } = await openHandbook()
  const ID = await write(ben, 'Exits', { category: categories.fire })
  await read(eli, ID)
  await call(eli, 'article/approveArticle', { articleID: ID, approval: true })
  expect((await call(ben, `article/delete/${ID}`)).articleDeleted).toBe(false)
  expect((await read(ben, ID)).article.trashUserID).toBe(ben)
  expect((await call(ben, `article.json/${ID}/deletionApproval`, { approval: true })).success).toBe(false)
  await call(ann, `article.json/${ID}/deletionApproval`, { approval: 'declineDeletion' })
  expect((await read(ben, ID)).article.trashUserID).toBeNull()
  await call(ben, `article/delete/${ID}`)
  expect((await call(ann, `article.json/${ID}/getDeletionApprovals`)).deletionApprovalCount).toBe(1)
  await call(ann, `article.json/${ID}/deletionApproval`, { approval: 'approveDeletion' })
  expect((await read(ben, ID)).success).toBe(false)
})

test('authors are notified of who has deleted their article', async () => {
  const { call, write } = await openHandbook()
  await call(ann, `article/delete/${await write(dora, 'Towels')}`)
  const { notifications } = await call(dora, 'notifications.json')
  expect(notifications).toMatchObject([{ itemTitle: 'Towels', headline: 'Deleted by Ann Lee' }])
})

test('users follow, mute and review articles, and are reminded of them', async () => {
  const { app, categories, call, get, read, write, change } = await openHandbook()
  const ID = await write(dora, 'Ice machine', { category: categories.kitchen, notify: ['everyone'], reviewInterval: 7 })
  const actionsByUser = () =>
    Object.fromEntries(
      [ann, ben, eli, fay].map(userID => [
        userID,
        app.db
          .all<{ action: string }>('SELECT action FROM notifications WHERE userID = ? ORDER BY ID', userID)
          .map(({ action }) => action)
          .join(' '),
      ]),
    )
  await call(eli, 'article/ignore', { id: ID })
  await call(fay, 'article/observe', { id: ID })
  // From now on only Ben is selected, and Fay is notified as a follower.
  await change(dora, ID, 'Ice machines', { notify: ['individualSelection'], recipients: [ben, cem], reviewInterval: 7 })
  await read(ben, ID)
  await call(dora, `article/remind/${ID}/`, { unreadID: [ann, ben, eli, cem] })
  expect(actionsByUser()).toEqual({
    [ann]: 'create remind',
    [ben]: 'create edit',
    // Reminders are also sent to users who have muted the article.
    [eli]: 'create remind',
    [fay]: 'create edit',
  })
  expect((await call(fay, `article/remind/${ID}/`, { unreadID: [ann] })).success).toBe(false)
  await call(eli, 'article/unignore', { id: ID })

  app.db.run('UPDATE articles SET reviewTime = 1')
  expect((await call(fay, 'article/updateReview', { articleID: ID })).success).toBe(false)
  await call(dora, 'article/updateReview', { articleID: ID })
  expect((await get(fay, `article.json/${ID}`)).article.reviewTime).toBeGreaterThan(unixNow())

  expect((await get(fay, `article.json/${ID}/rights`)).success).toBe(false)
  expect((await get(dora, `article.json/${ID}/rights`)).itemRights).toEqual({
    read: { all: true },
    edit: { user: [dora], group: [9] },
    delete: { user: [dora], group: [] },
  })
  expect((await call(fay, 'handbook/alwaysAllowedToRead', { quorlID: 1 })).minimumRead.user).toEqual([ann])
  expect((await call(fay, 'article/getAvailableLanguages')).languages.length).toBeGreaterThan(2)
  await call(ann, 'handbook/createCategory', { name: 'Bar', parentID: categories.kitchen })
  const { results } = await get(fay, `handbook.json?categoryID=${categories.kitchen}&sortFirst=articlesFirst`)
  expect(results).toMatchObject([{ curentVersion: { title: 'Ice machines' } }, { name: 'Bar', children: [] }])

  app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", dora)
  expect((await get(ben, `article.json/${ID}/rights`)).itemRights.delete).toEqual({ user: [], group: [] })
})
