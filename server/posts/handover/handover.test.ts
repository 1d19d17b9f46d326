import type { PostRecord } from '../../../api/posts/posts.ts'
import type { Id } from '../../../api/common.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { saveChecklist } from '../../checklists/checklists.ts'
import { createFormatter } from '../../core/org/formatter.ts'
import { textsOf } from '../../core/texts.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { addFile, poolFor } from '../../entries/files/attachments.ts'
import { openHotel, type Hotel } from '../../testing/fixture.ts'
import { handovers } from '../handovers.ts'
import { postRow } from '../rows.ts'
import { receiveGuestMessage, messageReached } from './chat.ts'
import {
  FinalRejection,
  externalSystems,
  type GuestMessage,
  type HandoverOptions,
  type PartnerJob,
} from './partnerConnectors.ts'

const handoverTo = (recipients: number[]) => ({
  public: 1,
  recipients,
  title: 'Late arrival',
  text: '<p>At 23:40</p>',
  quorlID: 1,
})

/** Ann has written a handover to Ben. Dora isn't a recipient. */
async function openHandover(options: HandoverOptions = {}) {
  const hotel = await openHotel()
  onTestFinished(() => {
    externalSystems.partners.clear()
    externalSystems.messenger = undefined
  })
  const [ann, ben, dora] = [hotel.enter(1), hotel.enter(2), hotel.enter(4)]
  const { ID } = (await hotel.post('/handover/create', handoverTo([2]), ann)).json().handover
  hotel.app.db.run('UPDATE posts SET options = json_patch(options, ?) WHERE ID = ?', JSON.stringify(options), ID)
  const call = async (path: string, body: object, who = ben) => (await hotel.post(path, body, who)).json()
  const read = async (who = ben): Promise<PostRecord> => (await hotel.get(`/handover.json/${ID}`, who)).json().handover
  return { hotel, ID, ann, ben, dora, call, read }
}

const partner = {
  apiType: 'reviews',
  reference: 'r1',
  actions: [
    { action: 'thank', label: 'Say thank you', actionType: 'success' as const },
    {
      action: 'answer',
      label: 'Answer',
      actionType: 'primary' as const,
      fields: [
        { field: 'text', type: 'text' as const },
        { name: 'note', type: 'string' as const, optional: true },
        { name: 'channel', type: 'hidden' as const, value: 'k1' },
      ],
    },
  ],
}

function connect(work: (job: PartnerJob) => string[] | Promise<string[]> = () => ['<p>Done</p>']) {
  const run = vi.fn(async (job: PartnerJob) => work(job))
  externalSystems.partners.set('reviews', { run })
  return run
}

test('a job for a partner is started once, however often it is requested, and again after it has ended', async () => {
  let finish!: (results: string[]) => void
  const run = connect(() => new Promise(done => (finish = done)))
  const { call, read, ID, ann } = await openHandover({ partner })
  const jobRequest = { itemType: 'handover', itemID: ID, actionType: 'thank', fields: [] }

  const [first, again, colleague] = [
    await call('/api/doAction', jobRequest),
    await call('/api/doAction', jobRequest),
    await call('/api/doAction', jobRequest, ann),
  ]
  expect([again, colleague]).toEqual([first, first])
  const { jobID } = first
  const answers = [call('/api/runJob', { jobID }), call('/api/runJob', { jobID }), call('/api/runJob', { jobID }, ann)]
  await vi.waitFor(() => expect(run).toHaveBeenCalled())
  expect((await read()).actionResults).toMatchObject([{ label: 'Say thank you', job: { status: 'pending' } }])
  finish(['<p>Thanked</p><script></script>'])
  expect((await Promise.all(answers)).map(({ status }) => status)).toEqual(['done', 'done', 'done'])
  expect(await call('/api/runJob', { jobID })).toMatchObject({ status: 'done' })
  expect(run).toHaveBeenCalledTimes(1)
  expect((await read()).actionResults).toMatchObject([
    { actionType: 'success', createrID: 2, fields: ['<p>Thanked</p>'] },
  ])

  // A user who hasn't seen the result yet has to read it first.
  expect((await call('/api/doAction', { ...jobRequest, lastJobID: 0 }, ann)).error).toMatch('read it again')
  expect((await call('/api/doAction', { ...jobRequest, lastJobID: jobID })).jobID).not.toBe(jobID)
})

