/*
 * Checks how a failed request is sorted into "offline", "fault" or "refused", and how sending an
 * answer with photos resumes after an interruption. For the latter, `fetch` is replaced with
 * scripted responses and a log of requests. What `sendAnswer` reports about the upload is merged
 * into the waiting answer, from which the next attempt starts.
 */
import { failed } from '@/core/requests/fixture.ts'
import { expect, it, vi } from 'vitest'
import type { PendingAnswer } from './localAnswers.ts'
import { answerFiles } from './answerFiles.ts'
import { outcomeOf, sendAnswer } from './sendAnswer.ts'

// Passes uploads on to `fetch`, so that the stub below logs them together with the other requests.
vi.mock('@/core/requests/sendForm.ts', () => ({ sendForm: (address: string) => fetch(address) }))

const refusal = (error: string, more = {}) => ({ success: false, error, ...more })

// The number after the data counts earlier faults. It matters for status 500: the first one is a
// fault, but after 4 the answer is refused. Statuses 502 and 507 stay offline even after 9. A 200
// can be a refusal too, because `success` is false.
it.each<[string, number, unknown, number, string]>([
  ['no connection', 0, undefined, 0, 'offline'],
  ['a proxy without a server', 502, '<html>Bad Gateway</html>', 9, 'offline'],
  ['an ended session', 400, refusal('no user'), 0, 'offline'],
  ['a locked network', 403, refusal('IP not allowed'), 0, 'offline'],
  ['too many requests', 429, refusal('Slow down'), 0, 'offline'],
  ['a full disk', 507, refusal('Nothing can be saved'), 9, 'offline'],
  ['a server error', 500, refusal('Internal Server Error'), 0, 'fault'],
  ['a server error that comes every time', 500, refusal('Internal Server Error'), 4, 'refused Internal Server Error'],
  ['a rejection with a reason', 409, refusal('Gone'), 0, 'refused Gone'],
  ['a rejection without an error status', 200, refusal('Gone'), 0, 'refused Gone'],
  ['a rejection whose list of errors is a text', 409, refusal('Gone', { errors: 'Gone' }), 0, 'refused Gone'],
  [
    'a rejection with the existing answer',
    409,
    refusal('noChangeAllowed', { errors: [{ key: 'noChangeAllowed', data: { existingResponse: { state: 'done' } } }] }),
    0,
    'refused noChangeAllowed done',
  ],
])('outcome of %s', (_, status, data, faults, expected) => {
  const outcome = outcomeOf(failed(status, data), { faults })
  const more = outcome.kind === 'refused' ? [...outcome.reasons, ...outcome.existing.map(({ state }) => state)] : []
  expect([outcome.kind, ...more].join(' ')).toBe(expected)
})

it('keeps a failing answer long enough for the server to recover, however often it is retried', () => {
  const failure = failed(500, refusal('Internal Server Error'))
  // Nine faults are more than the 4 that lead to a refusal above, but the first was only 30
  // seconds ago, so the count alone must not decide.
  expect(outcomeOf(failure, { faults: 9, firstFault: Date.now() / 1000 - 30 }).kind).toBe('fault')
})

it('uploads photos once even if responses are lost, but again if the server has deleted them', async () => {
  const requests: string[] = []
  const answers: Record<string, (Response | undefined)[]> = {}
  vi.stubGlobal('fetch', (address: string) => {
    const name = address.split('/').at(-1)!
    requests.push(name)
    // An `undefined` entry means a lost response. The length is checked first because `shift()` on
    // an empty list also gives `undefined`, which would fail requests that should get the default
    // success.
    const answer = answers[name]?.length ? answers[name].shift() : Response.json({ success: true, ticket: 'T' })
    return answer ? Promise.resolve(answer) : Promise.reject(new TypeError('offline'))
  })
  const files = await Promise.all(['a', 'b'].map(name => answerFiles.put(new File([name], `${name}.txt`))))
  const request = { questID: 1, checklistID: 1, item: {} } as PendingAnswer['request']
  let waiting: PendingAnswer = { key: 'k', place: 'p', apiBase: 'tm2/checklists', request, files }
  const attempt = async (lost: typeof answers = {}) => {
    Object.assign(answers, lost)
    const { kind } = await sendAnswer(waiting, upload => (waiting = { ...waiting, ...upload }))
    return [...requests.splice(0), kind].join(' ')
  }

  expect(await attempt({ add: [Response.json({ success: true }), undefined] })).toBe('getTicket add add offline')
  expect(await attempt({ respond: [undefined] })).toBe('add respond offline')
  const forgotten = () => Response.json({ success: false, error: 'No longer there' }, { status: 410 })
  // Status 410 makes the same attempt fetch a new ticket and upload both photos again. The second
  // `respond` is then lost, yet the last attempt only has to repeat that request.
  expect(await attempt({ respond: [forgotten(), undefined] })).toBe('respond getTicket add add respond offline')
  expect(await attempt()).toBe('respond taken')
})

it("a missing photo doesn't prevent sending the answer again with the others", async () => {
  const files = await Promise.all(['a', 'b'].map(name => answerFiles.put(new File([name], `${name}.txt`))))
  // Only the first read fails, so photo b can still be read and is the one left in the refused
  // outcome.
  vi.spyOn(answerFiles, 'read').mockResolvedValueOnce(undefined)
  const request = { questID: 1, checklistID: 1, item: {} } as PendingAnswer['request']
  const outcome = await sendAnswer({ key: 'k', place: 'p', apiBase: 'tm2/checklists', request, files }, vi.fn())
  expect(outcome).toMatchObject({ kind: 'refused', files: [files[1]] })
})
