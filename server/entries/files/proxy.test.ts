import { expect, test } from 'vitest'
import { fileToken } from '../../core/accounts/fileTokens.ts'
import { openHotel } from '../../testing/fixture.ts'

test('fetches pictures only for members of quorls that allow it, and never from the local network', async () => {
  const { app, enter, get } = await openHotel()
  app.db.run(`UPDATE quorls SET options = '{"hasHTTPImageFeature":1}' WHERE ID = 2`)
  const tokenOf = (userID: number) => fileToken(app.db, enter(userID)['x-si'])
  const picture = 'http://127.0.0.1:80/logo.png?a=1&b=2'

  expect((await get(`/proxy.php?SI=&q=${picture}`)).statusCode).toBe(403)
  expect((await get(`/proxy.php?SI=${tokenOf(2)}&q=${picture}`)).statusCode).toBe(403)
  expect((await get(`/proxy.php?SI=${tokenOf(3)}&q=${picture}`)).statusCode).toBe(404)
})
