import { expect, test } from 'vitest'
import { invalidateClientCache } from '../core/org/directory.ts'
import { openHotel } from '../testing/fixture.ts'

const lists = ['quorl', 'user', 'group', 'quorl2user', 'group2user']

test('users see their own quorls, and no others', async () => {
  const { enter, get } = await openHotel()
  const ben = enter(2)
  const [quorls, users, groups, memberships, members] = await Promise.all(
    lists.map(async list => (await get(`/${list}.json`, ben)).json()),
  )
  expect(quorls).toMatchObject({ quorls: [{ ID: 1, products: [] }], names: { 1: 'Seaview' }, lockedQuorls: {} })
  expect(quorls.quorls).toHaveLength(1)
  expect(Object.keys(users.users)).toEqual(['1', '2', '4'])
  expect(JSON.stringify(users)).not.toContain('@')
  expect(Object.keys(groups.groups)).toEqual(['1', '3'])
  expect(Object.keys(memberships.quorl2user)).toEqual(['1'])
  expect(members).toEqual({
    success: true,
    group2user: { 1: [1], 3: [2] },
    user2group: { 1: [1], 2: [3] },
  })
})

test('users without access to the members see themselves, and only the names of others', async () => {
  const { app, enter, get } = await openHotel()
  app.db.run("UPDATE users SET position = 'Secret', email = 'secret@hotel.example'")
  app.db.run("UPDATE memberships SET states = 'external,noMembers' WHERE userID = 2")
  app.db.run('INSERT INTO absences (userID, startTime, endTime) VALUES (1, 0, 9e9)')
  const ben = enter(2)
  const answers = await Promise.all(
    [...lists, 'user/absence'].map(async list => (await get(`/${list}.json`, ben)).json()),
  )
  expect(answers.map(answer => Object.values(answer)[1])).toMatchObject([
    [{ ID: 1 }],
    { 2: { name: 'Ben Bo' } },
    { 3: { name: 'Kitchen' } },
    { 1: [{ userID: 2 }] },
    { 3: [2] },
    {},
  ])
  expect(JSON.stringify(answers)).not.toMatch(/Ann|"userID":1|:\[1\]/)
  const { user } = (await get('/user/1.json', ben)).json()
  expect(user.name).toBe('Ann Lee')
  expect(JSON.stringify(user)).not.toMatch(/secret/i)
  expect(Object.keys((await get('/user.json', enter(4))).json().users)).toEqual(['1', '2', '4'])
})

test('external users see phone numbers, but no birthdays', async () => {
  const { app, enter, get } = await openHotel()
  app.db.run(`UPDATE quorls SET products = '["memberlist"]'`)
  app.db.run("UPDATE users SET telefon = '0123', birthDate = 1 WHERE ID = 1")
  const ben = enter(2)
  const read = async () => (await get('/user/1.json', ben)).json().user
  expect(await read()).toMatchObject({ telefon: '0123', birthDate: 1 })
  app.db.run("UPDATE memberships SET states = 'external' WHERE userID = 2")
  const { telefon, birthDate } = await read()
  expect([telefon, birthDate]).toEqual(['0123', undefined])
})

test('colleagues see only the name of a former member', async () => {
  const { app, enter, get } = await openHotel()
  app.db.run(`UPDATE quorls SET products = '["memberlist"]'`)
  app.db.run("UPDATE users SET telefon = '0123', email = 'ann@home.example', birthDate = 1 WHERE ID = 1")
  app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = 1")
  const { user } = (await get('/user/1.json', enter(2))).json()
  expect(user.name).toBe('Ann Lee')
  for (const field of ['telefon', 'email', 'birthDate']) expect(user).not.toHaveProperty(field)
})

test("a deactivated user can't sign in", async () => {
  const { app, enter, get, post } = await openHotel()
  app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = 2")
  expect((await get('/quorl.json', enter(2))).json().error).toBe('no user')
  const login = await post('/user/json-login', { username: 'ben', password: 'right password' })
  expect(login.json().success).toBe(false)
})

