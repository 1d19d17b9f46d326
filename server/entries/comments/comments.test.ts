/*
 * Exercises comments, mentions, replies, access and reactions of a news post through HTTP
 * requests. Each test opens a hotel, and openPost publishes a post in it and returns helpers tied
 * to that post. The steps within a test build on each other: reading an entry resolves its
 * notifications, so the place of a `read` decides what later checks see.
 */
import type { CommentRecord } from '../../../api/entries/comments.ts'
import { expect, test, vi } from 'vitest'
import { openHotel, type Hotel } from '../../testing/fixture.ts'

/** Ann publishes a post for everyone in Seaview. */
async function openPost(hotel: Hotel, fields = {}) {
  // The numbers are user IDs. Mention links and expected reactions below refer to them, for
  // example /user/show/2 for Ben.
  const [ann, ben, dora] = [hotel.enter(1), hotel.enter(2), hotel.enter(4)]
  const post = { public: 2, title: 'Tap in 214', text: '<p>It drips</p>', quorlID: 1, ...fields }
  const { news } = (await hotel.post('/news/create', post, ann)).json()
  // With a null threadID, threadFor falls back to the standard thread, which it creates for the
  // first comment.
  const subject = { subjectID: String(news.ID), quorlID: 1, contentType: 'text/html', threadID: null }
  return {
    ann,
    ben,
    dora,
    news,
    subject,
    // Fields in `more` override those of the subject. The helper returns the parsed body, so tests
    // check `error` or `success` instead of the status code.
    comment: async (who: object, text: string, more = {}) =>
      (await hotel.post('/news/comments/create', { ...subject, text, ...more }, { ...who })).json(),
    read: async (who: object) => (await hotel.get(`/news.json/${news.ID}`, { ...who })).json(),
    // Unlike `read`, a background request leaves the reader's notifications unresolved, so tests
    // can look up a comment ID first. Object.values lists integer keys in ascending order, so the
    // comments come in the order of their IDs.
    async comments(who: object): Promise<CommentRecord[]> {
      const { news: record } = (await hotel.get(`/news.json/${news.ID}?background=true`, { ...who })).json()
      return Object.values(record.commentPool.threads[0].comments)
    },
  }
}

const notificationsOf = async ({ post }: Hotel, who: object) =>
  (await post('/notifications.json', {}, { ...who })).json().notifications

test('a mention links to the comment, and is resolved by reading the entry', async () => {
  const hotel = await openHotel()
  const { ann, ben, dora, comment, comments, read, news } = await openPost(hotel)
  expect(await notificationsOf(hotel, ben)).toMatchObject([
    { itemType: 'news', itemID: news.ID, headline: 'Published by Ann Lee' },
  ])
  expect((await read(ben)).news).toMatchObject({ new: '0', previousReadTime: false })
  expect(await notificationsOf(hotel, ben)).toEqual([])

  await comment(ann, '<p><a href="/user/show/2">@Ben</a> and <a href="/user/show/3">@Cem</a>, <b>please</b> look</p>')
  const [{ ID }] = (await comments(ben)) as [CommentRecord]
  // Ben gets a single notification, since notifyOfComment takes mentioned readers out of the
  // followers before it sends the ordinary one.
  expect(await notificationsOf(hotel, ben)).toMatchObject([
    { itemTitle: 'Tap in 214', actionTypes: ['mention'], info: { scrollTo: `#comment_${ID}` } },
  ])
  expect((await notificationsOf(hotel, ben))[0].actions).toEqual([{ userID: 1, text: '@Ben and @Cem, please look' }])
  const [activity] = (await hotel.post('/activities.json', {}, dora)).json().activities
  expect(activity.info).toEqual({ scrollTo: `#comment_${ID}` })
  // Cem works in another hotel and may not read the post; Dora has no role in it.
  expect(await notificationsOf(hotel, hotel.enter(3))).toEqual([])
  // Dora still has only the notification of the post itself; the comment added no action to it.
  expect((await notificationsOf(hotel, dora))[0].actionTypes).toEqual(['create'])
  expect((await read(ben)).news.previousReadTime).toBeGreaterThan(0)
  expect(await notificationsOf(hotel, ben)).toEqual([])

  await comment(ben, '<p>Done</p>')
  expect(await notificationsOf(hotel, ann)).toMatchObject([{ headline: 'Comment by Ben Bo', actionTypes: ['comment'] }])
})

