import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { setOnline } from '@/core/requests/network.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import type { Answer } from '@api/common.ts'
import type { NotificationRecord } from '@api/entries/notifications.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useEntry } from './useEntry.ts'

interface Post {
  title: string
  text?: string
}
type PostAnswer = Answer & { post?: Post }

/** Requests in the order sent. The tests answer them in any order. */
let sentRequests: { url: string; reply: (body?: object, status?: number) => void }[]
const emittedNames: string[] = []
for (const name of ['itemRead', 'itemUpdated', 'itemRemoved'] as const) events.on(name, () => emittedNames.push(name))

const nextTask = () => new Promise(done => setTimeout(done))

beforeEach(() => {
  localStorage.clear()
  sentRequests = []
  emittedNames.length = 0
  ajax.setUID(7)
  vi.stubGlobal('fetch', (url: string) => {
    return new Promise((answer, fail) => {
      const reply = (body?: object, status = 200) =>
        body ? answer(new Response(JSON.stringify(body), { status })) : fail(new TypeError('no network'))
      sentRequests.push({ url, reply })
    })
  })
})

async function open({ stored, row }: { stored?: string; row?: string } = {}) {
  if (stored) ajax('post/1').setStored(undefined, { success: true, post: { title: stored, text: 'long' } })
  const scope = effectScope()
  const opened = scope.run(() =>
    useEntry<PostAnswer, 'post'>({
      path: 'post/1',
      key: 'post',
      row: row ? { title: row } : undefined,
      defaults: { text: '' },
      nameOf: () => ({ itemType: 'post', itemID: 1 }),
    }),
  )!
  const atOnce = opened.entry.value?.title
  expect(opened.entry.value?.text).toBe(stored ? 'long' : row && '')
  await vi.waitFor(() => expect(sentRequests).toHaveLength(1))
  return {
    ...opened,
    atOnce,
    leave: () => scope.stop(),
    async answer(at: number, title: string) {
      sentRequests[at]!.reply({ success: true, post: { title, text: 'long' } })
      await nextTask()
    },
    async refuse(at: number, error: string) {
      sentRequests[at]!.reply({ success: false, error }, 403)
      await nextTask()
    },
    async lose(at: number) {
      sentRequests[at]!.reply()
      await nextTask()
    },
  }
}
type Opened = Awaited<ReturnType<typeof open>>

const denied = 'Read accesss denied'
const gone = 'NO_EVENT_FOUND'

const cases: [
  what: string,
  known: { stored?: string; row?: string },
  happens: (one: Opened) => unknown,
  end: { title?: string; error?: string; isWhole?: boolean; emitted?: string[]; kept?: string },
][] = [
  [
    'shows the cached entry, then the loaded one',
    { stored: 'old' },
    one => one.answer(0, 'fresh'),
    { title: 'fresh', emitted: ['itemRead', 'itemUpdated'], kept: 'fresh' },
  ],
  [
    'offline: merges the tapped row into the cached entry',
    { stored: 'old', row: 'tapped' },
    one => one.lose(0),
    { title: 'tapped', error: 'offline', kept: 'old' },
  ],
  [
    'offline: a row alone is not the whole entry',
    { row: 'tapped' },
    one => one.lose(0),
    { title: 'tapped', isWhole: false, error: 'offline' },
  ],
  [
    'keeps the newer response if the older one arrives last, which still marks it as read',
    {},
    async one => {
      void one.reload(true)
      await one.answer(1, 'newer')
      await one.answer(0, 'older')
    },
    { title: 'newer', emitted: ['itemUpdated', 'itemRead'], kept: 'newer' },
  ],
  [
    'uses the first response if the second request fails',
    {},
    async one => {
      void one.reload(true)
      await one.lose(1)
      await one.answer(0, 'first')
    },
    { title: 'first', emitted: ['itemRead', 'itemUpdated'], kept: 'first' },
  ],
  [
    'shows no error while a newer request is in progress',
    {},
    async one => {
      void one.reload()
      await one.lose(0)
    },
    { isWhole: false },
  ],
  [
    'a late response does not restore a deleted entry',
    { stored: 'old' },
    async one => {
      void one.reload(true)
      await one.refuse(1, gone)
      await one.answer(0, 'late')
    },
    { title: 'old', error: 'gone', emitted: ['itemRemoved', 'itemRead'] },
  ],
  [
    'removes an entry from the cache if access was revoked',
    { stored: 'old' },
    one => one.refuse(0, denied),
    { title: 'old', error: 'no access', emitted: ['itemRemoved'] },
  ],
  [
    'keeps a local change when an older response arrives, and reloads',
    { row: 'tapped' },
    async one => {
      one.show({ title: 'changed' })
      await one.answer(0, 'late')
      expect(one.entry.value!.title).toBe('changed')
      await one.answer(1, 'changed for all')
    },
    { title: 'changed for all', emitted: ['itemRead', 'itemUpdated'], kept: 'changed for all' },
  ],
  [
    'marks the entry as read on the server if its notification has not arrived yet',
    {},
    async one => {
      await one.answer(0, 'fresh')
      one.markSeen()
      await nextTask()
      expect(sentRequests[1]!.url).not.toContain('background')
      await one.answer(1, 'fresh')
    },
    { title: 'fresh', emitted: ['itemRead', 'itemUpdated', 'itemRead', 'itemUpdated'], kept: 'fresh' },
  ],
  [
    'ignores responses after the page was left',
    { stored: 'old' },
    async one => {
      one.leave()
      await one.answer(0, 'late')
    },
    { title: 'old', kept: 'old' },
  ],
]

