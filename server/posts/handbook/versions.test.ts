import type { ArticleVersion, ListedArticle, VersionNumber } from '../../../api/posts/articles.ts'
import { expect, test } from 'vitest'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { addFile, poolFor } from '../../entries/files/attachments.ts'
import { ann, ben, cem, dora, eli, fay, openHandbook } from './fixture.ts'
import { maintainHandbook } from './maintainHandbook.ts'

test('a version is published after two approvals, and is never overwritten', async () => {
  const { app, categories, call, get, write, change, read } = await openHandbook()
  const ID = await write(dora, 'Alarm', { category: categories.fire, notify: ['everyone'] })
  const decide = (who: number, approval: boolean, infoText?: string) =>
    call(who, 'article/approveArticle', { articleID: ID, approval, infoText })
  const titles = async (who: number) => {
    const { article, success } = await read(who, ID)
    return success && [article.curentVersion.title, article.pendingVersion?.title ?? null]
  }
  const actionsFor = (userID: number) =>
    app.db
      .all<{ action: string }>('SELECT action FROM notifications WHERE userID = ? ORDER BY ID', userID)
      .map(one => one.action)

  expect([await titles(fay), await titles(eli)]).toEqual([false, ['Alarm', 'Alarm']])
  expect([actionsFor(ben), actionsFor(eli), actionsFor(fay)]).toEqual([['submit'], ['submit'], []])
  expect((await decide(dora, true)).success).toBe(false)
  // The article was loaded in the background, so Ben hasn't read it yet.
  await get(ben, `article.json/${ID}?background=true`)
  expect((await decide(ben, true)).error).toMatch('read it again')
  expect((await decide(ben, false, 'No')).error).toMatch('read it again')
  await read(ben, ID)
  await decide(ben, true)
  await decide(ben, true)
  expect(await titles(fay)).toBe(false)
  app.db.run('UPDATE articleVersions SET createTime = 1')
  await decide(eli, true)
  expect([await titles(fay), actionsFor(fay)]).toEqual([['Alarm', null], ['create']])
  // The version is dated from its approval, since nobody could read it before.
  expect((await read(fay, ID)).article.curentVersion.createTime).toBeGreaterThan(unixNow() - secondsPerDay)

  // Ben is an approver, so his own version needs only one more approval.
  await change(ben, ID, 'Alarm, calmly')
  expect([await titles(fay), await titles(dora), await titles(eli)]).toEqual([
    ['Alarm', null],
    ['Alarm', null],
    ['Alarm', 'Alarm, calmly'],
  ])
  expect((await change(dora, ID, 'Alarm at night')).error).toMatch('waiting for approval')
  await decide(eli, false, '<p>Nobody is calm<script>1</script></p>')
  expect((await read(ben, ID)).feedback).toMatchObject({ createrID: eli, text: '<p>Nobody is calm</p>' })
  expect((await read(fay, ID)).feedback).toBeNull()
  // The edited version is pending again, and needs as many approvals.
  await change(ben, ID, 'Alarm, quickly')
  await read(eli, ID)
  await decide(eli, true)
  expect(await titles(fay)).toEqual(['Alarm, quickly', null])

  const { versions } = await call(fay, `article/getArticleVersions/${ID}`, { versionNumber: 1, withText: true })
  expect(versions).toMatchObject([{ version: 1, title: 'Alarm', text: '<p>Alarm</p>' }])
  const { versionComparison } = await call(fay, `article/showArticleVersionComparison/${ID}`, {
    versionA: 2,
    versionB: 1,
  })
  expect(versionComparison).toMatchObject({ title: 'Alarm<ins>, quickly</ins>', files: [] })
})

