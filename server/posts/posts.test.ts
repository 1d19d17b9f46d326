import { areas } from '../../api/org/entryTypes.ts'
import { postFormatOf, type PostRecord } from '../../api/posts/posts.ts'
import { cpSync } from 'node:fs'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createApp } from '../app.ts'
import { unixNow } from '../core/time/time.ts'
import { openHotel, temporaryFolder } from '../testing/fixture.ts'
import { recipientsOf } from './records.ts'
import { postRights, type PostRelation } from './rights.ts'
import { notifyPublished } from './notify.ts'

const post = { public: 2, title: 'Pool', text: '<p>Closed</p>', quorlID: 1 }

test('returns the invalid fields of a post, and rejects users who may not write one', async () => {
  const hotel = await openHotel()
  const ann = hotel.enter(1)
  const save = async (fields: object, who = ann) =>
    (await hotel.post('/news/create', { ...post, ...fields }, who)).json()
  const invalid = await save({ title: ' ', text: '<p><br></p>', tags: 'x'.repeat(101) })
  expect(invalid.dataValidation.fields.map((field: { name: string }) => field.name)).toEqual(['title', 'text', 'tags'])
  expect((await save({ public: 1 })).error).toMatch('who can read')
  // Groups of other quorls are ignored.
  expect((await save({ public: 1, groupRecipients: [2] })).success).toBe(false)
  for (const [who, quorlID] of [
    [hotel.enter(2), 1],
    [hotel.enter(3), 1],
  ] as const) {
    expect((await save({ quorlID }, who)).success).toBe(false)
  }
  expect((await save({})).news).toMatchObject({ title: 'Pool', new: '0', recipientCount: 3 })
})

test('lists, archive and unread marks are different for each user', async () => {
  const hotel = await openHotel()
  const [ann, ben] = [hotel.enter(1), hotel.enter(2)]
  const IDs: Record<string, number> = {}
  for (const [title, fields] of Object.entries({
    all: {},
    kitchen: { public: 1, groupRecipients: [3] },
    admins: { public: 1, groupRecipients: [1] },
  })) {
    IDs[title] = (await hotel.post('/news/create', { ...post, ...fields, title }, ann)).json().news.ID
  }
  const list = async (body: object, who = ben) => {
    const { news } = (await hotel.post('/news.json', body, who)).json()
    return news.map(({ title }: PostRecord) => title)
  }
  const mark = (word: string, ID: number) => hotel.get(`/news/${word}/${ID}`, ben)
  await hotel.get(`/news.json/${IDs.kitchen}`, ben)
  expect(await list({ filter: '/all' })).toEqual(['kitchen', 'all'])
  expect(await list({ filter: '/all', sort: 'constructor' })).toEqual(['kitchen', 'all'])
  const unreadFirst = { filter: '/all', sort: 'unreadFirst' }
  expect([await list(unreadFirst), await list({ ...unreadFirst, first: 1 })]).toEqual([['all', 'kitchen'], ['kitchen']])
  expect(await list({ filter: '/mine/byMe' })).toEqual([])
  expect(await list({ filter: '/mine/byMe' }, ann)).toEqual(['admins', 'kitchen', 'all'])
  expect(await list({ unreadOnly: '1' })).toEqual(['all'])
  expect(await list({ singleItem: 1, ID: IDs.admins })).toEqual([])
  await mark('markUnread', IDs.kitchen!)
  await mark('archive', IDs.all!)
  expect([await list({ unreadOnly: true }), await list({ filter: '/myArchive' })]).toEqual([['kitchen'], ['all']])

  const chosen = { newsList: [IDs.all, 99_999] }
  expect((await hotel.post(`/news/unarchive/${IDs.all}`, chosen, ben)).json()).toEqual({ success: true })
  expect(await list({ filter: '/myArchive' })).toEqual([])
  const forOthers = { ...post, title: 'for others', public: 1, groupRecipients: [1], groupsAllowed: [3] }
  await mark('archive', (await hotel.post('/news/create', forOthers, ann)).json().news.ID)
  expect(await list({ filter: '/myArchive' })).toEqual(['for others'])

  expect((await mark('delete', IDs.kitchen!)).statusCode).toBe(403)
  const roleAfter = async (like: string, key = '') => {
    await hotel.get(`/news/like?newsID=${IDs.kitchen}${like}`, { ...ben, ...(key && { 'x-request-key': key }) })
    const { news } = (await hotel.get(`/news.json/${IDs.kitchen}`, ann)).json()
    return news.roles.find((role: { objID: number }) => role.objID === 2).roles
  }
  expect(await roleAfter('', 'one')).toBe('recipient liker')
  // A retry with the same key, after a lost response, doesn't change the like again.
  expect(await roleAfter('', 'one')).toBe('recipient liker')
  expect(await roleAfter('&likes=true')).toBe('recipient liker')
  expect(await roleAfter('')).toBe('recipient')
})

