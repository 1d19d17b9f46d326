import { beforeEach, expect, it, vi } from 'vitest'
import { router } from '../pages/router.ts'
import { ajax, type Interceptor } from './ajax.ts'
import { follow } from './follow.ts'
import { FailedReply } from './reply.ts'
import { isOnline } from './network.ts'

const large = vi.hoisted(() => new Map<string, string>())
vi.mock('../store/largeTexts.ts', () => ({
  largeTexts: {
    get: async (key: string) => large.get(key),
    put: (key: string, text: string) => void large.set(key, text),
  },
}))

const server = vi.fn<typeof fetch>()
const answers = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status })

beforeEach(() => {
  localStorage.clear()
  large.clear()
  vi.stubGlobal('fetch', server.mockReset())
  ajax.interceptors.length = 0
  ajax.setUID(7)
})

const page = (more = {}) => new Response('Sign in', { headers: { 'Content-Type': 'text/html', ...more } })
const refusal = { success: false, error: 'no access' }

it.each<[what: string, answer: () => Response, taken: unknown]>([
  ['an answer', () => answers({ success: true, users: 1 }), { success: true, users: 1 }],
  ['a list', () => answers([1, 2]), [1, 2]],
  ['a table as text', () => new Response('UEsDBA=='), 'UEsDBA=='],
  ['a page as a file', () => page({ 'Content-Disposition': 'attachment' }), expect.any(File)],
])('takes %s', async (_, answer, taken) => {
  server.mockImplementation(async () => answer())
  expect(await ajax('x').get()).toEqual(taken)
})

it.each<[what: string, answer: () => Response | Promise<Response>, failure: object, isReached: boolean]>([
  ['a refusal', () => answers(refusal), { status: 200, data: refusal }, true],
  ['a refusal with a status', () => answers(refusal, 403), { status: 403, data: refusal }, true],
  ['the page of a wireless network', page, { status: 0 }, false],
  ['the page of a proxy without a server', () => new Response('Bad Gateway', { status: 502 }), { status: 502 }, false],
  ['a lost answer', () => Promise.reject(new TypeError('no network')), { status: 0 }, false],
])('%s is a failure, and what the device has stays', async (_, answer, failure, isReached) => {
  server.mockImplementation(async () => answers({ success: true, users: 1 }))
  await ajax('user.json').getc()

  server.mockImplementation(async () => answer())
  await expect(ajax('user.json').get()).rejects.toMatchObject(failure)
  const take = vi.fn()
  const fail = vi.fn()
  await follow(ajax('user.json').getc(), take, fail)
  await vi.waitFor(() => expect(fail).toHaveBeenCalledWith(expect.objectContaining(failure)))
  expect(take.mock.calls).toEqual([[{ success: true, users: 1 }]])
  expect(isOnline.value).toBe(isReached)
  expect(ajax('user.json').getStored()).toEqual({ success: true, users: 1 })
})

it('keeps a large answer where no start has to wait for it, and has it without a network', async () => {
  const users = 'x'.repeat(400_000)
  server.mockImplementation(async () => answers({ success: true, users }))
  await ajax('user.json').getc()
  expect(localStorage.getItem('7user.json')).toBeNull()

  server.mockRejectedValue(new TypeError('no network'))
  expect(await ajax('user.json').getc()).toEqual({ success: true, users })
  await expect(ajax('group.json').getc()).rejects.toMatchObject({ status: 0 })
})

it('asks for what can wait once the first screen is there, unless the device knows nothing', async () => {
  server.mockImplementation(async () => answers({ success: true, users: 1 }))
  const read = () => ajax('quorl.json', { canWait: true }).getc()
  await read()
  server.mockClear()
  expect(await read()).toEqual({ success: true, users: 1 })
  expect(server).not.toHaveBeenCalled()
  await router.replace('/')
  await vi.waitFor(() => expect(server).toHaveBeenCalledOnce())
})

it('keeps the answers of each person apart, also of one who left before it came', async () => {
  let arrive!: (response: Response) => void
  server.mockReturnValue(new Promise(done => (arrive = done)))
  const read = ajax('tasks').postc({ filter: 'my' })
  ajax.setUID(8)
  arrive(answers({ tasks: 'of 7' }))
  await read
  expect(localStorage.getItem('7tasks{"filter":"my"}')).toBe('{"tasks":"of 7"}')
  expect(localStorage.getItem('8tasks{"filter":"my"}')).toBeNull()
})

it('rejects with the whole reply, counts as busy meanwhile, and knows when it is offline', async () => {
  server.mockResolvedValue(answers({ error: 'no access' }, 403))
  const asked = ajax('news/1').get()
  expect(ajax.busy.value).toBe(1)
  await expect(asked).rejects.toMatchObject({ status: 403, data: { error: 'no access' } })
  expect(ajax.busy.value).toBe(0)

  server.mockRejectedValue(new TypeError('no network'))
  await expect(ajax('news/1', { quiet: true }).get()).rejects.toBeInstanceOf(FailedReply)
  expect(isOnline.value).toBe(false)
})

it('lets an interceptor hold a failure and send the request again', async () => {
  server.mockResolvedValueOnce(answers({ reason: 'locked' }, 403)).mockResolvedValueOnce(answers({ success: true }))
  const again: Interceptor = { failure: (_failure, resend) => resend() }
  ajax.interceptors.push(again)
  expect(await ajax('news/1').post({ text: 'x' })).toEqual({ success: true })
  expect(server.mock.calls[1]).toEqual(server.mock.calls[0]!.map(() => expect.anything()))
})

it('gives up a request that nobody waits for any more', async () => {
  server.mockImplementation((_url, init) => new Promise((_, no) => init!.signal!.addEventListener('abort', no)))
  const asked = ajax('search', { timeout: Promise.resolve() }).get()
  await expect(asked).rejects.toMatchObject({ status: 0 })
})

it('sends a change under one key until the server has answered', async () => {
  vi.useFakeTimers()
  server
    .mockRejectedValueOnce(new TypeError('lost'))
    .mockResolvedValueOnce(new Response('Bad Gateway', { status: 502 }))
    .mockResolvedValueOnce(answers({ success: true, ID: 1 }))
  const made = ajax('news/create').change({ title: 'Taps' })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await made).toEqual({ success: true, ID: 1 })
  const keys = server.mock.calls.map(([, init]) => (init!.headers as Record<string, string>)['X-Request-Key'])
  expect(keys).toEqual([expect.any(String), keys[0], keys[0]])
  vi.useRealTimers()
})

it.each<[end: string, onLine: boolean, answer: () => Promise<Response>]>([
  ['notSent', false, () => Promise.reject(new TypeError('no network'))],
  ['refused', true, async () => answers(refusal, 403)],
])('a change that was %s ends at once', async (end, onLine, answer) => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(onLine)
  server.mockImplementation(answer)
  await expect(ajax('news/create').change({})).rejects.toMatchObject({ end })
  expect(server).toHaveBeenCalledOnce()
  vi.restoreAllMocks()
})

it('gives up a request on which nothing moves any more', async () => {
  vi.useFakeTimers()
  server.mockImplementation((_url, init) => new Promise((_, no) => init!.signal!.addEventListener('abort', no)))
  const asked = ajax('news/1').get()
  asked.catch(() => undefined)
  await vi.advanceTimersByTimeAsync(31_000)
  await expect(asked).rejects.toMatchObject({ end: 'unknown' })
  expect(isOnline.value).toBe(false)
  vi.useRealTimers()
})
