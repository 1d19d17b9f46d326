/*
 * Runs `ajax` against a fake `fetch`, so that each test decides what the server answers and when.
 * Good answers are kept per person and request, in localStorage or, if large, in a map that
 * replaces `largeTexts`, and a later read without a network gets them back. Other tests cover what
 * a failed request rejects with, how an interceptor can rescue it, and how it is given up. Person
 * 7 is set before each test, which is why stored keys start with 7.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { ajax, FailedReply, type Interceptor } from './ajax.ts'
import { isOnline } from './network.ts'

/**
 * Vitest moves `vi.mock` above the imports, so its factory can only use a variable that is hoisted
 * too.
 */
const large = vi.hoisted(() => new Map<string, string>())
vi.mock('./largeTexts.ts', () => ({
  largeTexts: {
    get: async (key: string) => large.get(key),
    put: (key: string, text: string) => void large.set(key, text),
  },
}))

const server = vi.fn<typeof fetch>()
/**
 * The body of a Response can be read only once, so tests with several requests create a new one
 * per call.
 */
const answers = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status })

beforeEach(() => {
  localStorage.clear()
  vi.stubGlobal('fetch', server.mockReset())
  // Empties the shared array in place, so that no interceptor reaches the next test.
  ajax.interceptors.length = 0
  ajax.setUID(7)
})

it('answers from the device first, then fresh, and keeps the last good answer', async () => {
  server.mockImplementation(async () => answers({ success: true, users: 1 }))
  await ajax('user.json').getc()

  // The refusal reaches `later` but must not replace the stored answer, which the last read still
  // gets.
  server.mockImplementation(async () => answers({ success: false }))
  const later = vi.fn()
  const read = ajax('user.json').getc().update(later, false)
  expect(await read).toEqual({ success: true, users: 1 })
  await vi.waitFor(() => expect(later).toHaveBeenCalledWith({ success: false }))

  server.mockRejectedValue(new TypeError('no network'))
  expect(await ajax('user.json').getc()).toEqual({ success: true, users: 1 })
})

it('keeps a large answer where no start has to wait for it, and has it without a network', async () => {
  const users = 'x'.repeat(400_000)
  server.mockImplementation(async () => answers({ success: true, users }))
  await ajax('user.json').getc()
  expect(localStorage.getItem('7user.json')).toBeNull()

  server.mockRejectedValue(new TypeError('no network'))
  expect(await ajax('user.json').getc()).toEqual({ success: true, users })
  // Nothing was ever stored for this path, so the failure comes through, with status 0.
  await expect(ajax('group.json').getc()).rejects.toMatchObject({ status: 0 })
})

it('keeps the answers of each person apart, also of one who left before it came', async () => {
  let arrive!: (response: Response) => void
  // Stays pending until `arrive` is called, so the person changes between request and answer.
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
  await expect(ajax('news/1').get(false)).rejects.toBeInstanceOf(FailedReply)
  expect(isOnline.value).toBe(false)
})

it('lets an interceptor hold a failure and send the request again', async () => {
  server.mockResolvedValueOnce(answers({ reason: 'locked' }, 403)).mockResolvedValueOnce(answers({ success: true }))
  const again: Interceptor = { failure: (_failure, resend) => resend() }
  ajax.interceptors.push(again)
  expect(await ajax('news/1').post({ text: 'x' })).toEqual({ success: true })
  // Checks that the second call has as many arguments as the first, none of them null or
  // undefined.
  expect(server.mock.calls[1]).toEqual(server.mock.calls[0]!.map(() => expect.anything()))
})

it('gives up all requests of an object', async () => {
  // Never settles by itself: only the abort signal ends it.
  server.mockImplementation((_url, init) => new Promise((_, no) => init!.signal!.addEventListener('abort', no)))
  const request = ajax('search')
  const asked = request.get()
  request.abort()
  await expect(asked).rejects.toMatchObject({ status: 0 })
})