it.each(cases)('%s', async (_what, known, happens, { title, error, isWhole = true, emitted = [], kept }) => {
  const one = await open(known)
  expect(one.atOnce).toBe(known.row ?? known.stored)
  await happens(one)
  expect([one.entry.value?.title, one.error.value, one.isWhole.value]).toEqual([title, error, isWhole])
  expect(emittedNames).toEqual(emitted)
  expect(ajax('post/1').getStored<PostAnswer>()?.post?.title).toBe(kept)
  one.leave()
})

it('reloads on notifications, and when the same entry is opened again', async () => {
  const one = await open()
  await one.answer(0, 'fresh')
  const notice = (itemType: string, timestamp: number) => ({ itemType, itemID: '1', timestamp }) as NotificationRecord
  const load = (...notifications: NotificationRecord[]) =>
    events.emit('notificationChange', { change: 'load', notifications })

  load(notice('idea', 9), notice('post', 5))
  load(notice('post', 5))
  expect(sentRequests.slice(1).map(({ url }) => url)).toEqual([expect.stringContaining('background=true')])

  expect(events.emit('openingActivity', { ref: notice('idea', 9) }).defaultPrevented).toBe(false)
  expect(events.emit('openingActivity', { ref: notice('post', 5) }).defaultPrevented).toBe(true)
  emittedNames.length = 0
  await one.answer(2, 'fresh')
  expect(emittedNames).toContain('itemRead')
  one.leave()
})

it('reloads after a pending change was sent', async () => {
  pendingChanges.start({ sendAnswers: async () => true, uploadFiles: vi.fn() })
  events.emit('loginComplete', { isCache: true })
  const one = await open()
  await one.answer(0, 'without the comment')
  pendingChanges.add({ path: 'comments/create', body: {}, title: 'Comment', about: 'any' })
  await vi.waitFor(() => expect(sentRequests).toHaveLength(2))
  sentRequests[1]!.reply({ success: true })
  await vi.waitFor(() => expect(sentRequests).toHaveLength(3))
  await one.answer(2, 'with it')
  expect(one.entry.value!.title).toBe('with it')
  one.leave()
})

it('reloads every minute, even without notifications', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const one = await open()
  await one.answer(0, 'to do')
  vi.advanceTimersByTime(60_000)
  await one.answer(1, 'done')
  expect(one.entry.value!.title).toBe('done')

  vi.advanceTimersByTime(60_000)
  await one.lose(2)
  setOnline(true)
  await nextTask()
  // None of these reloads counts as another visit.
  expect(sentRequests.map(({ url }) => url.includes('background'))).toEqual([false, true, true, true])
  one.leave()
  vi.useRealTimers()
})

it('marks the entry as read, even if only a later attempt succeeds', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const one = await open()
  sentRequests[0]!.reply({ success: false }, 500)
  await nextTask()
  vi.advanceTimersByTime(60_000)
  await one.answer(1, 'there')
  expect(emittedNames).toContain('itemRead')
  one.leave()
  vi.useRealTimers()
})