test('correcting a mention removes the notification of the wrong user', async () => {
  const hotel = await openHotel()
  const { ann, ben, dora, comment, comments, read, subject } = await openPost(hotel)
  // Clears the notifications of the new post, so that the checks below see only what the comments
  // cause.
  for (const one of [ben, dora]) await read(one)
  const naming = (userID: number) => `<p><a href="/user/show/${userID}">@Her</a>, please look</p>`
  await comment(ann, naming(2))
  const [{ ID: commentID }] = (await comments(ann)) as [CommentRecord]
  // The mention moves from user 2 to user 4. changeComment calls newlyMentioned in both
  // directions: old against new text gives 2, whose notification is resolved, and new against old
  // gives 4, who is notified.
  await hotel.post('/news/comments/saveComment', { ...subject, commentID, text: naming(4) }, ann)
  expect([await notificationsOf(hotel, ben), await notificationsOf(hotel, dora)]).toMatchObject([
    [],
    [{ actionTypes: ['mention'] }],
  ])
  // Editing a comment doesn't notify followers who have already seen it.
  await comment(dora, '<p>Which one?</p>')
  // This removes the mention of user 4. She would get an ordinary notification in its place only
  // if resolveNotifications reported that hers was unread.
  await hotel.post('/news/comments/saveComment', { ...subject, commentID, text: '<p>Please look</p>' }, ann)
  expect(await notificationsOf(hotel, dora)).toEqual([])
})

test('replies are one level deep, and stay when their parent is deleted', async () => {
  const hotel = await openHotel()
  const { ann, ben, comment, comments, subject } = await openPost(hotel)
  await comment(ben, 'first')
  const [first] = (await comments(ann)) as [CommentRecord]
  await comment(ann, 'answer', { reply: first.ID })
  const answer = (await comments(ann))[1]!
  // The replied comment is itself a reply, so parentOf stores its isReplyTo, the ID of the first
  // comment, instead of its own ID.
  await comment(ben, 'answer to it', { reply: answer.ID })
  // Only the writer of a comment or an admin may delete it. Ben is neither for Ann's answer, while
  // Ann may delete Ben's comment below without having written it.
  expect((await hotel.post('/news/comments/delete', { ...subject, id: answer.ID }, ben)).statusCode).toBe(403)
  expect((await hotel.post('/news/comments/delete', { ...subject, id: first.ID }, ann)).json().success).toBe(true)
  const { body: stream } = await hotel.post('/activities.json', {}, ann)
  expect([stream.includes('answer to it'), stream.includes('first')]).toEqual([true, false])
  // Deleting removes just the one row. The replies keep the ID of a parent that no longer exists,
  // so clients must cope with an isReplyTo that isn't in the pool.
  expect((await comments(ann)).map(({ text, isReplyTo }) => [text, isReplyTo])).toEqual([
    ['answer', first.ID],
    ['answer to it', first.ID],
  ])
})

test('users edit their own comments, as long as comments are open', async () => {
  const hotel = await openHotel()
  const { ann, ben, comment, comments, subject } = await openPost(hotel)
  // Changes the first comment of the post, whoever wrote it, and returns the error message, or
  // undefined on success.
  const save = async (who: object, text: string) => {
    const [{ ID }] = (await comments(ben)) as [CommentRecord]
    return (await hotel.post('/news/comments/saveComment', { ...subject, text, commentID: ID }, { ...who })).json()
      .error
  }
  // Markup alone doesn't count as text. The row is already inserted when saveFiles throws, so the
  // single comment expected below also shows that the transaction is rolled back.
  expect((await comment(ben, '<p><br></p>')).error).toMatch('write something')
  await comment(ben, 'mine<script>')
  expect([await save(ann, 'x'), await save(ben, 'changed')]).toEqual([expect.stringContaining('permission'), undefined])
  expect(await comments(ann)).toMatchObject([{ text: 'changed', updateTime: expect.any(Number) }])
  const stream = async () => (await hotel.post('/activities.json', {}, ann)).json().activities[0].description
  // The edit must also reach the copies of the text in the activity stream and in Ann's
  // notification.
  expect([await stream(), (await notificationsOf(hotel, ann))[0].actions[0].text]).toEqual(['changed', 'changed'])

  expect((await hotel.post('/news/comments/close', subject, ben)).statusCode).toBe(403)
  await hotel.post('/news/comments/close', subject, ann)
  // Closing blocks new comments and edits alike, because addComment and requireComment both go
  // through openThread.
  expect([(await comment(ben, 'late')).error, await save(ben, 'late')]).toEqual(
    Array(2).fill('The comments have been closed.'),
  )
  await hotel.post('/news/comments/open', subject, ann)
  expect((await comment(ben, 'in time')).success).toBe(true)
})

test('a post for one group is hidden from all others, on every route', async () => {
  const hotel = await openHotel()
  const { dora, ben, news, subject, comment, read } = await openPost(hotel, { public: 1, groupRecipients: [3] })
  const { ID } = news
  await comment(ben, 'secret')
  expect((await read(dora)).error).toBe('Read accesss denied')
  expect((await comment(dora, 'x')).error).toBe('Read accesss denied')
  const answers = await Promise.all([
    hotel.post('/news.json', { filter: '/all' }, dora),
    hotel.post('/activities.json', {}, dora),
    hotel.post('/notifications/all', {}, dora),
    hotel.post('/watchList/add/news', { id: ID }, dora),
    hotel.post('/news/reactions/react', { ...subject, reactionTypeID: 1 }, dora),
    hotel.get(`/news/reactions/users/${ID}`, dora),
  ])
  // Searches the bodies for the comment and the title, since a leak matters on each route whether
  // it answers with a list or an error.
  for (const { body } of answers) expect(body).not.toMatch(/secret|Tap/)
  // Ben can still read the post, so the checks above don't pass merely because it is hidden from
  // everyone.
  expect((await read(ben)).success).toBe(true)
})