test('a post appears at its publication time, and ends by itself', async () => {
  const hotel = await openHotel()
  const [ann, ben] = [hotel.enter(1), hotel.enter(2)]
  const { db } = hotel.app
  const call = async (path: string, body: object, who = ben) => (await hotel.post(path, body, who)).json()
  const titles = async (filter: string, who = ben) =>
    (await call('/news.json', { filter }, who)).news.map(({ title }: PostRecord) => title)
  const noticesOf = async (who: typeof ben) => (await call('/notifications.json', {}, who)).notifications.length

  const later = { publishTime: 'datetime', publishDate: '01.02.2099 08:00', deactivate: 'time', deactivateTime: 2 }
  const { news } = await call('/news/create', { ...post, ...later }, ann)
  expect(news.isPlanned).toBe(true)
  expect([await titles('/all'), await titles('/unpublished', ann), await noticesOf(ben)]).toEqual([[], ['Pool'], 0])
  expect((await hotel.get(`/news.json/${news.ID}`, ben)).statusCode).toBe(403)

  db.run('UPDATE posts SET createTime = ? WHERE ID = ?', unixNow() - 60, news.ID)
  notifyPublished(db)
  notifyPublished(db)
  expect([await titles('/all'), await noticesOf(ben)]).toEqual([['Pool'], 1])

  // "After two days" means two days from now, if the post was published long ago.
  db.run('UPDATE posts SET createTime = 1 WHERE ID = ?', news.ID)
  await call(`/news/change/${news.ID}`, { ...post, deactivate: 'time', deactivateTime: 2.5 }, ann)
  expect(await titles('/mine')).toEqual(['Pool'])
  await call(`/news/change/${news.ID}`, { ...post, deactivate: 'activity', deactivateActivity: 1 }, ann)
  expect(await titles('/mine')).toEqual(['Pool'])
  await call('/news/comments/create', { subjectID: news.ID, text: 'Nice', contentType: 'text/plain' })
  expect([await titles('/mine'), await titles('/myArchive')]).toEqual([[], ['Pool']])
  await call(`/news/change/${news.ID}`, { ...post, deactivate: 'activity', deactivateActivity: 1 }, ann)
  expect(await titles('/mine')).toEqual([])
})

test('all readers are notified of a post once, even if the server is killed meanwhile', async () => {
  const hotel = await openHotel()
  const { db, settings } = hotel.app
  const ann = hotel.enter(1)
  const last = 1000
  db.transaction(() => {
    for (let ID = 5; ID <= last; ID++) {
      db.insert('users', {
        ID,
        login: `u${ID}`,
        name: 'x',
        givenName: 'x',
        surName: 'x',
        homequorlID: 1,
        lastChange: 1,
      })
      db.insert('memberships', { quorlID: 1, userID: ID, states: ID === last - 1 ? 'noNews' : '' })
    }
  })
  const notifiedUsers = ({ db }: Pick<typeof hotel.app, 'db'>, ID: number) =>
    db.all<{ userID: number }>('SELECT userID FROM notifications WHERE entryID = ? ORDER BY userID', ID)
  const allNotified = ({ db }: Pick<typeof hotel.app, 'db'>) =>
    vi.waitFor(() => expect(db.all('SELECT * FROM postsBeingTold')).toEqual([]), { timeout: 10_000 })
  const write = async (title: string) => (await hotel.post('/news/create', { ...post, title }, ann)).json().news.ID

  const pool = await write('Pool')
  // The data folder that a killed server leaves behind.
  const dataDir = temporaryFolder()
  cpSync(settings.dataDir, dataDir, { recursive: true })
  expect(notifiedUsers(hotel.app, pool).length).toBeLessThan(last / 2)
  db.run('DELETE FROM memberships WHERE userID = ?', last)
  const spa = await write('Spa')
  await hotel.get(`/news/delete/${spa}`, ann)
  await allNotified(hotel.app)
  const readers = [2, 4, ...Array.from({ length: last - 6 }, (_, at) => at + 5)].map(userID => ({ userID }))
  expect([notifiedUsers(hotel.app, pool), notifiedUsers(hotel.app, spa)]).toEqual([readers, []])

  const next = await createApp({ ...settings, dataDir })
  onTestFinished(() => next.close())
  await allNotified(next)
  expect(notifiedUsers(next, pool)).toEqual([...readers, { userID: last }])
  db.run('DELETE FROM memberships WHERE userID > 4')
})