test('an approver who edits a pending version creates another one, and the text of its author stays', async () => {
  const { app, categories, call, write, change, read } = await openHandbook()
  const ID = await write(dora, 'Alarm', { category: categories.fire })
  app.db.run('UPDATE notifications SET timestamp = timestamp - 60')
  await read(ben, ID)
  await change(ben, ID, 'Alarm!')
  const versions = async (who: number) =>
    (await call(who, `article/getArticleVersions/${ID}`, { versionNumber: null, withText: false })).versions.map(
      (one: ArticleVersion) => [one.title, one.createrID, one.approval],
    )
  expect(await versions(eli)).toEqual([
    ['Alarm!', ben, 'pending'],
    ['Alarm', dora, 'declined'],
  ])
  const requestedUsers = () =>
    app.db.all("SELECT userID FROM notifications WHERE action = 'submit' AND isOpen = 1 ORDER BY userID")
  expect(requestedUsers()).toEqual([{ userID: eli }])
  const discard = (who: number) => call(who, 'article/finallyDeclineArticle', { articleID: ID })
  expect(await discard(ben)).toEqual({ success: true })
  expect(requestedUsers()).toEqual([{ userID: ben }, { userID: eli }])
  expect((await read(dora, ID)).article.pendingVersion).toMatchObject({
    title: 'Alarm',
    createrID: dora,
    approval: 'pending',
  })

  await change(ben, ID, 'Alarm, calmly')
  await read(eli, ID)
  await call(eli, 'article/approveArticle', { articleID: ID, approval: true })
  expect((await read(fay, ID)).article.curentVersion).toMatchObject({ title: 'Alarm, calmly', createrID: ben })
  expect([await versions(fay), await versions(dora)]).toEqual([
    [['Alarm, calmly', ben, 'approved']],
    [
      ['Alarm', dora, 'declined'],
      ['Alarm, calmly', ben, 'approved'],
    ],
  ])
  expect(app.db.all('SELECT DISTINCT action FROM notifications WHERE userID = ?', dora)).toContainEqual({
    action: 'edit',
  })

  // If a change is discarded, the previous pending version also returns in an article that is published already.
  await change(dora, ID, 'Alarm at night')
  await change(ben, ID, 'Alarm by night')
  await discard(ben)
  const { curentVersion, pendingVersion } = (await read(dora, ID)).article
  expect([curentVersion.title, pendingVersion?.title]).toEqual(['Alarm, calmly', 'Alarm at night'])
  await discard(dora)
  expect((await read(dora, ID)).article.pendingVersion).toBeNull()

  // Ben read the previous version while it was still pending. He hasn't read this one, so it is new to him.
  await change(dora, ID, 'Alarm, slowly')
  for (const who of [ann, eli]) {
    await read(who, ID)
    await call(who, 'article/approveArticle', { articleID: ID, approval: true })
  }
  expect((await read(ben, ID)).article.new).toBe('1')
})

test('an approver who has declined a change continues with the published version', async () => {
  const { app, categories, call, write, change, read } = await openHandbook()
  const rule = { approvalSetting: 1, approvalBy: { user: [ben], group: [] }, approveCount: 1 }
  await call(ann, 'handbook/changeCategory', { categoryID: categories.fire, name: 'Fire', ...rule })
  const ID = await write(ben, 'Alarm', { category: categories.fire })
  await change(dora, ID, 'Alarm at night')
  await read(ben, ID)
  await call(ben, 'article/approveArticle', { articleID: ID, approval: false })
  await change(ben, ID, 'Alarm!', { newVersion: false })
  expect((await read(fay, ID)).article.curentVersion).toMatchObject({ title: 'Alarm!', version: 1 })
  await change(ben, ID, 'Alarm!!')
  expect((await read(dora, ID)).article).toMatchObject({
    curentVersion: { title: 'Alarm!!', version: 2 },
    pendingVersion: { title: 'Alarm at night', approval: 'declined' },
  })
  // The author of the declined version continues with the published one, too. The declined text stays.
  app.db.run("UPDATE articleVersions SET createTime = 1 WHERE approval = 'declined'")
  await change(dora, ID, 'Alarm, slowly')
  const waiting = "SELECT title FROM articleVersions WHERE approval != 'approved' ORDER BY ID"
  expect(app.db.all(waiting)).toEqual([{ title: 'Alarm at night' }, { title: 'Alarm, slowly' }])
})