test('a change is visible at once, and each app concerned is told once to reload', async () => {
  const { enter, get, post } = await openHotel()
  const [ann, ben, cem] = [enter(1), enter(2), enter(3)]
  const updateHeader = async (headers: object) =>
    (await get('/user.json', { ...headers })).headers['x-stavora-cache-update']
  const states = async () => (await get('/quorl2user.json', { ...ann })).json().quorl2user[1][1].states
  expect([await updateHeader(ben), await states()]).toEqual([undefined, ''])

  const change = { userID: '2', role: 'external', externalOptions: ['noNews'] }
  const answer = await post('/admin/changeRole', change, ann)
  expect([answer.json(), answer.headers['x-stavora-cache-update']]).toEqual([{ success: true }, 'baseData'])

  expect(await states()).toBe('external,noNews')
  expect([await updateHeader(ben), await updateHeader(ben), await updateHeader(cem)]).toEqual([
    'baseData,calendar,figures,rights',
    undefined,
    undefined,
  ])
})

test('an app is told again to reload if the response was lost, until it confirms it', async () => {
  const { app, enter, get } = await openHotel()
  const ann = enter(1)
  async function updateAfter(waitSeconds: number, confirmedTime = '0') {
    app.db.run('UPDATE staleNames SET sentTime = sentTime - ? WHERE sentTime > 0', waitSeconds)
    const { headers } = await get('/user.json', { ...ann, 'x-stavora-cache-time': confirmedTime })
    return { names: headers['x-stavora-cache-update'], time: String(headers['x-stavora-cache-time']) }
  }
  const change = () => invalidateClientCache(app.db, ['rights'], [1])
  change()
  expect((await updateAfter(0)).names).toBe('rights')
  expect((await updateAfter(60)).names).toBeUndefined()
  const { names, time } = await updateAfter(600)
  expect(names).toBe('rights')

  // The first confirmation doesn't apply to a later change.
  change()
  expect((await updateAfter(0, time)).names).toBe('rights')
  expect((await updateAfter(0, time)).names).toBeUndefined()
  expect((await updateAfter(600)).names).toBeUndefined()

  // The confirmation of one response doesn't apply to an earlier one.
  change()
  await updateAfter(0)
  invalidateClientCache(app.db, ['drafts'], [1])
  const drafts = await updateAfter(60)
  expect(drafts.names).toBe('drafts')
  await updateAfter(0, drafts.time)
  expect((await updateAfter(600)).names).toBe('rights')

  // Older apps don't confirm anything. They are told only once.
  change()
  expect((await get('/user.json', ann)).headers['x-stavora-cache-update']).toBe('rights')
  expect((await updateAfter(600)).names).toBeUndefined()
})

test('a quorl for approved devices stays closed until its administrators approve the device', async () => {
  const { app, enter, get, post } = await openHotel()
  app.db.run('UPDATE quorls SET approvedDevicesOnly = 1 WHERE ID = 2')
  const phone = enter(1, 'phone')
  const seen = async () => {
    const { quorls, lockedQuorls } = (await get('/quorl.json', phone)).json()
    return [quorls.map((quorl: { ID: number }) => quorl.ID), lockedQuorls]
  }
  const ask = (quorlID: number, deviceID: string) => post('/admin/requestDeviceApproval', { quorlID, deviceID }, phone)

  expect(await seen()).toEqual([[1], { 2: 'no_request' }])
  expect(Object.keys((await get('/user.json', phone)).json().users)).not.toContain('3')
  expect((await ask(2, 'another')).statusCode).toBe(403)
  expect((await ask(1, 'phone')).statusCode).toBe(403)
  expect((await ask(2, 'phone')).json()).toEqual({ success: true })
  expect(await seen()).toEqual([[1], { 2: 'requested' }])
  app.db.run("UPDATE devices SET state = 'approved'")
  expect(await seen()).toEqual([[1, 2], {}])
})

test('the current quorl is that of the host, or else of the user, the last one, or the first one', async () => {
  const { enter, get } = await openHotel()
  const name = async (headers: object) => (await get('/quorl/current.json', { ...headers })).json().quorl.name
  expect(await name({})).toBe('Seaview')
  expect(await name({ 'x-quorl': '2' })).toBe('Park')
  expect(await name({ 'x-quorl': 'none' })).toBe('Seaview')
  expect(await name({ ...enter(3), 'x-quorl': '1' })).toBe('Park')
  expect(await name({ host: 'park.example:8080', ...enter(2) })).toBe('Park')
})