test('a partner gets the fields that it has asked for, and its hidden fields are sent nowhere else', async () => {
  const run = connect(() => {
    throw new FinalRejection('<p>Too long</p>')
  })
  const { hotel, call, read, dora, ID } = await openHandover({ partner })
  const order = (fields: object, who?: ReturnType<Hotel['enter']>) =>
    call('/api/doAction', { itemType: 'handover', itemID: ID, actionType: 'answer', fields }, who)
  expect((await read()).actions).toEqual([
    partner.actions[0],
    { ...partner.actions[1], fields: partner.actions[1]!.fields!.slice(0, 2) },
  ])
  expect(JSON.stringify(await read())).not.toMatch(/k1|"r1"/)
  expect((await order({ text: '<p><br></p>' })).success).toBe(false)
  const note = { name: 'note', value: 'Tom & <Jerry>' }
  const { jobID } = await order({ text: '<p>Sorry</p>', note, channel: 'mine', more: 1 })
  // Other values are rejected while a job is pending: otherwise they would get lost.
  expect((await order({ text: '<p>Thanks</p>' })).success).toBe(false)
  expect((await hotel.post('/api/runJob', { jobID }, dora)).statusCode).toBe(403)
  expect((await order({ text: '<p>Sorry</p>' }, dora)).success).toBe(false)
  expect(run).not.toHaveBeenCalled()

  expect((await call('/api/runJob', { jobID })).status).toBe('failed')
  expect(run.mock.calls).toEqual([
    [
      {
        ID: jobID,
        reference: 'r1',
        action: 'answer',
        fields: { text: '<p>Sorry</p>', note, channel: { name: 'channel', value: 'k1' } },
      },
    ],
  ])
  expect((await read()).actionResults).toMatchObject([{ job: { status: 'failed' }, fields: ['<p>Too long</p>'] }])

  run.mockImplementationOnce(() => {
    hotel.app.db.run("UPDATE partnerJobs SET status = 'done' WHERE status = 'pending'")
    throw new FinalRejection('Done already')
  })
  const { jobID: again } = await order({ text: '<p>Sorry</p>' })
  expect((await call('/api/runJob', { jobID: again })).status).toBe('done')
})

test('messages to a guest are sent in order and retried after errors, and the guest can reply', async () => {
  const sent: string[] = []
  let isDown = true
  const send = vi.fn(async ({ text }: GuestMessage) => {
    if (isDown) throw new Error('down')
    sent.push(text)
  })
  const { hotel, call, read, dora, ID } = await openHandover({ guest: { name: 'Ida', address: 'g1' } })
  const { db } = hotel.app
  db.run("INSERT INTO users (ID, name, homequorlID, lastChange) VALUES (50, 'Guest', 1, 1)")
  db.run(
    "UPDATE quorls SET options = json_set(options, '$.facebookUser', 50), products = '[\"facebookBot\"]' WHERE ID = 1",
  )
  const threadID = db.insert('commentThreads', { kind: 'handover', entryID: ID, dayID: 0, type: 'BOT' })
  const write = (text: string, who?: ReturnType<Hotel['enter']>, createTime = unixNow()) =>
    call('/handover/comments/create', { subjectID: ID, threadID, text, contentType: 'text/plain', createTime }, who)

  expect((await write('Hello')).success).toBe(false)
  externalSystems.messenger = { send }
  expect((await write('Hello', dora)).success).toBe(false)
  await write('Hello')
  await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(1))
  isDown = false
  const lines = 'Are you there?\nOr write to <ida@hotel.example>'
  await write(lines)
  await vi.waitFor(() => expect(sent).toEqual(['Hello', lines]))

  receiveGuestMessage(db, ID, 'Yes <3')
  const { messengerInformation, commentPool } = await read()
  const messages = Object.values(commentPool!.threads.find(({ type }) => type === 'BOT')!.comments)
  expect(messages.map(({ createrID, text }) => [createrID, text])).toEqual([
    [2, 'Hello'],
    [2, lines],
    [50, 'Yes <3'],
  ])
  expect(messengerInformation).toMatchObject({
    userName: 'Ida',
    commentStatus: { [messages[0]!.ID]: { sent: expect.any(Number) } },
  })
  expect((await call('/handover/comments/delete', { subjectID: ID, id: messages[0]!.ID })).success).toBe(false)
  expect((await call('/notifications.json', {}, hotel.enter(1))).notifications).toMatchObject([
    { headline: 'Comment by Ida, Ben Bo', info: { guestComm: 1 }, actions: [{ rep: { guestName: 'Ida' } }, {}, {}] },
  ])

  let arrive!: () => void
  send.mockImplementationOnce(() => new Promise(done => (arrive = done)))
  send.mockRejectedValueOnce(new FinalRejection())
  for (const text of ['On its way', 'Refused']) await write(text)
  await write('Kept by a phone without a connection', undefined, unixNow() - 2 * secondsPerDay)
  await write('Next')
  arrive()
  await vi.waitFor(() => expect(sent).toEqual(['Hello', lines, 'Next']))
  expect((await call('/notifications.json', {})).notifications).toMatchObject([
    { headline: 'Message could not be sent.', info: { guestComm: 1 } },
  ])
  const unsentMessages = () =>
    db.all<{ ID: number; text: string }>(
      "SELECT commentID AS ID, text FROM notifications WHERE action = 'unsent' AND isOpen = 1",
    )
  const [refused, old] = unsentMessages()
  expect(refused!.text).toBe('Refused')
  messageReached(db, refused!.ID, 'delivered')
  expect(unsentMessages()).toEqual([old])

  let settle!: { late: () => void; refused: (reason: Error) => void }
  const startSending = async (text: string) => {
    send.mockImplementationOnce(() => new Promise((late, refused) => (settle = { late, refused })))
    const { comment } = await write(text)
    await vi.waitFor(() => expect(send.mock.lastCall![0].text).toBe(text))
    return comment.ID
  }
  const isRead = await startSending('Reached her in an earlier attempt')
  messageReached(db, isRead, 'read')
  settle.refused(new FinalRejection())
  const isLate = await startSending('Arrives after it was given up')
  db.run('UPDATE guestMessages SET error = 1 WHERE commentID = ?', isLate)
  settle.late()
  await write('Last')
  await vi.waitFor(() => expect(sent).toContain('Last'))
  const { commentStatus } = (await read()).messengerInformation!
  expect([isRead, isLate].map(one => commentStatus![one])).toEqual([
    { sent: expect.any(Number), read: expect.any(Number) },
    { sent: expect.any(Number) },
  ])
})

