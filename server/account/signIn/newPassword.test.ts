import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { openHotel, type Hotel } from '../../testing/fixture.ts'
import { openMailServer } from '../../testing/mailServer.ts'

function mails({ dataDir }: Hotel): string[] {
  const folder = join(dataDir, 'mail')
  return readdirSync(folder).map(file => readFileSync(join(folder, file), 'utf8'))
}

test('a link by email sets a new password, once', async () => {
  const hotel = await openHotel()
  const { enter, get, post } = hotel
  hotel.app.db.run("UPDATE users SET language = 'de_DE.utf8.stavora' WHERE login = 'ann'")
  const oldSession = enter(1)
  const form = { 'content-type': 'application/x-www-form-urlencoded' }

  for (const name of ['nobody', 'ben', 'ann', 'ann']) {
    const answer = await post('/user/requestNewPWD', { name, givenName: '', surName: '' }, { host: 'evil.example' })
    expect(answer.json()).toEqual({ success: true })
  }
  // Ben has no email address. Without a mail server, its operator gives him the link.
  const readers = () => mails(hotel).map(mail => /To: (.*)\r/.exec(mail)?.[1])
  await vi.waitFor(() => expect(readers().toSorted()).toEqual(['', 'ann@hotel.example']))
  const mail = mails(hotel).find(one => one.includes('Ann Lee'))!
  expect(mail).toContain('Guten Tag Ann Lee,')
  const [, origin, path = '', token] = /(http:\/\/[^/]+)(\/user\/newPassword\?token=(\S+))/.exec(mail) ?? []
  expect(origin).toMatch(/^http:\/\/127\.0\.0\.1:/)
  expect((await get(path)).body).toContain('value="ann"')

  const set = (password: string, repeated = password) =>
    hotel.app.inject({
      method: 'POST',
      url: '/user/newPassword',
      headers: form,
      payload: new URLSearchParams({ token: token!, password, repeated }).toString(),
    })
  expect((await set('short')).statusCode).toBe(400)
  expect((await set('long enough', 'but different')).statusCode).toBe(400)
  expect((await set('long enough')).statusCode).toBe(200)
  expect((await set('long enough')).statusCode).toBe(410)

  expect((await get('/user.json', oldSession)).json().error).toBe('no user')
  for (const [password, success] of [
    ['right password', false],
    ['long enough', true],
  ]) {
    expect((await post('/user/json-login', { username: 'ann', password })).json().success).toBe(success)
  }
})

test("changing the email address isn't enough to take over an account", async () => {
  const hotel = await openHotel()
  const { app, enter, get, post } = hotel
  const email = () => app.db.get<{ email: string }>('SELECT email FROM users WHERE ID = 1')!.email
  const found = enter(1)
  for (const address of ['thief@evil.example', 'thief2@evil.example']) {
    expect((await post('/user/changeEmail', { userID: 1, email: address }, found)).json()).toEqual({ success: true })
  }
  const warnings = mails(hotel)
  expect(warnings).toEqual([expect.stringContaining('To: ann@hotel.example')])
  expect(warnings[0]).toContain('t…@evil.example')

  async function askForLink(): Promise<string> {
    app.db.run('UPDATE tickets SET createTime = 0')
    const before = mails(hotel)
    await post('/user/requestNewPWD', { name: 'ann' })
    const next = () => mails(hotel).find(mail => !before.includes(mail))
    await vi.waitFor(() => expect(next()).toContain('newPassword'))
    return next()!
  }
  const set = (mail: string, password: string) =>
    app.inject({
      method: 'POST',
      url: '/user/newPassword',
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
      payload: new URLSearchParams({
        token: /token=(\S+)/.exec(mail)![1]!,
        password,
        repeated: password,
      }).toString(),
    })
  const [first, second] = [await askForLink(), await askForLink()]
  expect(second).toContain('To: ann@hotel.example')
  expect((await set(second, 'hers again')).body).toContain('is ann@hotel.example again')
  expect(email()).toBe('ann@hotel.example')
  expect((await get('/user.json', found)).json().error).toBe('no user')
  // Links that were sent before no longer work.
  expect((await set(first, 'somebody else’s')).statusCode).toBe(410)
})

test('the link is still sent to an address that was just removed', async () => {
  const { mails, smtpUrl } = await openMailServer({})
  const { enter, post } = await openHotel({ smtpUrl })
  await post('/user/changeUserSettings', { userID: 1, email: '' }, enter(1))
  await post('/user/requestNewPWD', { name: 'nobody', givenName: 'Ann', surName: 'Lee', quorlID: 1 })
  await vi.waitFor(() => expect(mails).toHaveLength(2))
  expect(mails[1]).toMatch(/To: ann@hotel\.example[^]*newPassword/)
})

test('on the phone of another user, the link is sent to the user with the given names', async () => {
  const hotel = await openHotel()
  const { db } = hotel.app
  const working = ['Tomáš Müller', 'Eva Novák', 'Éva Nóvak', 'Ina Ott']
  for (const [at, names] of [...working, 'Tomáš Müller', 'Ivo Horák'].entries()) {
    const [givenName = '', surName = ''] = names.split(' ')
    const person = { ID: 10 + at, login: `login ${at}`, name: names, givenName, surName, email: `${at}@hotel.example` }
    db.insert('users', { ...person, homequorlID: 1, lastChange: 1 })
    db.insert('memberships', { quorlID: 1, userID: person.ID, isActivated: at < working.length ? '1' : '0' })
  }
  await hotel.post('/user/requestNewPWD', { name: 'login 4' })
  // User 15 works in another hotel, too, whose users have the same sign-in page.
  db.insert('memberships', { quorlID: 2, userID: 15 })
  // Ina was called May before her wedding, and still signs in with that name.
  db.run("UPDATE users SET login = 'ina may', loginWords = 'ina may' WHERE ID = 13")
  const requests = [
    ['Ina', 'May'],
    ['Ivo', 'Horák'],
    [' tomas ', 'Mueller'],
    ['Eva', 'Novák'],
    // Matches two users, unless the login is given, too.
    ['Eva', 'Novak'],
    ['Eva', 'Novak', 'login 2'],
    ['In', 'Ott'],
    ['Ina', ''],
  ]
  for (const [givenName, surName, name = 'ann'] of requests) {
    await hotel.post('/user/requestNewPWD', { name, givenName, surName, quorlID: 1 })
  }
  const readers = () => mails(hotel).map(mail => /To: (\w+)@/.exec(mail)?.[1])
  await vi.waitFor(() => expect(readers().toSorted()).toEqual(['0', '1', '2', '3', '5', 'ann']))
})
