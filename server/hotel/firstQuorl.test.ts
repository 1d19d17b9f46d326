import { expect, test } from 'vitest'
import { createApp } from '../app.ts'
import { createFirstQuorl } from './firstQuorl.ts'
import { temporaryFolder } from '../testing/fixture.ts'
import { textsFor } from '../core/texts.ts'
import { readSettings } from '../settings.ts'
import { allAreas } from '../../api/org/entryTypes.ts'

const modules = allAreas.flatMap(([, { module }]) => module ?? [])

test('a hotel without a demo starts with an administrator, whose password is shown once', async () => {
  const settings = readSettings({ DATA_DIR: temporaryFolder(), DEMO: 'none', HOTEL_NAME: 'Villa "Anna"' })
  const app = await createApp(settings)
  const words = await createFirstQuorl(app.db, settings)
  const password = /^Password +(\S+)$/m.exec(words!)![1]!
  expect(await createFirstQuorl(app.db, settings)).toBeUndefined()

  const payload = { username: 'admin', password }
  const german = { 'accept-language': 'de-AT,en;q=0.5' }
  const login = (await app.inject({ method: 'POST', url: '/user/json-login', payload, headers: german })).json()
  expect(login).toMatchObject({ success: true, user: { isAdmin: true }, info: 'acceptionRequired' })
  const headers = { 'x-si': login.sessionID, 'x-xsrf-token': login.xsrf_token }
  // There are no terms to accept, but an e-mail address is required for resetting the password.
  const steps = (await app.inject({ url: '/user/importantSettings.json', headers })).json()
  expect(steps).toMatchObject({ newUser: true, acceptAbb: { 1: false }, acceptPA: { 1: false }, email: '' })
  app.db.run('UPDATE users SET isNew = 0')
  const categories = await app.inject({ url: '/tasks2/categories', headers })
  expect(categories.json().categories).toMatchObject({ 1: { name: 'Villa "Anna"', level: 1, children: [] } })
  // The hotel has no language yet, so the language of the browser counts.
  expect(textsFor(app.db, 1).locale).toMatch('de-DE')
  // Simulates a database of an older version.
  app.db.run("UPDATE quorls SET products = '[]', options = '{}'")
  const privacyUrl = 'https://hotel.example/privacy'
  await createFirstQuorl(app.db, { ...settings, termsUrl: 'https://hotel.example/terms', privacyUrl })
  const { quorls } = (await app.inject({ url: '/quorl.json', headers })).json()
  expect(quorls[0]).toMatchObject({
    // All modules except planned maintenance: there is no page for writing its plans yet.
    products: expect.arrayContaining(['lostAndFound', ...modules.filter(module => module !== 'ppm')]),
    resetPassword: { value: 'enabled' },
  })
  const { info } = (await app.inject({ method: 'POST', url: '/user/sessionInfo.json', headers })).json()
  expect(info).toBe('acceptionRequired')
  await app.close()
})
