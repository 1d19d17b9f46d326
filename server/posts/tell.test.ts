import { expect, test, vi } from 'vitest'
import type { NotificationRecord } from '../../api/entries/notifications.ts'
import { closeEnded } from '../entries/notifications/ended.ts'
import { openHotel } from '../testing/fixture.ts'

const [ann, ben, dora] = [1, 2, 4]

async function openPosts() {
  const hotel = await openHotel()
  const { db } = hotel.app
  db.run(`UPDATE quorls SET products = '["news","handovers"]'`)
  const sessions = new Map([ann, ben, dora].map(userID => [userID, hotel.enter(userID)]))
  const call = async (userID: number, path: string, body: object) =>
    (await hotel.post(`/${path}`, body, sessions.get(userID))).json()
  return {
    db,
    call,
    get: (userID: number, path: string) => hotel.get(`/${path}`, sessions.get(userID)),
    /** What stands in her bell, once all have been told. */
    async bellOf(userID: number): Promise<string> {
      await vi.waitFor(() => expect(db.all('SELECT * FROM postsBeingTold')).toEqual([]), { timeout: 20_000 })
      const { notifications } = await call(userID, 'notifications.json', {})
      return notifications.map(({ headline }: NotificationRecord) => headline).join(' | ')
    },
  }
}
type Posts = Awaited<ReturnType<typeof openPosts>>

const news = { public: 2, title: 'Pool', text: '<p>Closed</p>', quorlID: 1 }
const change =
  (changes: object) =>
  ({ call }: Posts, ID: number) =>
    call(ann, `news/change/${ID}`, { ...news, ...changes })
const look = ({ get }: Posts, ID: number) => get(ben, `news.json/${ID}`)

test.for<[string, ((posts: Posts, ID: number) => unknown)[], string]>([
  ['is new', [], 'Published by Ann Lee'],
  ['is corrected', [look, change({ text: '<p>closed</p>' })], ''],
  ['says something else now', [look, change({ text: '<p>Open</p>', tellsChange: true })], 'Changed by Ann Lee'],
  [
    'has changed, and Ann says so afterwards',
    [look, change({ text: '<p>Open</p>' }), change({ text: '<p>Open</p>', tellsChange: true })],
    'Changed by Ann Lee',
  ],
  [
    'was read before Ann reminds her of it',
    [look, ({ call }, ID) => call(ann, `news/remind/${ID}/`, { unreadID: [ben] })],
    '',
  ],
  ['stands in her archive', [({ get }, ID) => get(ben, `news/archive/${ID}`)], ''],
  ['has ended', [({ db }) => db.run('UPDATE posts SET endTime = unixepoch()'), ({ db }) => closeEnded(db)], ''],
])('what somebody hears when news %s', async ([, deeds, headline]) => {
  const posts = await openPosts()
  const { ID } = (await posts.call(ann, 'news/create', news)).news
  await posts.bellOf(ben)
  for (const deed of deeds) await deed(posts, ID)
  expect(await posts.bellOf(ben)).toBe(headline)
})

test('news that went to all by mistake leave the bells of those who may not read them', async () => {
  const posts = await openPosts()
  const { ID } = (await posts.call(ann, 'news/create', news)).news
  await posts.bellOf(ben)
  const { lastNotificationID } = await posts.call(ben, 'notifications.json', {})
  await change({ public: 0, recipients: [dora] })(posts, ID)
  expect(await posts.call(ben, 'notifications.json', { lastNotificationID })).toMatchObject({ notifications: [] })
})

test('whom a handover names hears what colleagues say about it', async () => {
  const posts = await openPosts()
  const { handover } = await posts.call(ann, 'handover/create', { ...news, public: 0, recipients: [ben, dora] })
  expect(await posts.bellOf(dora)).toBe('Published by Ann Lee')
  await posts.get(dora, `handover.json/${handover.ID}`)
  const said = { subjectID: handover.ID, text: 'Until noon?', contentType: 'text/plain' }
  await posts.call(ben, 'handover/comments/create', said)
  expect([await posts.bellOf(ann), await posts.bellOf(dora)]).toEqual(['Comment by Ben Bo', 'Comment by Ben Bo'])
  // Nobody else reads it, and whoever mentions somebody is told so.
  const answer = await posts.call(ben, 'handover/comments/cannotRead', { subjectID: handover.ID, userIDs: [dora, 3] })
  expect(answer.userIDs).toEqual([3])
  await posts.get(ann, `handover/delete/${handover.ID}`)
  expect([await posts.bellOf(ann), await posts.bellOf(dora)]).toEqual(['', 'Deleted by Ann Lee'])
})

test('who is named only with a change that others hear of hears that the news are there', async () => {
  const posts = await openPosts()
  const { ID } = (await posts.call(ann, 'news/create', { ...news, public: 0, recipients: [ben] })).news
  expect(await posts.bellOf(ben)).toBe('Published by Ann Lee')
  await look(posts, ID)
  await change({ public: 0, recipients: [ben, dora], text: 'Open', tellsChange: true })(posts, ID)
  expect([await posts.bellOf(ben), await posts.bellOf(dora)]).toEqual(['Changed by Ann Lee', 'Published by Ann Lee'])
  expect(posts.db.all('SELECT * FROM notifications WHERE userID = ?', dora)).toHaveLength(1)
})

test('what was told of a post says what the post says by now', async () => {
  const posts = await openPosts()
  const { ID } = (await posts.call(ann, 'news/create', news)).news
  await posts.bellOf(ben)
  await change({ text: '<p>Open</p>' })(posts, ID)
  for (const path of ['notifications.json', 'activities.json']) {
    const told = JSON.stringify(await posts.call(ben, path, {}))
    expect([told.includes('Open'), told.includes('Closed')]).toEqual([true, false])
  }
})

test('administrators hear what is asked about the news of somebody who has left', async () => {
  const { db, bellOf, call } = await openPosts()
  const { ID } = (await call(ann, 'news/create', news)).news
  db.run('UPDATE posts SET createrID = ?', ben)
  db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", ben)
  await call(dora, 'news/comments/create', { subjectID: ID, text: 'Until noon?', contentType: 'text/plain' })
  expect(await bellOf(ann)).toBe('Comment by Dora Fox')
})
