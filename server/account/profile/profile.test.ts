import { expect, test, vi } from 'vitest'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { grantAccess } from '../../core/org/memberRights.ts'
import { openHotel, type Hotel } from '../../testing/fixture.ts'

const form = {
  givenName: 'Ben',
  surName: 'Bo',
  gender: 'male',
  chosenGender: 'male',
  position: 'Cook',
  department: 'Kitchen',
  telefon: '12',
  language: '',
  birthDate: '29.02.1992',
  startDate: '',
  email: 'ben@hotel.example',
  hideEmail: false,
  forceDateForTimeago: true,
  startingPage: 'news',
  personnelNumber: '7',
  userinfo: [],
  showUserImage: { 1: true },
  groups: [3],
  absenceStart: '',
  absenceEnd: '',
  autoLogout: '30',
}

const inDays = (days: number) => {
  const date = new Date(Date.now() + days * 86_400_000)
  return [date.getUTCDate(), date.getUTCMonth() + 1, date.getUTCFullYear()]
    .map(part => String(part).padStart(2, '0'))
    .join('.')
}

async function openForms() {
  const hotel = await openHotel()
  const [ann, ben] = [hotel.enter(1), hotel.enter(2)]
  const save = async (who: typeof ann, changes: object, userID = 2) =>
    (await hotel.post('/user/changeUserSettings', { ...form, userID, ...changes }, who)).json()
  return { ...hotel, ann, ben, save }
}

test('a user who has left is no longer listed as absent', async () => {
  const { app, get, ann, ben, save } = await openForms()
  await save(ben, { absenceStart: inDays(-1), absenceEnd: inDays(2) })
  const absentUsers = async () => Object.keys((await get('/user/absence.json', ann)).json().absence)
  expect(await absentUsers()).toEqual(['2'])
  app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = 2")
  expect(await absentUsers()).toEqual([])
})

test('users change their own profile, and get errors for invalid fields', async () => {
  const { get, ann, ben, save } = await openForms()
  const absence = { absenceStart: inDays(-1), absenceEnd: inDays(2) }
  expect((await save(ben, absence)).userChanged).toMatchObject({ position: 'Cook', email: 'ben@hotel.example' })
  expect((await save(ben, absence)).userChanged).toBe('no changes')

  const loaded = (await get('/user/settings.json?userID=2', ben)).json()
  expect(loaded).toMatchObject({ startingPage: 'news', autoLogout: '30', forceDateForTimeago: true, isAdmin: false })
  expect(loaded.user).toMatchObject({ telefon: '12', birthDate: Date.UTC(1992, 1, 29) / 1000, startDate: null })
  expect(Object.keys((await get('/user/absence.json', ann)).json().absence)).toEqual(['2'])
  await get('/user/endAbsence', ben)
  expect((await get('/user/absence.json', ann)).json().absence).toEqual({})
  await save(ben, { absenceStart: inDays(3), absenceEnd: inDays(4) })
  await get('/user/endAbsence', ben)
  expect((await get('/user/settings.json?userID=2', ben)).json().absence).not.toBeNull()

  for (const [changes, error] of [
    [{ surName: ' ' }, /name/],
    [{ gender: 'unknown' }, /pronoun/],
    [{ email: 'ben@hotel' }, /e-mail/],
    [{ birthDate: '31.02.1992' }, /date/],
    [{ absenceStart: inDays(0) }, /end date/],
    [{ absenceEnd: inDays(1) }, /start date/],
    [{ absenceStart: inDays(-3), absenceEnd: inDays(-2) }, /future/],
    [{ absenceStart: inDays(3), absenceEnd: inDays(2) }, /smaller/],
  ] as const) {
    expect((await save(ben, changes)).errors).toEqual([expect.stringMatching(error)])
  }
  expect((await save(ben, { position: 'Chef' }, 1)).error).toMatch(/permission/)
})

