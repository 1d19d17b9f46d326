import { expect, test } from 'vitest'
import { grantAccess } from '../../core/org/memberRights.ts'
import { openHotel } from '../../testing/fixture.ts'

test('moments are visible to internal users, and can be changed by their author', async () => {
  const hotel = await openHotel()
  hotel.app.db.run("UPDATE quorls SET products = json_insert(products, '$[#]', 'moments')")
  const [ann, ben, cem] = [hotel.enter(1), hotel.enter(2), hotel.enter(3)]
  const call = async (path: string, body: object, who = ben) => (await hotel.post(path, body, who)).json()
  const texts = async (who = ben) =>
    (await call('/moments.json', {}, who)).moments.map(({ text }: { text: string }) => text)

  expect((await call('/moments/save', { quorlID: 1, text: '<p></p>' })).error).toMatch('Please fill in')
  const { moment } = await call('/moments/save', { quorlID: 1, text: '<p>Cake<script>1</script></p>' })
  expect([await texts(), await texts(ann), await texts(cem)]).toEqual([['<p>Cake</p>'], ['<p>Cake</p>'], []])

  hotel.app.db.run("UPDATE memberships SET states = 'external' WHERE userID = 4")
  expect(await texts(hotel.enter(4))).toEqual([])

  const mention = (who: number) => `<p>Cake for <a href="/user/show/${who}">@Somebody</a></p>`
  for (const who of [1, 1, 3]) await call('/moments/save', { momentID: moment.ID, quorlID: 1, text: mention(who) })
  expect(hotel.app.db.all("SELECT userID FROM notifications WHERE action = 'mention'")).toEqual([{ userID: 1 }])

  const comment = { subjectID: moment.ID, text: '<p>Where?</p>', contentType: 'text/html', threadID: null }
  const commented = await call('/moments/comments/create', comment, ann)
  expect(commented.moment.commentPool.threads[0].commentCount).toBe(1)
  // A comment stays unread until the user expands the comments.
  const unreadCount = async () => (await call('/notifications.json', {})).notifications.length
  await texts()
  expect(await unreadCount()).toBe(1)
  await hotel.get(`/moments.json/${moment.ID}`, ben)
  expect(await unreadCount()).toBe(0)
  expect((await call(`/moments/delete/${moment.ID}`, {}, cem)).success).toBe(false)
  expect((await call(`/moments/delete/${moment.ID}`, { momentID: moment.ID })).success).toBe(true)
  expect(await texts()).toEqual([])

  const { moment: unsuitable } = await call('/moments/save', { quorlID: 1, text: '<p>Guest asleep</p>' }, ann)
  const takeDown = async () => (await call(`/moments/delete/${unsuitable.ID}`, {})).success
  expect(await takeDown()).toBe(false)
  grantAccess(hotel.app.db, 1, 3, { moment: ['edit'] })
  expect(await takeDown()).toBe(true)
})
