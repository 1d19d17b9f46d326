import { beforeEach, expect, it, vi } from 'vitest'
import { router } from '../pages/router.ts'
import { ajax, type Interceptor } from './ajax.ts'
import { applyCachedThenFresh } from './cachedResponse.ts'
import { RequestError } from './request.ts'
import { isOnline } from './network.ts'

const large = vi.hoisted(() => new Map<string, string>())
vi.mock('../store/largeTexts.ts', () => ({
  largeTexts: {
    get: async (key: string) => large.get(key),
    put: (key: string, text: string) => void large.set(key, text),
  },
}))

const server = vi.fn<typeof fetch>()
const respond = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status })

beforeEach(() => {
  localStorage.clear()
  large.clear()
  vi.stubGlobal('fetch', server.mockReset())
  ajax.interceptors.length = 0
  ajax.setUID(7)
})

const htmlPage = (more = {}) => new Response('Sign in', { headers: { 'Content-Type': 'text/html', ...more } })
const errorBody = { success: false, error: 'no access' }

it.each<[what: string, answer: () => Response, taken: unknown]>([
  ['a response', () => respond({ success: true, users: 1 }), { success: true, users: 1 }],
  ['a list', () => respond([1, 2]), [1, 2]],
  ['a table as text', () => new Response('UEsDBA=='), 'UEsDBA=='],
  ['an HTML page as a download', () => htmlPage({ 'Content-Disposition': 'attachment' }), expect.any(File)],
])('accepts %s', async (_, respondWith, taken) => {
  server.mockImplementation(async () => respondWith())
  expect(await ajax('x').get()).toEqual(taken)
})

it.each<[what: string, answer: () => Response | Promise<Response>, failure: object, isReached: boolean]>([
  ['an error response', () => respond(errorBody), { status: 200, data: errorBody }, true],
  ['an error status', () => respond(errorBody, 403), { status: 403, data: errorBody }, true],
  ['the login page of a Wi-Fi network', htmlPage, { status: 0 }, false],
  ['the error page of a proxy', () => new Response('Bad Gateway', { status: 502 }), { status: 502 }, false],
  ['a lost response', () => Promise.reject(new TypeError('no network')), { status: 0 }, false],
])('rejects on %s, and keeps the cached response', async (_, respondWith, failure, isReached) => {
  server.mockImplementation(async () => respond({ success: true, users: 1 }))
  await ajax('user.json').getc()

  server.mockImplementation(async () => respondWith())
  await expect(ajax('user.json').get()).rejects.toMatchObject(failure)
  const take = vi.fn()
  const fail = vi.fn()
  await applyCachedThenFresh(ajax('user.json').getc(), take, fail)
  await vi.waitFor(() => expect(fail).toHaveBeenCalledWith(expect.objectContaining(failure)))
  expect(take.mock.calls).toEqual([[{ success: true, users: 1 }]])
  expect(isOnline.value).toBe(isReached)
  expect(ajax('user.json').getStored()).toEqual({ success: true, users: 1 })
})

it('stores a large response outside of localStorage, and returns it offline', async () => {
  const users = 'x'.repeat(400_000)
  server.mockImplementation(async () => respond({ success: true, users }))
  await ajax('user.json').getc()
  expect(localStorage.getItem('7user.json')).toBeNull()

  server.mockRejectedValue(new TypeError('no network'))
  expect(await ajax('user.json').getc()).toEqual({ success: true, users })
  await expect(ajax('group.json').getc()).rejects.toMatchObject({ status: 0 })
})

it('delays a canWait request until the first page is shown, unless nothing is cached', async () => {
  server.mockImplementation(async () => respond({ success: true, users: 1 }))
  const read = () => ajax('quorl.json', { canWait: true }).getc()
  await read()
  server.mockClear()
  expect(await read()).toEqual({ success: true, users: 1 })
  expect(server).not.toHaveBeenCalled()
  await router.replace('/')
  await vi.waitFor(() => expect(server).toHaveBeenCalledOnce())
})

