import { expect, test } from 'vitest'
import { unixNow } from '../../core/time/time.ts'
import { openHotel } from '../../testing/fixture.ts'

test('an announcement is on the home pages of its recipients until it expires', async () => {
  const hotel = await openHotel()
  const { db } = hotel.app
  db.run("UPDATE quorls SET products = json_insert(products, '$[#]', 'announcements')")
  const [ann, ben] = [hotel.enter(1), hotel.enter(2)]
  const call = async (path: string, body: object, who = ann) => (await hotel.post(path, body, who)).json()
  const shownTo = async (who: typeof ann) =>
    (await call('/home/getAnnouncements', {}, who)).announcements.map(({ headline }: { headline: string }) => headline)

  const post = { public: 1, groupRecipients: [1], title: 'Pool', text: '<p>Closed</p>', quorlID: 1 }
  const { ID } = (await call('/news/create', post)).news
  const item = { itemType: 'news', itemID: { ID }, quorlID: 1 }
  const picture = { imgType: 'predefined', imgKey: 'sea' }
  const form = { ...item, ...picture, headline: '', expiration: 'time', expirationTime: unixNow() + 60 }
  // Users who can't read the entry can't announce it, and an invalid web address is rejected.
  expect((await call('/home/editAnnouncement', form, ben)).success).toBe(false)
  expect((await call('/home/editAnnouncement', { ...form, imgType: 'url', imgUrl: 'javascript:1' })).success).toBe(
    false,
  )
  expect(await call('/home/editAnnouncement', form)).toMatchObject({
    announcement: { headline: 'Pool', imgKey: 'sea' },
  })
  expect([await shownTo(ann), await shownTo(ben)]).toEqual([['Pool'], []])
  expect(await call('/home/isAnnounced', item)).toMatchObject({ isAnnounced: true, isActive: true })

  await call(`/news/change/${ID}`, { ...post, title: 'Pool 2' })
  expect(await shownTo(ann)).toEqual(['Pool 2'])
  await call(`/news/change/${ID}`, post)

  // Another user changed it while this form was open.
  const late = await call('/home/editAnnouncement', { ...form, headline: 'Sauna', editVersion: 0 })
  expect([late.changedBy, await shownTo(ann)]).toEqual([['Ann Lee'], ['Pool']])
  expect((await call('/home/editAnnouncement', { ...form, announcementID: 99 })).error).toMatch('no longer')

  await call('/home/editAnnouncement', { ...form, expirationTime: unixNow() - 1 })
  expect(await shownTo(ann)).toEqual([])
  expect(await call('/home/isAnnounced', item)).toMatchObject({ isAnnounced: true, isActive: false })
})