test.for([
  [{ position: 'Chef' }, false],
  [{ email: 'ben@hotel.example' }, false],
  [{ showUserImage: { 1: true } }, false],
  [{ ticket: 'x' }, false],
  [{ language: '', startingPage: 'news', autoLogout: '30', absenceStart: '', absenceEnd: '' }, true],
] as const)('without the right to edit oneself: %j is allowed: %s', async ([changes, isAllowed]) => {
  const { app, post, ben } = await openForms()
  app.db.run("DELETE FROM rights WHERE action = 'editSelf'")
  const answer = await post('/user/changeUserSettings', { userID: 2, ...changes }, ben)
  expect(answer.statusCode).toBe(isAllowed ? 200 : 403)
})

test('changes by two users to one profile are both kept', async () => {
  const { get, post, ann, ben } = await openForms()
  await post('/user/changeUserSettings', { userID: 2, surName: 'Bow' }, ann)
  await post('/user/changeUserSettings', { userID: 2, telefon: '7' }, ben)
  const { user } = (await get('/user/settings.json?userID=2', ben)).json()
  expect(user).toMatchObject({ name: 'Ben Bow', givenName: 'Ben', telefon: '7' })
})

test("changes by two administrators to a user's groups and locked areas are merged", async () => {
  const { app, get, ann, save } = await openForms()
  app.db.run("INSERT INTO groups (ID, quorlID, name) VALUES (7, 1, 'Bar'), (8, 1, 'Pool')")
  await save(ann, { groups: [3, 7], isExternal: ['noNews'] })
  const previous = { groups: [3, '7'], isExternal: ['noNews'] }
  await save(ann, { groups: [3], isExternal: ['noNews', 'noTasks'], former: previous })
  await save(ann, { groups: [3, 7, 8], isExternal: [], former: previous })
  expect((await get('/group2user.json', ann)).json().user2group[2]).toEqual([3, 8])
  const [{ states }] = (await get('/user/settings.json?userID=2', ann)).json().user2quorls
  expect(states).toBe('external,noTasks,showUserImage')
})

test('an external user becomes internal if an administrator of the home quorl says so', async () => {
  const { app, ann, ben, save } = await openForms()
  app.db.run('INSERT INTO memberships (quorlID, userID) VALUES (1, 3)')
  app.db.run("UPDATE memberships SET states = 'external' WHERE userID = 3")
  const isExternal = (userID: number) =>
    app.db.get<{ role: string; states: string }>(
      'SELECT role, states FROM users JOIN memberships ON userID = users.ID AND quorlID = 1 WHERE userID = ?',
      userID,
    )
  for (const userID of [2, 3]) await save(ann, { isExternal: ['noNews'] }, userID)
  await save(ben, { isExternal: null })
  expect(isExternal(2)).toEqual({ role: 'external', states: 'external,noNews,showUserImage' })
  for (const userID of [2, 3]) await save(ann, { isExternal: null }, userID)
  expect(isExternal(2)).toEqual({ role: '', states: 'showUserImage' })
  expect(isExternal(3)).toEqual({ role: 'external', states: 'external,noNews' })
})

test('the settings of the home quorl for an external user apply wherever they work', async () => {
  const { app, enter, ann, save } = await openForms()
  app.db.run("INSERT INTO memberships (quorlID, userID, states) VALUES (2, 2, 'showUserImage')")
  const cem = { ...enter(3), 'x-quorl': '2' }
  for (const [who, isExternal, inSeaview, inPark] of [
    [ann, ['noNews'], 'external,noNews', 'external,noNews'],
    [cem, ['noNews', 'noTasks'], 'external,noNews', 'external,noNews,noTasks'],
    [ann, ['noIdeas'], 'external,noIdeas', 'external,noTasks,noIdeas'],
    [cem, null, 'external,noIdeas', 'external,noTasks,noIdeas'],
    [ann, null, '', ''],
    [cem, ['noNews'], '', ''],
  ] as const) {
    await save(who, { isExternal, groups: undefined, showUserImage: {} })
    expect(app.db.all('SELECT states FROM memberships WHERE userID = 2 ORDER BY quorlID')).toEqual([
      { states: inSeaview },
      { states: [inPark, 'showUserImage'].filter(Boolean).join() },
    ])
  }
})