test('users who are added to a handover are notified, and nobody twice', async () => {
  const hotel = await openHotel()
  const ann = hotel.enter(1)
  const write = async (path: string, recipients: number[], more: object = {}) =>
    (await hotel.post(path, { ...post, public: 1, recipients, ...more }, ann)).json().handover
  const { ID } = await write('/handover/create', [2])
  await write(`/handover/change/${ID}`, [2, 4])
  // Saving a post without changes isn't recorded as an activity.
  const changes = () => hotel.app.db.all("SELECT ID FROM activities WHERE action = 'edit'").length
  const before = changes()
  await write(`/handover/change/${ID}`, [2, 4])
  expect([before, changes()]).toEqual([1, 1])
  // Nobody is notified of a post that isn't published yet, whatever happens to it.
  const later = { publishTime: 'datetime', publishDate: `@${unixNow() + 3600}` }
  const planned = await write('/handover/create', [2], later)
  const comment = { subjectID: planned.ID, text: 'Not yet', contentType: 'text/plain' }
  await hotel.post('/handover/comments/create', comment, ann)
  await hotel.get(`/handover/delete/${planned.ID}`, ann)
  const notifications = hotel.app.db.all('SELECT userID, action FROM notifications ORDER BY userID')
  expect(notifications).toEqual([2, 4].map(userID => ({ userID, action: 'create' })))
})

test.each([
  ['news', 'news/create', 'news.json', { sort: 'unreadFirst' }],
  ['handover', 'handover/create', 'handover.json', { periodStart: '@1' }],
  ['idea', 'ideas/save', 'ideas.json', { sort: 'state', state: 'yellow' }],
] as const)('%s: creates, lists and finds posts, and notifies of comments', async (kind, save, list, filters) => {
  const hotel = await openHotel()
  const [ann, ben] = [hotel.enter(1), hotel.enter(2)]
  const call = async (path: string, body: object, who = ben) => (await hotel.post(`/${path}`, body, who)).json()
  const { path, list: key } = postFormatOf(kind)
  const people = { public: 1, recipients: [2] }
  const { ID } = (await call(save, { ...post, ...people }, ann))[kind]
  await call(`${path}/comments/create`, { subjectID: ID, text: 'Splash', contentType: 'text/plain' }, ann)
  const words = { q: 'splash', type: areas[kind].search }
  expect((await call(list, filters))[key]).toMatchObject([{ ID, title: 'Pool', new: '1', commentCount: 1 }])
  expect((await call('sphinxSearch.json', { ...words, listingObj: true })).results).toMatchObject([{ ID, new: '1' }])
  expect((await call('notifications.json', {})).notifications).toMatchObject([{ itemType: kind, itemID: ID }])
  expect((await call(list, {}, hotel.enter(4)))[key]).toEqual([])
})

test.each([
  ['news', 'for everybody', { public: 2 }, false, [1, 2]],
  ['handover', 'for a group of this user', { public: 1, groupRecipients: [3] }, true, [2, 4]],
  ['handover', 'for another user, though everybody may read it', { public: 2, recipients: [1] }, false, [1]],
] as const)('%s %s, and an external user', async (kind, _for, fields, reads, counted) => {
  const hotel = await openHotel()
  const [ann, dora] = [hotel.enter(1), hotel.enter(4)]
  hotel.app.db.run("UPDATE memberships SET states = 'external' WHERE userID = 4")
  hotel.app.db.run('INSERT INTO groupMembers (groupID, userID) VALUES (3, 4)')
  const written = (await hotel.post(`/${kind}/create`, { ...post, ...fields }, ann)).json()[kind]
  const listed = (await hotel.post(`/${kind}.json`, { filter: '/all' }, dora)).json()[postFormatOf(kind).list]
  expect(listed).toHaveLength(reads ? 1 : 0)
  expect((await hotel.get(`/${kind}.json/${written.ID}`, dora)).statusCode).toBe(reads ? 200 : 403)
  expect(recipientsOf(hotel.app.db, written)).toEqual(counted)
})

const nobody: PostRelation = {
  isCreater: false,
  isAdmin: false,
  isRecipient: false,
  canWrite: false,
  canSchedule: false,
  canSetStatus: false,
  canEditTemplate: false,
}
test.each<[who: string, Partial<PostRelation>, recipientEdit: 0 | 1, can: string]>([
  ['a reader', { isRecipient: true }, 0, 'comment'],
  ['the author', { isCreater: true }, 0, 'comment edit delete close'],
  ['an administrator', { isAdmin: true }, 0, 'comment edit delete close'],
  [
    'a recipient who may write posts, if recipients may edit',
    { isRecipient: true, canWrite: true },
    1,
    'comment edit close',
  ],
  ['a recipient who may not write posts, if recipients may edit', { isRecipient: true }, 1, 'comment edit'],
  ['a user who is no recipient', { canWrite: true }, 1, 'comment'],
])('rights on a post: %s', (_who, part, recipientEdit, can) => {
  const rights = Object.entries(postRights({ recipientEdit }, { ...nobody, ...part }))
  const isOwnAffair = (right: string) => ['ignore', 'prepare', 'extract'].includes(right)
  expect(rights.flatMap(([right, has]) => (has && !isOwnAffair(right) ? right : [])).join(' ')).toBe(can)
})
