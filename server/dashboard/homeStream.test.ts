import { expect, test } from 'vitest'
import { openHotel } from '../testing/fixture.ts'

test('the start page gets the activity stream of the dashboard, and its hotel if it is accessible', async () => {
  const { app, enter, get, post } = await openHotel()
  app.db.run(`UPDATE quorls SET products = '["dashboard", "activityStream"]'`)
  const ann = enter(1)
  const told = async () => (await get('/dashboard/getDashboardMobile', ann)).json()
  expect(await told()).toEqual({ success: true })

  const settings = { moduleType: 'activityStream', config: { streamType: 'Moments', streamQuorl: 2 } }
  await post('/dashboard/editModule', { module: 'mobileAppBoard', insertColumnIndex: 1, settings }, ann)
  expect(await told()).toMatchObject({ homeScreenStreamType: 'Moments', homeScreenStreamQuorl: 2 })
  app.db.run('DELETE FROM memberships WHERE quorlID = 2 AND userID = 1')
  expect(await told()).toMatchObject({ homeScreenStreamType: 'Moments', homeScreenStreamQuorl: 'false' })
})