test('administrators assign groups, locked areas and connected quorls; nobody can assign them to themselves', async () => {
  const { app, get, ann, ben, save } = await openForms()
  app.db.run("UPDATE quorls SET chain = 'coast'")
  app.db.run("INSERT INTO groups (ID, quorlID, name, isOpen) VALUES (7, 2, 'Bar', 1), (8, 2, 'Office', 0)")
  const connect = { 2: { groups: [7, 8, 2], addedGroups: [7, 8, 2], removedGroups: [] } }
  const groupsAndQuorls = async () => {
    const { user2group } = (await get('/group2user.json', ann)).json()
    return [user2group[2] ?? [], (await get('/user/settings.json?userID=2', ann)).json().user2quorls]
  }

  await save(ben, { groups: [1], connect, isExternal: [] })
  expect(await groupsAndQuorls()).toEqual([[3], [{ quorlID: 1, isActivated: '1', states: 'showUserImage' }]])

  expect((await get('/admin/getConnectForProfile.json', ann)).json().connectClearances).toEqual({ 2: { 7: 1, 8: '0' } })
  await save(ann, { groups: [], connect, isExternal: ['noNews'] })
  expect(await groupsAndQuorls()).toEqual([
    [7],
    [
      { quorlID: 1, isActivated: '1', states: 'external,noNews,showUserImage' },
      { quorlID: 2, isActivated: '1', states: 'external,noNews' },
    ],
  ])
  await save(ann, { connect: { 2: { groups: [], addedGroups: [], removedGroups: [7] } } })
  expect((await groupsAndQuorls())[1]).toMatchObject([{}, { quorlID: 2, isActivated: '0' }])
  // Administrators of Park may use all of its groups.
  app.db.run('INSERT INTO groupMembers (groupID, userID) VALUES (2, 1)')
  await save(ann, { connect })
  expect((await groupsAndQuorls())[0]).toEqual([3, 7, 8])
  // Adding a former member to a group makes them active again, and removes them from all previous groups. Removing them
  // from one of several groups doesn't make them active.
  app.db.run('INSERT INTO groupMembers (groupID, userID) VALUES (2, 2)')
  app.db.run("UPDATE memberships SET isActivated = '0' WHERE quorlID = 2 AND userID = 2")
  for (const [groups, addedGroups, removedGroups, isActivated, present] of [
    [[8], [], [7], '0', '2,3,7,8'],
    [[7], [7], [], '1', '3,7'],
  ] as const) {
    await save(ann, { connect: { 2: { groups, addedGroups, removedGroups } } })
    expect(
      app.db.get('SELECT group_concat(groupID ORDER BY groupID) AS present FROM groupMembers WHERE userID = 2'),
    ).toEqual({ present })
    expect((await groupsAndQuorls())[1]).toMatchObject([{}, { quorlID: 2, isActivated }])
  }
  app.db.run('DELETE FROM groupMembers WHERE groupID = 2 AND userID = 1')

  // Cem's home is Park, and he only helps out here.
  app.db.run('INSERT INTO memberships (quorlID, userID) VALUES (1, 3)')
  await save(ann, { connect }, 3)
  expect((await get('/group2user.json', ann)).json().user2group[3]).not.toContain(7)
})

test('the right to edit profiles excludes administrators, and is limited to groups for users of other quorls', async () => {
  const { app, enter, get, ben, save } = await openForms()
  grantAccess(app.db, 1, 3, { profile: ['edit'] })
  expect((await save(ben, { position: 'Porter' }, 4)).userChanged).toMatchObject({ position: 'Porter' })
  expect((await save(ben, { email: 'ben@hotel.example' }, 1)).error).toMatch(/permission/)

  // Ben also works in Park, where Cem is an administrator.
  app.db.run('INSERT INTO memberships (quorlID, userID) VALUES (2, 2)')
  app.db.run("INSERT INTO groups (ID, quorlID, name) VALUES (7, 2, 'Bar')")
  const cem = { ...enter(3), 'x-quorl': '2' }
  expect((await get('/user/settings.json?userID=2', cem)).json().success).toBe(true)
  await save(cem, { groups: [7], position: 'Barkeeper' })
  expect((await get('/group2user.json', cem)).json().user2group[2]).toEqual([7])
  expect((await get('/user/2.json', cem)).json().user.position).toBe('')
})