test('recipients answer the checklist together, and nobody else can', async () => {
  const { hotel, call, read, ann, ben, dora, ID } = await openHandover()
  const { db } = hotel.app
  const checklist = saveChecklist(db, 1, null, { quests: [{ questType: 'quest', response: 'none', quest: 'Cot' }] })
  const poolID = poolFor(db, { kind: 'handover', ID, dayID: 0 })
  addFile(db, { poolID, role: 'checklist', item: JSON.stringify({ ID: checklist.ID }), hidden: 1, createrID: 1 })

  const answer = {
    questID: checklist.quests[0]!.ID,
    checklistID: checklist.ID,
    item: { handoverID: ID },
    state: 'done',
  }
  const respond = (fields: object, who?: ReturnType<Hotel['enter']>) =>
    call('/handover/checklists/respond', { ...answer, latestResponseCreateTime: 'unset', ...fields }, who)
  expect((await respond({ userID: 4 }, dora)).success).toBe(false)
  // The follow-up is another handover, which only Ann may read.
  const { handover } = await call('/handover/create', { ...handoverTo([1]), title: 'Taxi' }, ann)
  const meta = { itemType: 'handover', itemID: handover.ID }
  expect((await respond({ userID: 2, state: 'problem', comment: 'No taxi', meta })).success).toBe(true)
  const seenBy = async (who: ReturnType<Hotel['enter']>) => (await read(who)).checklist
  expect(await seenBy(ann)).toMatchObject({
    mode: 'cooperative',
    responses: [{ userID: 2, state: 'problem', item: { type: 'handover', value: { title: 'Taxi' } } }],
  })
  expect((await seenBy(ben))!.responses[0]!.item).toBeUndefined()
  expect((await seenBy(ben))!.responses[0]!.isFollowUpDeleted).toBe(false)
  const texts = textsOf('en_US.utf8.stavora')
  const formatterFor = (people: Id[]) => createFormatter(db, { people }, texts, 'UTC')
  const printed = handovers.pdfParts!(db, postRow(db, ID)!, { options: {}, readerID: 2, texts, formatterFor })
  expect(JSON.stringify(printed)).toMatch(/Cot.*Problem, No taxi\\nBen Bo/)
  await hotel.get(`/handover/delete/${handover.ID}`, ann)
  expect((await seenBy(ben))!.responses[0]!.isFollowUpDeleted).toBe(true)
})
