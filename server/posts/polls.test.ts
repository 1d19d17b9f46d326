import type { PollRecord } from '../../api/posts/polls.ts'
import { invalidatesVotes } from '../../api/posts/polls.ts'
import { expect, test } from 'vitest'
import { unixNow } from '../core/time/time.ts'
import { openHotel } from '../testing/fixture.ts'
import { resolveEnded } from '../entries/notifications/resolveEnded.ts'
import { remindOfPolls } from './polls.ts'

/** Creates a hotel with a news post for everybody, and a poll by Ann. */
async function openPoll(fields: object = {}) {
  const hotel = await openHotel()
  const [ann, ben] = [hotel.enter(1), hotel.enter(2)]
  const call = async (path: string, body: object, who = ben) => (await hotel.post(path, body, who)).json()
  const post = { public: 2, title: 'Outing', text: '<p>Where to?</p>', quorlID: 1 }
  const { ID: subjectID } = (await call('/news/create', post, ann)).news
  const form = { subjectID, title: 'Where to?', answers: ['Sea', '', 'Hills', 'Town'], choice: 0, ...fields }
  expect(await call('/news/poll/create', form, ann)).toEqual({ success: true })
  const read = async (who = ben): Promise<PollRecord> =>
    (await hotel.get(`/news.json/${subjectID}`, who)).json().news.poll
  const { ID: pollID, answers } = await read()
  const vote = (positions: number[], who = ben) =>
    call('/news/poll/vote', { return: '', subjectID, pollID, answer: positions.map(at => answers[at]!.ID) }, who)
  const edit = async (changed: object) => {
    const stillAnswers = Object.fromEntries(answers.map(({ ID, text }) => [ID, text]))
    return call('/news/poll/edit', { ...form, answers: [], stillAnswers, ...changed }, ann)
  }
  return { hotel, ann, ben, call, read, vote, edit, subjectID, pollID }
}

test('a vote replaces the previous one, and counts once however often it is sent', async () => {
  const { read, vote, ann, call, subjectID, pollID } = await openPoll({ multipleChoice: 2 })
  await Promise.all(Array.from({ length: 20 }, () => vote([0, 1])))
  await vote([2], ann)
  expect((await vote([0, 1, 2])).error).toMatch('too many')
  expect(await read()).toMatchObject({ answers: [{ count: 1 }, { count: 1 }, { count: 1 }], answeredCount: 2 })
  expect((await read()).replies).toHaveLength(3)
  const unknown = { return: '', subjectID, pollID, answer: [99] }
  expect((await call('/news/poll/vote', unknown)).error).toMatch('have changed')
  // Ben can't delete the poll, since he may not manage the post.
  expect((await call('/news/poll/delete', { subjectID, pollID })).success).toBe(false)
  await call('/news/poll/delete', { subjectID, pollID }, ann)
  expect(await read()).toBeUndefined()
})

test('anonymous votes are shown to nobody, even when the poll is no longer anonymous', async () => {
  const { hotel, read, vote, edit, ann } = await openPoll({ anonymous: true })
  await vote([0])
  const { replies, answeredCount, answers } = await read(ann)
  expect([replies, answeredCount, answers[0]!.count]).toEqual([[], 1, 0])
  expect((await read()).replies).toHaveLength(1)
  for (const who of [ann, hotel.enter(4)]) await vote([0], who)
  expect((await read(ann)).answers[0]!.count).toBe(3)
  await edit({ anonymous: false, deleteReplies: false })
  expect(await read(ann)).toMatchObject({ anonymous: false, answeredCount: 0, replies: [] })
})

test('no change of an anonymous poll reveals how a user has voted', async () => {
  const { hotel, read, vote, edit, ann } = await openPoll({ anonymous: true })
  const { answers } = await read(ann)
  const takeOut = (at: number) => {
    const stillAnswers = Object.fromEntries(answers.toSpliced(at, 1).map(({ ID, text }) => [ID, text]))
    return edit({ stillAnswers, recipientChoice: -1, keepVotes: true })
  }
  await vote([0])
  // The error must not reveal which answers have votes.
  for (const at of [0, 1, 2]) expect(await takeOut(at)).toMatchObject({ success: false, votes: 'all' })
  await edit({ recipientChoice: 3, recipients: [2], keepVotes: true })
  expect(await read(ann)).toMatchObject({
    recipientCount: 1,
    answeredCount: 1,
    answers: answers.map(() => ({ count: 0 })),
  })
  await edit({ recipientChoice: 4, keepVotes: true })
  for (const who of [ann, hotel.enter(4)]) await vote([1], who)
  for (const at of [0, 1]) expect(await takeOut(at)).toMatchObject({ success: false, votes: 'all' })
  // Removing an answer deletes no votes if everybody can see that it has none.
  expect(await takeOut(2)).toEqual({ success: true })
  expect((await read(ann)).answeredCount).toBe(3)
  await edit({ stillAnswers: Object.fromEntries(answers.slice(1).map(({ ID, text }) => [ID, text])) })
  expect((await read(ann)).recipients.answered).toEqual([])
})

