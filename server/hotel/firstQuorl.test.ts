import { expect, test } from 'vitest'
import { createApp } from '../app.ts'
import { openFirstQuorl } from './firstQuorl.ts'
import { temporaryFolder } from '../testing/fixture.ts'
import { readSettings } from '../settings.ts'

test('a hotel without a demo begins with an administrator, whose password is shown once', async () => {
  const settings = readSettings({ DATA_DIR: temporaryFolder(), DEMO: 'none', HOTEL_NAME: 'Villa "Anna"' })
  const app = await createApp(settings)
  const words = await openFirstQuorl(app.db, settings)
  const password = /^Password +(\S+)$/m.exec(words!)![1]!
  expect(await openFirstQuorl(app.db, settings)).toBeUndefined()

  const payload = { username: 'admin', password }
  const login = (await app.inject({ method: 'POST', url: '/user/json-login', payload })).json()
  expect(login).toMatchObject({ success: true, user: { isAdmin: true } })
  expect(login.info).toBeUndefined()
  const categories = await app.inject({ url: '/tasks2/categories', headers: { 'x-si': login.sessionID } })
  expect(categories.json().categories).toMatchObject({ 1: { name: 'Villa "Anna"', level: 1, children: [] } })
  await app.close()
})