it('caches responses per user, even if another one has signed in meanwhile', async () => {
  let arrive!: (response: Response) => void
  server.mockReturnValue(new Promise(done => (arrive = done)))
  const read = ajax('tasks').postc({ filter: 'my' })
  const entryRequest = ajax('news.json/1')
  ajax.setUID(8)
  arrive(respond({ tasks: 'of 7' }))
  await read
  entryRequest.setStored(undefined, { title: 'for 7' })
  expect(ajax('news.json/1').getStored()).toBeNull()
  // What arrives after signing out must not be left for the next user.
  ajax.setUID(null)
  ajax('news.json/1').setStored(undefined, { title: 'for 8' })
  expect(localStorage.getItem('news.json/1')).toBeNull()
  expect(localStorage.getItem('7tasks{"filter":"my"}')).toBe('{"tasks":"of 7"}')
  expect(localStorage.getItem('8tasks{"filter":"my"}')).toBeNull()
})

it('rejects with the whole response, counts as busy meanwhile, and detects that it is offline', async () => {
  server.mockResolvedValue(respond({ error: 'no access' }, 403))
  const request = ajax('news/1').get()
  expect(ajax.busy.value).toBe(1)
  await expect(request).rejects.toMatchObject({ status: 403, data: { error: 'no access' } })
  expect(ajax.busy.value).toBe(0)

  server.mockRejectedValue(new TypeError('no network'))
  await expect(ajax('news/1', { quiet: true }).get()).rejects.toBeInstanceOf(RequestError)
  expect(isOnline.value).toBe(false)
})

it('an interceptor can hold back an error and resend the request', async () => {
  server.mockResolvedValueOnce(respond({ reason: 'locked' }, 403)).mockResolvedValueOnce(respond({ success: true }))
  const again: Interceptor = { failure: (_failure, resend) => resend() }
  ajax.interceptors.push(again)
  expect(await ajax('news/1').post({ text: 'x' })).toEqual({ success: true })
  expect(server.mock.calls[1]).toEqual(server.mock.calls[0]!.map(() => expect.anything()))
})

it('aborts a request when its timeout promise resolves', async () => {
  server.mockImplementation((_url, init) => new Promise((_, no) => init!.signal!.addEventListener('abort', no)))
  const request = ajax('search', { abortWhen: Promise.resolve() }).get()
  await expect(request).rejects.toMatchObject({ status: 0 })
})

it('retries a change with the same idempotency key until the server responds', async () => {
  vi.useFakeTimers()
  server
    .mockRejectedValueOnce(new TypeError('lost'))
    .mockResolvedValueOnce(new Response('Bad Gateway', { status: 502 }))
    .mockResolvedValueOnce(respond({ success: true, ID: 1 }))
  const made = ajax('news/create').change({ title: 'Taps' })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await made).toEqual({ success: true, ID: 1 })
  const keys = server.mock.calls.map(([, init]) => (init!.headers as Record<string, string>)['X-Request-Key'])
  expect(keys).toEqual([expect.any(String), keys[0], keys[0]])
  vi.useRealTimers()
})

it.each<[outcome: string, onLine: boolean, answer: () => Promise<Response>]>([
  ['notSent', false, () => Promise.reject(new TypeError('no network'))],
  ['refused', true, async () => respond(errorBody, 403)],
])('a change that was %s is not retried', async (outcome, onLine, respondWith) => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(onLine)
  server.mockImplementation(respondWith)
  await expect(ajax('news/create').change({})).rejects.toMatchObject({ outcome })
  expect(server).toHaveBeenCalledOnce()
  vi.restoreAllMocks()
})

it('aborts a request that makes no progress for 30 seconds', async () => {
  vi.useFakeTimers()
  server.mockImplementation((_url, init) => new Promise((_, no) => init!.signal!.addEventListener('abort', no)))
  const request = ajax('news/1').get()
  request.catch(() => undefined)
  await vi.advanceTimersByTimeAsync(31_000)
  await expect(request).rejects.toMatchObject({ outcome: 'unknown' })
  expect(isOnline.value).toBe(false)
  vi.useRealTimers()
})

it('confirms the last response that named outdated caches, with every later request', async () => {
  const headers = { 'Content-Type': 'application/json', 'X-Stavora-Cache-Time': '17' }
  server.mockImplementation(async () => new Response('{"success":true}', { headers }))
  await ajax('x').get()
  server.mockImplementation(async () => respond({ success: true }))
  for (let request = 0; request < 2; request++) {
    await ajax('x').get()
    expect(server.mock.lastCall![1]!.headers).toMatchObject({ 'X-Stavora-Cache-Time': '17' })
  }
})