test('a change that would delete votes is rejected until it is confirmed', async () => {
  const { hotel, read, vote, edit } = await openPoll({ choice: 0 })
  const [first, ...others] = (await read()).answers
  const stillAnswers = Object.fromEntries(others.map(({ ID, text }) => [ID, text]))
  expect(await edit({ choice: 1, keepVotes: true })).toEqual({ success: true })
  await edit({ choice: 0 })
  await vote([0])
  expect(await edit({ choice: 1, keepVotes: true })).toMatchObject({ success: false, votes: 'all' })
  expect(await edit({ stillAnswers, keepVotes: true })).toMatchObject({ success: false, votes: 'removed' })
  expect((await read()).answers[0]).toEqual({ ...first, count: 1 })
  expect(await edit({ stillAnswers, keepVotes: false })).toEqual({ success: true })
  // Ben is asked to vote again, since he wouldn't know that his vote was deleted.
  const requestedUsers = () => hotel.app.db.all("SELECT userID FROM notifications WHERE action = 'vote' AND isOpen = 1")
  expect(requestedUsers()).toEqual([{ userID: 2 }])
  expect(await read()).toMatchObject({ answers: others, answeredCount: 0 })
  await edit({ stillAnswers, deadline: unixNow() - 3600 })
  expect(requestedUsers()).toEqual([])
  // Extending the deadline requests the vote again.
  await edit({ stillAnswers, deadline: unixNow() + 3600 })
  expect(requestedUsers()).toEqual([{ userID: 2 }])
})

test('concurrent changes of a poll conflict, and an answer that one user keeps is restored', async () => {
  const { read, edit } = await openPoll()
  const { answers, editVersion } = await read()
  const [sea, ...others] = answers.map(({ ID, text }) => [ID, text] as const)
  expect(await edit({ stillAnswers: Object.fromEntries(others), editVersion })).toEqual({ success: true })
  expect(await edit({ title: 'When?', editVersion })).toMatchObject({ success: false, changedBy: ['Ann Lee'] })
  expect(await edit({ title: 'When?', editVersion: (await read()).editVersion })).toEqual({ success: true })
  expect((await read()).answers.map(({ text }) => text).sort()).toEqual(['Hills', sea![1], 'Town'])
})

test('only selected users may vote, until the poll has ended', async () => {
  const { vote, edit, ann, read } = await openPoll({ recipientChoice: 3, recipients: [1] })
  expect((await vote([0])).error).toMatch('permission')
  expect((await vote([0], ann)).success).toBe(true)
  await edit({ recipientChoice: -1, deadline: unixNow() - 60 })
  expect((await vote([1], ann)).error).toMatch('ended')
  expect(await read()).toMatchObject({ closed: true, recipients: { all: [1], answered: [1] } })
})

test('a change of who may vote requests votes from new voters, and no longer from the others', async () => {
  const { hotel, edit, vote, read } = await openPoll({ recipientChoice: 3, recipients: [1] })
  const requestedUsers = () => hotel.app.db.all("SELECT userID FROM notifications WHERE action = 'vote' AND isOpen = 1")
  expect(requestedUsers()).toEqual([])
  // Of the new voters, only Ben has read the post.
  await read()
  await edit({ recipientChoice: 4 })
  expect(requestedUsers()).toEqual([{ userID: 2 }])
  await edit({ recipientChoice: 3, recipients: [1] })
  expect(requestedUsers()).toEqual([])
  expect((await vote([0])).success).toBe(false)
})

test('a user who is excluded after voting still counts, but may not vote again', async () => {
  const { edit, vote, read } = await openPoll()
  await vote([0])
  expect(await read()).toMatchObject({ mayVote: true })
  await edit({ recipientChoice: 3, recipients: [1] })
  expect(await read()).toMatchObject({ mayVote: false, recipients: { all: [1, 2], answered: [2] } })
})

test("reminds users once who haven't voted, and nobody after the poll has ended", async () => {
  const soon = unixNow() + 60
  const { hotel, vote, call, subjectID } = await openPoll({ reminder: 1, reminderDate: `@${soon}` })
  await vote([0])
  const { db } = hotel.app
  remindOfPolls(db)
  db.run('UPDATE polls SET reminder = 1')
  remindOfPolls(db)
  remindOfPolls(db)
  const requestedUsers = () => db.all("SELECT userID FROM notifications WHERE action = 'vote' AND isOpen = 1")
  expect(requestedUsers()).toEqual([{ userID: 4 }])
  expect((await call('/notifications.json', {})).success).toBe(true)

  // Archiving the news doesn't resolve the request to vote.
  await hotel.get(`/news/archive/${subjectID}`, hotel.enter(4))
  resolveEnded(db)
  expect(requestedUsers()).toHaveLength(1)
  db.run('UPDATE polls SET deadline = unixepoch()')
  resolveEnded(db)
  expect(requestedUsers()).toEqual([])
})

test.each([
  [{ choice: 3 }, { choice: 2 }, true],
  [{ choice: 0 }, { choice: 1 }, true],
  [{ choice: 2 }, { choice: 3 }, false],
  [{ choice: 1 }, { choice: 0 }, false],
  [{ anonymous: true }, {}, true],
  [{}, { anonymous: true }, false],
])('changing a poll from %o to %o deletes votes: %s', (before, after, isLost) => {
  const rules = { choice: 0, anonymous: false }
  expect(invalidatesVotes({ ...rules, ...before }, { ...rules, ...after })).toBe(isLost)
})
