import { expect, test, vi } from 'vitest'
import type { NotificationRecord } from '../../api/entries/notifications.ts'
import { resolveEnded } from '../entries/notifications/resolveEnded.ts'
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
    /** Returns the headlines in a user's notification list, once all notifications were sent. */
    async headlinesOf(userID: number): Promise<string> {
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
  [
    'has a new text, and Ann notifies of it',
    [look, change({ text: '<p>Open</p>', tellsChange: true })],
    'Changed by Ann Lee',
  ],
  [
    'has a new text, and Ann notifies of it later',
    [look, change({ text: '<p>Open</p>' }), change({ text: '<p>Open</p>', tellsChange: true })],
    'Changed by Ann Lee',
  ],
  [
    'was read before Ann sends a reminder',
    [look, ({ call }, ID) => call(ann, `news/remind/${ID}/`, { unreadID: [ben] })],
    '',
  ],
  ['was archived', [({ get }, ID) => get(ben, `news/archive/${ID}`)], ''],
  ['has ended', [({ db }) => db.run('UPDATE posts SET endTime = unixepoch()'), ({ db }) => resolveEnded(db)], ''],
])('notification when news %s', async ([, steps, headline]) => {
  const posts = await openPosts()
  const { ID } = (await posts.call(ann, 'news/create', news)).news
  await posts.headlinesOf(ben)
  for (const step of steps) await step(posts, ID)
  expect(await posts.headlinesOf(ben)).toBe(headline)
})

test('news that was sent to all by mistake disappears from the notifications of users who may no longer read it', async () => {
  const posts = await openPosts()
  const { ID } = (await posts.call(ann, 'news/create', news)).news
  await posts.headlinesOf(ben)
  const { lastNotificationID } = await posts.call(ben, 'notifications.json', {})
  await change({ public: 0, recipients: [dora] })(posts, ID)
  expect(await posts.call(ben, 'notifications.json', { lastNotificationID })).toMatchObject({ notifications: [] })
})

test('recipients of a handover are notified of comments', async () => {
  const posts = await openPosts()
  const { handover } = await posts.call(ann, 'handover/create', { ...news, public: 0, recipients: [ben, dora] })
  expect(await posts.headlinesOf(dora)).toBe('Published by Ann Lee')
  await posts.get(dora, `handover.json/${handover.ID}`)
  const said = { subjectID: handover.ID, text: 'Until noon?', contentType: 'text/plain' }
  await posts.call(ben, 'handover/comments/create', said)
  expect([await posts.headlinesOf(ann), await posts.headlinesOf(dora)]).toEqual([
    'Comment by Ben Bo',
    'Comment by Ben Bo',
  ])
  // Only recipients may read the handover, so the app can warn users who mention somebody else.
  const answer = await posts.call(ben, 'handover/comments/cannotRead', { subjectID: handover.ID, userIDs: [dora, 3] })
  expect(answer.userIDs).toEqual([3])
  await posts.get(ann, `handover/delete/${handover.ID}`)
  expect([await posts.headlinesOf(ann), await posts.headlinesOf(dora)]).toEqual(['', 'Deleted by Ann Lee'])
})

test('a recipient who is added with a change is notified of new news, not of the change', async () => {
  const posts = await openPosts()
  const { ID } = (await posts.call(ann, 'news/create', { ...news, public: 0, recipients: [ben] })).news
  expect(await posts.headlinesOf(ben)).toBe('Published by Ann Lee')
  await look(posts, ID)
  await change({ public: 0, recipients: [ben, dora], text: 'Open', tellsChange: true })(posts, ID)
  expect([await posts.headlinesOf(ben), await posts.headlinesOf(dora)]).toEqual([
    'Changed by Ann Lee',
    'Published by Ann Lee',
  ])
  expect(posts.db.all('SELECT * FROM notifications WHERE userID = ?', dora)).toHaveLength(1)
})

test('notifications and activities show the current text of a post', async () => {
  const posts = await openPosts()
  const { ID } = (await posts.call(ann, 'news/create', news)).news
  await posts.headlinesOf(ben)
  await change({ text: '<p>Open</p>' })(posts, ID)
  for (const path of ['notifications.json', 'activities.json']) {
    const shown = JSON.stringify(await posts.call(ben, path, {}))
    expect([shown.includes('Open'), shown.includes('Closed')]).toEqual([true, false])
  }
})

test('administrators are notified of comments on the news of a former member', async () => {
  const { db, headlinesOf, call } = await openPosts()
  const { ID } = (await call(ann, 'news/create', news)).news
  db.run('UPDATE posts SET createrID = ?', ben)
  db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", ben)
  await call(dora, 'news/comments/create', { subjectID: ID, text: 'Until noon?', contentType: 'text/plain' })
  expect(await headlinesOf(ann)).toBe('Comment by Dora Fox')
})
