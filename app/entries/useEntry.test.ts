import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { setOnline } from '@/core/requests/network.ts'
import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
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

/** The requests in their order; each is answered by hand, in any. */
let asked: { url: string; reply: (body?: object, status?: number) => void }[]
const told: string[] = []
for (const name of ['itemRead', 'itemUpdated', 'itemRemoved'] as const) events.on(name, () => told.push(name))

const turn = () => new Promise(done => setTimeout(done))

beforeEach(() => {
  localStorage.clear()
  asked = []
  told.length = 0
  ajax.setUID(7)
  vi.stubGlobal('fetch', (url: string) => {
    return new Promise((answer, fail) => {
      const reply = (body?: object, status = 200) =>
        body ? answer(new Response(JSON.stringify(body), { status })) : fail(new TypeError('no network'))
      asked.push({ url, reply })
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
      blank: { text: '' },
      nameOf: () => ({ itemType: 'post', itemID: 1 }),
    }),
  )!
  const atOnce = opened.entry.value?.title
  expect(opened.entry.value?.text).toBe(stored ? 'long' : row && '')
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  return {
    ...opened,
    atOnce,
    leave: () => scope.stop(),
    async answer(at: number, title: string) {
      asked[at]!.reply({ success: true, post: { title, text: 'long' } })
      await turn()
    },
    async refuse(at: number, error: string) {
      asked[at]!.reply({ success: false, error }, 403)
      await turn()
    },
    async lose(at: number) {
      asked[at]!.reply()
      await turn()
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
  end: { title?: string; trouble?: string; isWhole?: boolean; told?: string[]; kept?: string },
][] = [
  [
    'shows what the device has, then what is fresh',
    { stored: 'old' },
    one => one.answer(0, 'fresh'),
    { title: 'fresh', told: ['itemRead', 'itemUpdated'], kept: 'fresh' },
  ],
  [
    'shows the tapped row, and what the device has of the rest',
    { stored: 'old', row: 'tapped' },
    one => one.lose(0),
    { title: 'tapped', trouble: 'offline', kept: 'old' },
  ],
  [
    'knows that a row is not all',
    { row: 'tapped' },
    one => one.lose(0),
    { title: 'tapped', isWhole: false, trouble: 'offline' },
  ],
  [
    'keeps the newer answer when the older one comes last, which still counts as read',
    {},
    async one => {
      void one.reload(true)
      await one.answer(1, 'newer')
      await one.answer(0, 'older')
    },
    { title: 'newer', told: ['itemUpdated', 'itemRead'], kept: 'newer' },
  ],
  [
    'takes the first answer when the second request fails',
    {},
    async one => {
      void one.reload(true)
      await one.lose(1)
      await one.answer(0, 'first')
    },
    { title: 'first', told: ['itemRead', 'itemUpdated'], kept: 'first' },
  ],
  [
    'tells no trouble while a newer request is under way',
    {},
    async one => {
      void one.reload()
      await one.lose(0)
    },
    { isWhole: false },
  ],
  [
    'does not bring back what is gone by a late answer',
    { stored: 'old' },
    async one => {
      void one.reload(true)
      await one.refuse(1, gone)
      await one.answer(0, 'late')
    },
    { title: 'old', trouble: 'gone', told: ['itemRemoved', 'itemRead'] },
  ],
  [
    'forgets what one may no longer see',
    { stored: 'old' },
    one => one.refuse(0, denied),
    { title: 'old', trouble: 'no access', told: ['itemRemoved'] },
  ],
  [
    'keeps a change made here when an answer from before it comes late, and reads again',
    { row: 'tapped' },
    async one => {
      one.show({ title: 'changed' })
      await one.answer(0, 'late')
      expect(one.entry.value!.title).toBe('changed')
      await one.answer(1, 'changed for all')
    },
    { title: 'changed for all', told: ['itemRead', 'itemUpdated'], kept: 'changed for all' },
  ],
  [
    'tells the hotel what was seen before the bell has heard of it',
    {},
    async one => {
      await one.answer(0, 'fresh')
      one.allSeen()
      await turn()
      expect(asked[1]!.url).not.toContain('background')
      await one.answer(1, 'fresh')
    },
    { title: 'fresh', told: ['itemRead', 'itemUpdated', 'itemRead', 'itemUpdated'], kept: 'fresh' },
  ],
  [
    'is over when the screen was left',
    { stored: 'old' },
    async one => {
      one.leave()
      await one.answer(0, 'late')
    },
    { title: 'old', kept: 'old' },
  ],
]

it.each(cases)('%s', async (_what, known, happens, { title, trouble, isWhole = true, told: said = [], kept }) => {
  const one = await open(known)
  expect(one.atOnce).toBe(known.row ?? known.stored)
  await happens(one)
  expect([one.entry.value?.title, one.trouble.value, one.isWhole.value]).toEqual([title, trouble, isWhole])
  expect(told).toEqual(said)
  expect(ajax('post/1').getStored<PostAnswer>()?.post?.title).toBe(kept)
  one.leave()
})

it('follows what it is told of, and takes over when it is opened again', async () => {
  const one = await open()
  await one.answer(0, 'fresh')
  const notice = (itemType: string, timestamp: number) => ({ itemType, itemID: '1', timestamp }) as NotificationRecord
  const load = (...notifications: NotificationRecord[]) =>
    events.emit('notificationChange', { change: 'load', notifications })

  load(notice('idea', 9), notice('post', 5))
  load(notice('post', 5))
  expect(asked.slice(1).map(({ url }) => url)).toEqual([expect.stringContaining('background=true')])

  expect(events.emit('openingActivity', { ref: notice('idea', 9) }).defaultPrevented).toBe(false)
  expect(events.emit('openingActivity', { ref: notice('post', 5) }).defaultPrevented).toBe(true)
  told.length = 0
  await one.answer(2, 'fresh')
  expect(told).toContain('itemRead')
  one.leave()
})

it('reads again once what had waited for a connection has arrived', async () => {
  waitingChanges.start(async () => true)
  events.emit('loginComplete', { isCache: true })
  const one = await open()
  await one.answer(0, 'without her comment')
  waitingChanges.add({ path: 'comments/create', body: {}, title: 'Comment', about: 'any' })
  await vi.waitFor(() => expect(asked).toHaveLength(2))
  asked[1]!.reply({ success: true })
  await vi.waitFor(() => expect(asked).toHaveLength(3))
  await one.answer(2, 'with it')
  expect(one.entry.value!.title).toBe('with it')
  one.leave()
})

it('is read again every minute, also by whom nobody tells of what happens', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const one = await open()
  await one.answer(0, 'to do')
  vi.advanceTimersByTime(60_000)
  await one.answer(1, 'done')
  expect(one.entry.value!.title).toBe('done')

  vi.advanceTimersByTime(60_000)
  await one.lose(2)
  setOnline(true)
  await turn()
  // All this isn't another visit.
  expect(asked.map(({ url }) => url.includes('background'))).toEqual([false, true, true, true])
  one.leave()
  vi.useRealTimers()
})

it('counts as read, too, when only a later attempt has brought it', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const one = await open()
  asked[0]!.reply({ success: false }, 500)
  await turn()
  vi.advanceTimersByTime(60_000)
  await one.answer(1, 'there')
  expect(told).toContain('itemRead')
  one.leave()
  vi.useRealTimers()
})