test('pending versions follow the current rules and approvers', async () => {
  const { app, categories, call, get, form, write, change, read } = await openHandbook()
  const { db } = app
  const leave = (userID: number) => db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", userID)
  const requestedUsers = (action: string, entryID: number) => {
    maintainHandbook(db)
    maintainHandbook(db)
    return db
      .all<{ userID: number }>(
        'SELECT userID FROM notifications WHERE action = ? AND entryID = ? AND isOpen = 1 ORDER BY ID',
        action,
        entryID,
      )
      .map(({ userID }) => userID)
  }
  const rule = (approveCount: number, user: number[]) =>
    call(ann, 'handbook/changeCategory', {
      categoryID: categories.fire,
      name: 'Fire',
      approvalSetting: 1,
      approvalBy: { user, group: [] },
      approveCount,
    })

  const alarm = await write(dora, 'Alarm', { category: categories.fire, notify: ['everyone'] })
  await read(ben, alarm)
  await call(ben, 'article/approveArticle', { articleID: alarm, approval: true })
  expect([requestedUsers('submit', alarm), (await read(fay, alarm)).success]).toEqual([[eli], false])
  await rule(1, [ben, eli])
  expect([requestedUsers('submit', alarm), requestedUsers('create', alarm)]).toEqual([[], [ann, eli, fay]])
  expect((await read(fay, alarm)).article.curentVersion.title).toBe('Alarm')

  db.run('UPDATE notifications SET timestamp = ?', unixNow() - secondsPerDay)
  const { editVersion } = await get(fay, `article.json/${alarm}`)
  await change(dora, alarm, 'Alarm!')
  await rule(1, [eli])
  leave(eli)
  expect(requestedUsers('submit', alarm)).toEqual([ben, eli, ann])
  await call(ann, 'article/moveSelection', {
    itemsList: { [`${alarm}article`]: true },
    destinationID: categories.kitchen,
  })
  expect((await change(ben, alarm, 'Alarm, calmly')).error).toMatch('waiting for approval')
  expect(requestedUsers('submit', alarm)).toEqual([])
  expect((await read(fay, alarm)).article.curentVersion.title).toBe('Alarm!')
  // No approval was needed any more, so nobody is named as an approver.
  expect(db.all("SELECT DISTINCT createrID FROM notifications WHERE action = 'approve'")).toEqual([{ createrID: ben }])
  const late = { ...form('Alarm?'), newVersion: true, editVersion }
  expect((await call(dora, `article/change/${alarm}`, late)).success).toBe(false)

  db.run('UPDATE articles SET reviewTime = ?', unixNow() - secondsPerDay)
  expect(requestedUsers('review', alarm)).toEqual([dora])
  leave(dora)
  expect(requestedUsers('review', alarm)).toEqual([ann])
  // Ben has only corrected a word, so he isn't responsible alone: the next review is requested from Ann, too.
  await change(ben, alarm, 'Alarm.')
  expect(requestedUsers('review', alarm)).toEqual([])
  db.run('UPDATE articles SET reviewTime = ?, isReviewTold = 0', unixNow())
  db.run('UPDATE notifications SET timestamp = 1')
  expect(requestedUsers('review', alarm)).toEqual([ann, ben])
  await call(ben, 'article/updateReview', { articleID: alarm })
  expect(requestedUsers('review', alarm)).toEqual([])
})

test("files of an approved version can't be renamed", async () => {
  const { app, categories, call, write, read } = await openHandbook()
  const ID = await write(dora, 'Alarm', { category: categories.fire })
  const [version] = app.db.all<{ ID: number }>('SELECT ID FROM articleVersions')
  const poolID = poolFor(app.db, { kind: 'article', ID, dayID: 0 }, `version/${version!.ID}`)
  const file = addFile(app.db, { poolID, title: 'Ways out.pdf' })
  const rename = async () => (await call(dora, 'attachements/rename', { attachementID: file.ID, name: 'B' })).success
  expect(await rename()).toBe(true)
  for (const who of [ben, eli]) {
    await read(who, ID)
    await call(who, 'article/approveArticle', { articleID: ID, approval: true })
  }
  expect(await rename()).toBe(false)
})

test('a requested deletion needs as many approvals as it would now', async () => {
  const { app, categories, call, write, read } = await openHandbook()
  const ID = await write(dora, 'Alarm', { category: categories.fire })
  for (const who of [ben, eli]) {
    await read(who, ID)
    await call(who, 'article/approveArticle', { articleID: ID, approval: true })
  }
  await call(dora, `article/delete/${ID}`)
  maintainHandbook(app.db)
  expect((await read(fay, ID)).success).toBe(true)
  const itemsList = { [`${ID}article`]: true }
  await call(ann, 'article/moveSelection', { itemsList, destinationID: categories.kitchen })
  maintainHandbook(app.db)
  expect((await read(fay, ID)).success).toBe(false)
})

