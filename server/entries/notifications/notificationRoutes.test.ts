import type { PostRecord } from '../../../api/posts/posts.ts'
import { expect, test, vi } from 'vitest'
import { openHotel, type Hotel } from '../../testing/fixture.ts'
import { requestAction, resolveActionRequests, notify } from './notify.ts'

const openPost = { readPublic: 2, options: '{}', tags: '', createrID: 1, createTime: 1, lastAction: 1 }

async function openPosts(hotel: Hotel, titles: string[]) {
  const [ann, ben] = [hotel.enter(1), hotel.enter(2)]
  const IDs: number[] = []
  for (const title of titles) {
    const answer = await hotel.post('/news/create', { public: 2, title, text: 'x', quorlID: 1 }, ann)
    IDs.push(answer.json().news.ID)
  }
  const ask = async (path: string, body: object = {}, who = ben) => (await hotel.post(path, body, who)).json()
  return { ann, ben, IDs, ask }
}

test('returns new notifications, and nothing if there are none', async () => {
  const hotel = await openHotel()
  const { ben, ask } = await openPosts(hotel, ['one', 'two'])
  const { notifications, lastNotificationID } = await ask('/notifications.json', { lastNotificationID: 0 })
  expect(notifications.map((one: { itemTitle: string }) => one.itemTitle)).toEqual(['two', 'one'])
  expect(await ask('/notifications.json', { lastNotificationID })).toEqual({ success: true })

  // A notification that is dismissed on one device disappears from the others, too, but stays on the page of all
  // notifications.
  const hide = (IDs: number[]) => hotel.get(`/notification/delete?notificationIDString=${IDs.join('|')}`, ben)
  expect((await hide(notifications[0].notificationIDs)).json()).toEqual({ success: true })
  expect((await ask('/notifications.json', { lastNotificationID })).notifications).toMatchObject([{ itemTitle: 'one' }])
  expect((await ask('/notifications/all')).notifications).toHaveLength(2)

  const actionID = notifications[0].notificationIDs[0]
  expect((await ask('/fwd.json', { actionID, safe: true })).item).toMatchObject({ itemType: 'news', itemID: 2 })
  expect((await ask('/fwd.json', { actionID, safe: true }, hotel.enter(4))).success).toBe(false)
})

test('changes made after a device loaded an entry stay unread when the entry is read offline', async () => {
  const hotel = await openHotel()
  const { ann, ben, IDs, ask } = await openPosts(hotel, ['one', 'two'])
  hotel.app.db.run('UPDATE notifications SET timestamp = timestamp - 100 WHERE entryID = ?', IDs[0]!)
  for (const ID of IDs) await hotel.get(`/news.json/${ID}?age=50`, ben)
  expect((await ask('/notifications.json')).notifications).toMatchObject([{ itemTitle: 'two' }])
  // A comment that was written offline doesn't mark the notifications as read, either.
  const now = Math.floor(Date.now() / 1000)
  const comment = { subjectID: IDs[1], text: 'x', contentType: 'text/html', createTime: now - 70 }
  const sent = { ...ben, 'x-request-time': String(now) }
  expect((await ask('/news/comments/create', comment, sent)).success).toBe(true)
  expect((await ask('/notifications.json')).notifications).toMatchObject([{ itemTitle: 'two' }])
  // Other users see when Ben read the entry, whatever the age of his cached copy.
  const timeIn = ({ roles }: PostRecord) => roles.find(({ objID }) => objID === 2)!.firstReadTime!
  const readTime = async (who: typeof ann) => timeIn((await hotel.get(`/news.json/${IDs[0]}`, who)).json().news)
  expect(await readTime(ann)).toBeGreaterThan(now - 40)
  // Users who don't manage the entry see only on which day others read it, not when.
  const dora = hotel.enter(4)
  await hotel.get(`/news/like?newsID=${IDs[0]}`, ben)
  const { news } = (await hotel.post('/news.json', { filter: '/all' }, dora)).json() as { news: PostRecord[] }
  const inList = timeIn(news.find(({ ID }) => ID === IDs[0])!)
  expect([await readTime(dora), inList].map(time => time % 86_400)).toEqual([0, 0])
})

test('a user who muted an entry is notified only of mentions', async () => {
  const hotel = await openHotel()
  const { ann, ben, IDs, ask } = await openPosts(hotel, ['one'])
  const comment = (text: string) =>
    ask('/news/comments/create', { subjectID: IDs[0], text, contentType: 'text/html', threadID: null }, ann)
  await ask('/news/ignore', { id: IDs[0] })
  await hotel.get(`/news/observe/${IDs[0]}`, ben)
  await hotel.get(`/news.json/${IDs[0]}`, ben)
  await comment('to nobody')
  expect((await ask('/notifications.json')).notifications).toEqual([])
  await comment('<a href="/user/show/2">@Ben</a>')
  expect((await ask('/notifications.json')).notifications).toMatchObject([{ actionTypes: ['mention'] }])
  await ask('/news/unignore', { id: IDs[0] })
  await comment('to those who follow')
  const [{ actionTypes, actions }] = (await ask('/notifications.json')).notifications
  expect(actionTypes).toEqual(['comment', 'mention'])
  expect(actions).toMatchObject([{ text: '@Ben' }, { text: 'to those who follow' }])
})