test('reactions: each user has one', async () => {
  const hotel = await openHotel()
  const { ann, ben, news, comment, comments } = await openPost(hotel)
  const reactionTypes = { 1: { id: 1 }, 2: { id: 2 } }
  // Defines reaction types 1 and 2 only, which is why reacting with 9 fails below.
  hotel.app.db.run('UPDATE quorls SET options = ?', JSON.stringify({ momentsData: { reactionTypes } }))
  await comment(ann, 'hello')
  const [{ ID: commentID }] = (await comments(ann)) as [CommentRecord]
  const subject = { subjectID: news.ID, commentID }
  const react = async (who: object, reactionTypeID: string) =>
    (await hotel.post('/news/reactions/comments/react', { ...subject, reactionTypeID }, { ...who })).json()
  await react(ann, '1')
  await react(ben, '1')
  // Ben's second reaction replaces his first. If both were kept, the summary would be { 1: 2, 2: 1
  // }.
  expect((await react(ben, '2')).data).toEqual({ reactionTypeID: 2, reactionPoolSummary: { 1: 1, 2: 1 } })
  expect((await react(ben, '9')).success).toBe(false)
  // The refused reaction 9 has left Ben's earlier choice in place. reactionTypeID is that of the
  // reader, here Ben.
  expect((await comments(ben))[0]!.subjectReactionPool).toEqual({
    reactionPoolSummary: { 1: 1, 2: 1 },
    reactionTypeID: 2,
  })
  const users = await hotel.get(`/news/reactions/comments/users/${news.ID}?commentID=${commentID}`, ann)
  expect(users.json().data).toEqual([
    { subjectID: 1, reactionType: { id: 1 } },
    { subjectID: 2, reactionType: { id: 2 } },
  ])
  // A type that nobody uses any more disappears from the summary instead of staying with a count
  // of 0.
  const undone = await hotel.post('/news/reactions/comments/unreact', subject, ben)
  expect(undone.json().data).toEqual({ reactionPoolSummary: { 1: 1 } })
})

test('a comment that was queued offline shows when it was written, and counts as new', async () => {
  const hotel = await openHotel()
  const { ann, ben, comment, comments, subject } = await openPost(hotel)
  const now = Math.floor(Date.now() / 1000)
  await comment(ann, 'The pump leaks', { createTime: now - 3600 })
  // A delay of one second doesn't count as queued, so writtenTime stays null in the row and
  // omitNulls leaves it out of the record.
  await comment(ann, 'It is dry again', { createTime: now - 1 })
  const [late, prompt] = (await comments(ben)) as [CommentRecord, CommentRecord]
  expect(late.writtenTime).toBe(now - 3600)
  expect(late.createTime).toBeGreaterThanOrEqual(now)
  expect(prompt.writtenTime).toBeUndefined()

  const save = async (text: string, createTime?: number) =>
    (await hotel.post('/news/comments/saveComment', { ...subject, text, createTime, commentID: late.ID }, ann))
      .statusCode
  // Queued changes are applied in order, though they arrive together, but they don't overwrite a later change from
  // another device.
  expect([await save('It leaks a lot', now - 900), await save('It leaks a bit', now - 800)]).toEqual([200, 200])
  // The change without a createTime is stored with the current time. The next one was written 300
  // seconds before that, which is over the limit of 60, so it is refused with 409.
  expect([await save('It is the valve'), await save('It leaks less', now - 300)]).toEqual([200, 409])
  expect((await comments(ben))[0]!.text).toBe('It is the valve')

  // The first change arrives within a minute. The second has to wait for the response to the first, and is accepted
  // although it arrives later.
  vi.useFakeTimers({ toFake: ['Date'], now: (now + 140) * 1000 })
  // Only Date is faked, so real timers keep running during the requests. This change is 40 seconds
  // late, which doesn't count as queued, and gets its arrival time, now + 140.
  const first = await save('It is the old valve', now + 100)
  // The second change is 65 seconds late, so its own time, now + 110, applies. That is 30 seconds
  // before the stored now + 140, less than a minute, so it is no conflict. The later of the two
  // times is kept as updateTime.
  vi.setSystemTime((now + 175) * 1000)
  expect([first, await save('It is the new valve', now + 110)]).toEqual([200, 200])
  vi.useRealTimers()
})