test.each([
  ['has left', ["UPDATE memberships SET isActivated = '0' WHERE userID IN (2, 5)"]],
  ['may no longer approve', ['DELETE FROM groupMembers WHERE userID = 5', 'DELETE FROM handbookRights']],
])("approvals of a user who %s don't count", async (_how, statements) => {
  const { app, categories, call, write, change, read } = await openHandbook()
  const { db } = app
  db.run(
    'INSERT INTO groupMembers (userID, groupID) SELECT ?, ID FROM groups WHERE quorlID = 1 AND name = ?',
    eli,
    'Admin',
  )
  const fire = { category: categories.fire }
  const [unwanted, changed] = [await write(ben, 'Ways out', fire), await write(ben, 'Alarm', fire)]
  for (const ID of [unwanted, changed]) {
    await read(eli, ID)
    await call(eli, 'article/approveArticle', { articleID: ID, approval: true })
  }
  await call(eli, `article/delete/${unwanted}`)
  await change(eli, changed, 'Stay in bed', fire)
  for (const one of statements) db.run(one)
  maintainHandbook(db)
  expect((await read(ann, changed)).article.pendingVersion?.approvals).toEqual([])
  const titleOf = async (ID: number) => (await read(fay, ID)).article?.curentVersion.title
  expect([await titleOf(unwanted), await titleOf(changed)]).toEqual(['Ways out', 'Alarm'])
})

test('a file that a colleague has removed stays if the text of an older form still shows it', async () => {
  const { call, write, change, read } = await openHandbook()
  const openForm = async (who: number, poolId?: unknown) =>
    (await call(who, 'article/attachement/getTicket', { poolId })).ticket
  const ticket = await openForm(dora)
  const baseMedia = [{ type: 'text', format: 'txt', baseData: Buffer.from('plan').toString('base64'), hash: 1 }]
  const { files } = await call(dora, 'article/attachement/uploadBase64', { ticket, baseMedia })
  const text = `<p><img src="/${files[0].fileName}"></p>`
  const ID = await write(dora, 'Stairs', { ticket, text })
  const version = async () => (await read(dora, ID)).article.curentVersion
  const { attachementPoolID, attachements } = await version()
  const anns = await openForm(ann, attachementPoolID)
  await call(ann, 'article/attachement/remove', { ticket: anns, index: attachements[0]!.index })
  await change(ann, ID, 'Stairs', { ticket: anns })
  expect((await version()).attachements).toEqual([])
  await change(dora, ID, 'Stairs', { text })
  expect((await version()).attachements).toMatchObject([{ fileName: files[0].fileName }])

  // New files come after the previous ones.
  const doras = await openForm(dora, (await version()).attachementPoolID)
  const item = { link: 'plan' }
  await call(dora, 'article/attachement/addRef', { ticket: doras, role: 'attachement', item })
  await change(dora, ID, 'Stairs', { text, ticket: doras })
  expect((await version()).attachements).toMatchObject([{ fileName: files[0].fileName }, { item }])
})