test('action requests stay above later notifications, and are included when the list is cut off', async () => {
  const { app, post, enter } = await openHotel()
  app.db.run(`UPDATE quorls SET products = '["tasks2"]'`)
  const ben = enter(2)
  const entryOf = (ID: number) => ({ kind: 'news', ID, dayID: 0, quorlID: 1 })
  app.db.transaction(() => {
    for (let ID = 1; ID <= 120; ID++) {
      app.db.insert('posts', { ID, kind: 'news', quorlID: 1, title: `news ${ID}`, text: '', ...openPost })
      notify(app.db, { entry: entryOf(ID), action: 'create', userID: 1 }, [2])
    }
    for (const ID of [1, 120]) requestAction(app.db, { entry: entryOf(ID), action: 'remind', userID: 1 }, [2])
    for (const action of ['edit', 'comment'] as const) notify(app.db, { entry: entryOf(1), action, userID: 4 }, [2])
  })
  const { notifications } = (await post('/notifications.json', {}, ben)).json()
  expect(notifications).toHaveLength(100)
  expect(notifications[0]).toMatchObject({ itemTitle: 'news 1', headline: 'Reminder from Ann Lee' })
  expect(notifications[0].actionTypes).toEqual(['comment', 'edit', 'remind', 'create'])

  const entryRef = { kind: 'news', ID: 1, dayID: 0 }
  app.db.transaction(() => resolveActionRequests(app.db, entryRef, { people: [2] }))
  const [first] = (await post('/notifications.json', {}, ben)).json().notifications
  expect(first.headline).toBe('Comment by Dora Fox')
})

test('a reminder becomes one notification when it is due', async () => {
  const hotel = await openHotel()
  const { ben, IDs, ask } = await openPosts(hotel, ['one'])
  await hotel.get(`/news.json/${IDs[0]}`, ben)
  const remindTime = Math.floor(Date.now() / 1000) + 100
  const added = await ask('/watchList/add/news', { id: IDs[0], tags: 'pool,spa', notes: 'towels', remindTime })
  expect(added.item).toMatchObject({ itemType: 'news', headline: 'one', tags: 'pool,spa', remindTime })
  await ask('/watchList/add/news', { id: IDs[0], listType: 'favList', remindTime })
  // If a device that doesn't know of the bookmark yet adds it again, the bookmark keeps its note and reminder.
  expect((await ask('/watchList/add/news', { id: IDs[0] })).item).toMatchObject({ notes: 'towels', remindTime })

  const before = await ask('/notifications.json')
  expect(before.notifications).toEqual([])
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 200_000 })
  const { notifications } = await ask('/notifications.json', { lastNotificationID: before.lastNotificationID })
  vi.useRealTimers()
  expect(notifications).toMatchObject([
    { actionTypes: ['reminder'], info: { deactivateOnClick: true }, actions: [{ text: 'towels' }] },
  ])
  expect((await ask('/notifications.json')).notifications).toHaveLength(1)

  await ask('/watchList/remove/news', { id: IDs[0] })
  expect((await ask('/notifications.json')).notifications).toEqual([])
  const lists = (await hotel.get('/watchList/get', ben)).json()
  expect([lists.items.length, lists.favList[0].remindTime, lists.showOptions]).toEqual([
    0,
    undefined,
    { watchList: true, favList: false },
  ])
})

test('the activity stream has pages, and filters by quorl, user and type', async () => {
  const hotel = await openHotel()
  const { ann, IDs, ask } = await openPosts(
    hotel,
    Array.from({ length: 40 }, (_, at) => `post ${at}`),
  )
  const first = await ask('/activities.json', { type: 'Activitystream' })
  const second = await ask('/activities.json', { first: first.next })
  expect([first.showMore, second.showMore]).toEqual([true, false])
  const seen = [...first.activities, ...second.activities].map(({ itemID }) => itemID)
  expect(seen).toEqual([...IDs].reverse())
  for (const [body, count] of [
    [{ quorlID: 2 }, 0],
    [{ userID: '2' }, 0],
    [{ userID: '1' }, 30],
    [{ activityTypes: ['idea', 'tool'] }, 0],
    [{ activityTypes: ['idea', 'news'] }, 30],
  ] as const) {
    expect((await ask('/activities.json', body, ann)).activities).toHaveLength(count)
  }
  await hotel.get(`/news/delete/${IDs[39]}`, ann)
  expect((await ask('/activities.json')).activities[0].headline).toBe('post 38')
  expect((await ask('/activities/removeActivity', { ID: first.activities[5].ID })).success).toBe(false)
})

test('a deleted entry can be removed from the watch list, since devices may still show it', async () => {
  const { ask } = await openPosts(await openHotel(), [])
  expect(await ask('/watchList/remove/news', { id: 1 })).toEqual({ success: true })
})