test("a hidden email address stays hidden, and isn't lost when another user saves the profile", async () => {
  const { app, get, ann, ben, save } = await openForms()
  await save(ben, {})
  const seenBy = async (who: typeof ann) => (await get('/user/2.json', who)).json().user
  expect(await seenBy(ben)).toMatchObject({ email: 'ben@hotel.example', telefon: '12' })
  expect(await seenBy(ann)).not.toHaveProperty('telefon')
  app.db.run(`UPDATE quorls SET products = '["memberlist"]' WHERE ID = 1`)
  expect(await seenBy(ann)).toMatchObject({ email: 'ben@hotel.example', telefon: '12' })
  expect(await seenBy(ann)).not.toHaveProperty('personnelNumber')
  app.db.run(`UPDATE quorls SET options = '{"hideProfileInfos": {"hideEmail": 1}}' WHERE ID = 1`)
  expect(await seenBy(ann)).not.toHaveProperty('email')
  await save(ann, { email: '', position: 'Chef' })
  expect(await seenBy(ben)).toMatchObject({ email: 'ben@hotel.example', position: 'Chef' })
})

test('a registered user gets the login by email, and begins with the first steps', async () => {
  const { dataDir, post, ann, ben } = await openForms()
  const person = { ...form, givenName: 'Amy', surName: 'Lee', pwd1: 'first password', pwd2: 'first password' }
  expect((await post('/user/register', person, ben)).statusCode).toBe(403)
  expect((await post('/user/register', { ...person, pwd2: 'other' }, ann)).json().errors).toEqual([
    'The passwords do not match.',
  ])
  const { userID, login } = (await post('/user/register', person, ann)).json()
  expect(login).toBe('amy lee')
  const session = await post('/user/json-login', { username: 'Amy Lee', password: 'first password' })
  expect(session.json()).toMatchObject({ info: 'acceptionRequired', user: { ID: userID, homequorlID: 1 } })
  expect((await post('/user/register', person, ann)).json().login).toBe('amy lee 2')

  const folder = join(dataDir, 'mail')
  await vi.waitFor(() =>
    expect(readdirSync(folder).map(file => readFileSync(join(folder, file), 'utf8'))).toEqual(
      expect.arrayContaining([expect.stringContaining('“amy lee 2”')]),
    ),
  )
})

test('an uploaded picture becomes the portrait, without its metadata', async () => {
  const hotel = await openForms()
  const { get, post, ben, save } = hotel
  const file = await sharp({ create: { width: 40, height: 20, channels: 3, background: '#c33' } })
    .withExif({ IFD0: { Copyright: 'Secret place' } })
    .jpeg()
    .toBuffer()
  const { ticket } = (await post('/user/image/getTicket', { userID: 2 }, ben)).json()
  await upload(hotel, ben, ticket, file)
  expect((await save(ben, { ticket })).userChanged.image).toMatch(/^images\/users\/\w+\.jpg$/)

  const { user, imageInfos } = (await get('/user/settings.json?userID=2', ben)).json()
  expect(imageInfos).toMatchObject({ width: 40, height: 20, mime: 'image/jpeg' })
  expect((await get(`/${user.image}`)).rawPayload.includes('Secret place')).toBe(false)

  const again = (await post('/user/image/getTicket', { userID: 2 }, ben)).json().ticket
  expect((await upload(hotel, ben, again, Buffer.from('%PDF-1.4'), 'me.pdf')).json().error).toMatch(/picture/)
  await post('/user/image/remove', { ticket: again, index: imageInfos.index }, ben)
  await save(ben, { ticket: again })
  expect((await get('/user/settings.json?userID=2', ben)).json().user.hasImage).toBe(false)
  // The file is deleted, so that its address no longer works.
  await post('/user/image/getTicket', { userID: 2 }, ben)
  expect((await get(`/${user.image}`)).statusCode).toBe(404)
})

async function upload({ app }: Hotel, who: object, ticket: string, content: Buffer, name = 'me.jpg') {
  const data = new FormData()
  data.append('file', new Blob([new Uint8Array(content)]), name)
  data.append('ticket', ticket)
  const body = new Response(data)
  const headers = { ...who, 'content-type': body.headers.get('content-type')! }
  return app.inject({ method: 'POST', url: '/user/image/add', headers, payload: Buffer.from(await body.arrayBuffer()) })
}