test('pending changes are hidden from all others, on every route', async () => {
  const { app, categories, call, get, post, enter, write, change, read } = await openHandbook()
  const { ticket } = await call(dora, 'article/attachement/getTicket', {})
  const baseMedia = [{ type: 'text', format: 'txt', baseData: Buffer.from('secret').toString('base64'), hash: 1 }]
  const { files } = await call(dora, 'article/attachement/uploadBase64', { ticket, baseMedia })
  const known = await write(ann, 'Stairs', { category: categories.kitchen, notify: ['everyone'] })
  await call(ann, 'handbook/changeCategory', {
    categoryID: categories.kitchen,
    name: 'Kitchen',
    approvalSetting: 1,
    approvalBy: { user: [ben], group: [] },
  })
  const secret = { text: '<p>secret</p>', tags: 'secret', comments: 'secret', ticket }
  await change(dora, known, 'secret stairs', secret)
  const hidden = await write(dora, 'secret lift', { ...secret, category: categories.fire })
  const own = await read(dora, known)
  const poolID = own.article.pendingVersion!.attachementPoolID
  const compared = await call(dora, `article/showArticleVersionComparison/${known}`, { versionA: 1, versionB: 2 })
  expect(compared.versionComparison).toMatchObject({
    tags: '<ins>secret</ins>',
    files: [{ title: files[0].title, isNew: true }],
  })

  const routes: [path: string, body?: object][] = [
    [`article.json/${known}`],
    [`article.json/${hidden}`],
    [`handbook.json?categoryID=${categories.kitchen}`],
    [`handbook.json?categoryID=${categories.fire}`],
    ['handbook/getTagCloud'],
    [`handbook.json?singleItem=1&ID=${hidden}`],
    ['sphinxSearch.json', { q: 'secret' }],
    ['sphinxSearch.json', { q: 'secret', type: 13 }],
    [`article/getArticleVersions/${known}`, { versionNumber: null, withText: true, onlyNewVersions: false }],
    [`article/getArticleVersions/${known}`, { versionNumber: 2, withText: true }],
    [`article/showArticleVersionComparison/${known}`, { versionA: 1, versionB: 2 }],
    [`article/getArticleVersionRead/${known}`, { versionNumber: 2 }],
    [`article.json/${known}/langGroup`, {}],
    [`article.json/${hidden}/langGroup`, {}],
    ['article/attachement/getTicket', { poolId: poolID }],
    ['attachements/zipped', { attachements: [files[0].ID] }],
    ['watchList/add/article', { id: hidden }],
    ['notifications.json', {}],
    ['notifications/all', {}],
    ['activityStream.json', {}],
    [
      'article/sendAsEmail',
      { articleID: known, title: 'x', text: '', emailAddresses: ['a@b.example'], attachements: [files[0].ID] },
    ],
    [`handbook/pdf/${hidden}`, { pdfOption: {} }],
    [`handbook/pdf/${known}/2`, { pdfOption: {} }],
    ['article/finallyDeclineArticle', { articleID: known }],
    ['article/approveArticle', { articleID: known, approval: true }],
  ]
  const leakingRoutes = async (who: number) => {
    const answers = await Promise.all(routes.map(([path, body]) => (body ? call(who, path, body) : get(who, path))))
    return routes
      .filter((_detour, at) => /secret|%PDF|"ticket":"|requestID/.test(JSON.stringify(answers[at])))
      .map(([path]) => path)
  }
  expect([
    await leakingRoutes(fay),
    await leakingRoutes(eli).then(paths => paths.includes(`article.json/${known}`)),
  ]).toEqual([[], false])
  expect((await post('/article/attachement/getTicket', { poolId: poolID }, enter(ben))).json().success).toBe(true)
  expect(await call(ben, `handbook/pdf/${known}/2`, { pdfOption: {} })).toContain('%PDF')
  expect((await read(ben, known)).article.pendingVersion?.text).toBe('<p>secret</p>')
  expect((await read(fay, known)).article.curentVersion.title).toBe('Stairs')
  expect(app.db.get('SELECT 1 FROM notifications WHERE userID != ? AND text LIKE ?', dora, '%secret%')).toBeUndefined()
})

test('stores all versions and their readers, and deletes versions after a while', async () => {
  const { app, categories, call, get, write, change } = await openHandbook()
  const ID = await write(dora, 'Lost property', { category: categories.kitchen, reviewInterval: 30 })
  await change(dora, ID, 'Lost and found', { comments: 'Umbrellas, too' })
  // The phone was offline, and showed its cached copy.
  await get(eli, `article.json/${ID}?age=60`)
  app.db.run('UPDATE versionReaders SET readTime = readTime - 100')
  await change(dora, ID, 'Lost and found!', { newVersion: false })
  expect((await get(fay, `article.json/${ID}?age=60`)).article.curentVersion.comments).toBe('Umbrellas, too')
  const list = async (onlyNewVersions: boolean): Promise<ArticleVersion[]> =>
    (await call(fay, `article/getArticleVersions/${ID}`, { versionNumber: null, withText: false, onlyNewVersions }))
      .versions
  const numbers = (versions: ArticleVersion[]) => versions.map(({ version, subversion }) => `${version}.${subversion}`)
  expect([numbers(await list(true)), numbers(await list(false))]).toEqual([
    ['2.0', '1.0'],
    ['2.1', '2.0', '1.0'],
  ])
  const titleOf = async (versionNumber: VersionNumber) =>
    (await call(fay, `article/getArticleVersions/${ID}`, { versionNumber, withText: true })).versions[0].title
  expect([await titleOf(2), await titleOf('2.0')]).toEqual(['Lost and found!', 'Lost and found'])
  const { versionComparison } = await call(fay, `article/showArticleVersionComparison/${ID}`, {
    versionA: '2.1',
    versionB: '2.0',
  })
  expect(versionComparison.title).toBe('Lost and found<ins>!</ins>')
  const readers = async () => {
    const { recipients } = await call(ben, `article/getArticleVersionRead/${ID}`, { versionNumber: 2 })
    const readBy = recipients
      .filter((one: { createTime: number }) => one.createTime)
      .map((one: { createrID: number }) => one.createrID)
    return [recipients.length, readBy]
  }
  expect(await readers()).toEqual([5, [dora, fay]])
  const leave = 'UPDATE memberships SET isActivated = ? WHERE userID IN (?, ?)'
  app.db.run(leave, '0', eli, fay)
  expect(await readers()).toEqual([4, [dora, fay]])
  app.db.run(leave, '1', eli, fay)

  const [current, first] = await list(true)
  const remove = (who: number, version: ArticleVersion) =>
    call(who, `article.json/${ID}/deleteVersion`, { versions: [version.ID] })
  expect([(await remove(fay, first!)).success, (await remove(dora, current!)).success]).toEqual([false, false])
  await remove(dora, first!)
  expect((await list(true))[1]!.deletionTime).toBeGreaterThan(unixNow())
  await call(dora, `article.json/${ID}/activateVersion`, { versionID: first!.ID })
  expect((await list(true))[1]).not.toHaveProperty('deletionTime')
  await remove(dora, first!)
  app.db.run('UPDATE articleVersions SET deletionTime = 1 WHERE deletionTime IS NOT NULL')
  app.db.run('UPDATE articles SET reviewTime = ?', unixNow() - secondsPerDay)
  maintainHandbook(app.db)
  maintainHandbook(app.db)
  expect(numbers(await list(false))).toEqual(['2.1', '2.0'])
  expect(app.db.all('SELECT userID FROM notifications WHERE action = ?', 'review')).toEqual([{ userID: dora }])
})

test('categories restrict who can read, and deleting one reveals nothing', async () => {
  const { categories, call, get, write } = await openHandbook()
  await write(ann, 'Wages', { category: categories.staff })
  await write(ann, 'Only for Fay', { base: { read: 2, edit: 2 }, userRights: { read: [fay, cem], edit: [fay] } })
  await write(ann, 'Birthdays', { category: categories.staff, base: { read: 3, edit: 5 }, userRights: { read: [ben] } })
  const titles = async (who: number) => {
    const lists = await Promise.all(
      [categories.root, categories.staff].map(ID => call(who, 'handbook.json', { categoryID: ID })),
    )
    const articles = lists.flatMap(({ results }) => results.filter((one: ListedArticle) => one.itemType === 'article'))
    return [...new Set(articles.map((one: ListedArticle) => one.curentVersion.title))]
  }
  const both = async () => [await titles(dora), await titles(fay), await titles(ben), await titles(cem)]
  const expected = [['Birthdays', 'Wages'], ['Only for Fay'], ['Birthdays'], []]
  expect(await both()).toEqual(expected)
  expect(JSON.stringify(await get(fay, 'handbook/categories'))).not.toContain('Staff')

  const move = { name: 'Fire', categoryID: categories.fire, newParent: categories.fire }
  expect((await call(ann, 'handbook/changeCategory', move)).error).toMatch('inside itself')
  expect((await call(ben, 'handbook/deleteCategory', { categoryID: categories.staff })).success).toBe(false)
  await call(ann, 'handbook/deleteCategory', { categoryID: categories.staff })
  expect(await both()).toEqual(expected)
})
