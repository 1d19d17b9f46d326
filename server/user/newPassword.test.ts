import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { openHotel, type Hotel } from '../testing/fixture.ts'

function mails({ dataDir }: Hotel): string[] {
  const folder = join(dataDir, 'mail')
  return readdirSync(folder).map(file => readFileSync(join(folder, file), 'utf8'))
}

test('a mail leads to a new password, once', async () => {
  const hotel = await openHotel()
  const { enter, get, post } = hotel
  hotel.app.db.run("UPDATE users SET language = 'de_DE.utf8.stavora' WHERE login = 'ann'")
  const oldSession = enter(1)
  const form = { 'content-type': 'application/x-www-form-urlencoded' }

  for (const name of ['nobody', 'ben', 'ann', 'ann']) {
    const answer = await post('/user/requestNewPWD', { name, givenName: '', surName: '' }, { host: 'evil.example' })
    expect(answer.json()).toEqual({ success: true })
  }
  await vi.waitFor(() => expect(mails(hotel)).toEqual([expect.stringContaining('To: ann@hotel.example')]))
  const [mail = ''] = mails(hotel)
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
