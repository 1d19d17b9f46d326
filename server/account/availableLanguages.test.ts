import type { AvailableLanguages } from '../../api/account/session.ts'
import { expect, test } from 'vitest'
import { openHotel } from '../testing/fixture.ts'

test('informal and medical variants of a language are offered where somebody has selected them', async () => {
  const { app, enter, get } = await openHotel()
  app.db.run("UPDATE users SET language = 'de_DE.utf8.stavora_du' WHERE ID = 3")
  app.db.run("UPDATE quorls SET language = 'en_US.utf8.salvora' WHERE ID = 2")
  const offered = async (headers = {}) => {
    const { languages } = (await get('/gettext/getAvailableLanguages', headers)).json<AvailableLanguages>()
    return Object.values(languages).flatMap(({ name }) => (/Deutsch|English/.test(name) ? name : []))
  }
  expect(await offered()).toEqual(['Deutsch', 'English'])
  expect(await offered(enter(2))).toEqual(['Deutsch', 'English'])
  expect(await offered(enter(3))).toEqual(['Deutsch', 'Deutsch (du)', 'English', 'English (medical)'])
})
