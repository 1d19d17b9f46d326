/*
 * Drives a paged list against a simulated server whose entries and refusals the tests change
 * between calls. The list learns of such changes from events, by polling or by reloading, and the
 * tests compare its items and often the number of requests. Each test opens the list with a filter
 * value of its own, so neither its signature nor its first cache key matches that of another test.
 */
import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { usePagedList, type PagedList } from './usePagedList.ts'

interface Entry {
  ID: number
  title?: string
}
let entries: Entry[]
let refusal: string | undefined
let scope = effectScope()

/** Simulated server that returns two entries at a time. */
const server = vi.fn(async (_path: string, { body }: { body: string }) => {
  if (refusal) return new Response(JSON.stringify({ success: false, error: refusal }))
  const { first = 0, filter } = JSON.parse(body) as { first?: number; filter: string }
  const fitting = entries.filter(({ ID }) => filter !== 'soon' || ID < 10)
  const items = fitting.slice(first, first + 2)
  // `next` counts the entries up to the end of this chunk. With three entries, `first` = 2 gives
  // one item, `next` = 3 and no further chunk.
  const next = first + items.length
  return new Response(JSON.stringify({ items, next, showMore: next < fitting.length }))
})

beforeEach(() => {
  localStorage.clear()
  ajax.setUID(7)
  vi.stubGlobal('fetch', server.mockClear())
  entries = [{ ID: 1 }, { ID: 2 }, { ID: 3 }]
  refusal = undefined
})
afterEach(() => scope.stop())

async function open(filter: string): Promise<PagedList<Entry>> {
  scope = effectScope()
  const source = {
    request: () => ({ url: 'list.json', query: { filter } }),
    items: 'items',
    key: ({ ID }: Entry) => String(ID),
    holds: (item: object) => 'ID' in item,
    isCounted: true,
  }
  const list = scope.run(() => usePagedList<Entry>(source))!
  // The list sets `busy` synchronously when it starts loading, so this can't pass before the first
  // chunk has arrived or failed.
  await vi.waitFor(() => expect(list.busy.value).toBe(false))
  return list
}
const shown = ({ items }: PagedList<Entry>) => items.value.map(({ ID, title }) => title ?? ID)

it('stops at a chunk that fails, reports the error, and continues from there', async () => {
  const list = await open('my')
  refusal = 'Closed for today'
  await list.loadMore()
  // Returns at once, because chunk 1 has already failed. That leaves two requests: the first chunk
  // and one failed attempt.
  await list.loadMore()
  expect(list.failed.value).toMatchObject({ reason: { data: { error: 'Closed for today' } }, at: 1 })
  expect(server).toHaveBeenCalledTimes(2)

  refusal = undefined
  await list.retry()
  expect(shown(list)).toEqual([1, 2, 3])
  expect(list.failed.value).toBeUndefined()
})

it('updates an entry that has changed, and reloads all its chunks for a new one', async () => {
  const list = await open('all')
  await list.loadMore()
  events.emit('itemUpdated', { item: { ID: 2, title: 'Changed' } })
  expect(shown(list)).toEqual([1, 'Changed', 3])

  entries = [{ ID: 4 }, ...entries]
  events.emit('itemCreated', { item: { ID: 4 } })
  // The server's entry 2 never got the new title, so a plain 2 shows that both chunks, [4, 1] and
  // [2, 3], were fetched anew.
  await vi.waitFor(() => expect(shown(list)).toEqual([4, 1, 2, 3]))
})

it('starts offline with the latest state, not with that of the first load', async () => {
  const list = await open('of yesterday')
  entries = [{ ID: 4 }, ...entries]
  await list.reload()
  events.emit('itemUpdated', { item: { ID: 1, title: 'Done' } })
  // This optimistic change may never reach the server, so it must not be cached.
  list.replace({ ID: 4, title: 'Confirmed' })
  scope.stop()
  // The app is closed, and loses what it only had in memory.
  events.emit('logoutComplete')
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('No network')))
  expect(shown(await open('of yesterday'))).toEqual([4, 'Done'])
})

it('continues after a change, unless entries have disappeared from the loaded chunks', async () => {
  entries = [1, 2, 3, 4, 5, 6, 7, 8].map(ID => ({ ID }))
  const list = await open('unread')
  await list.loadMore()
  server.mockClear()
  events.emit('itemUpdated', { item: { ID: 1 } })
  // The cursor is a count, so after a change the last chunk, [3, 4], is fetched again first. It is
  // the same, and the next chunk follows: two requests.
  await list.loadMore()
  expect(shown(list)).toEqual([1, 2, 3, 4, 5, 6])
  expect(server).toHaveBeenCalledTimes(2)

  entries.shift()
  events.emit('itemUpdated', { item: { ID: 1, title: 'Read' } })
  refusal = 'Closed for today'
  // Entry 1 is gone, so the old cursor 6 would now skip entry 7. The check for this is refused
  // here and must be repeated by retry(), which gets [6, 7] instead of [5, 6] and reloads all
  // chunks.
  await list.loadMore()
  refusal = undefined
  await list.retry()
  await list.loadMore()
  expect(shown(list)).toEqual([2, 3, 4, 5, 6, 7, 8])
})

it('still continues beyond its end if the end has moved', async () => {
  const list = await open('soon')
  await list.loadMore()
  await list.goBeyond({ filter: 'all' })
  // First the end moves to chunk 0, as only entry 1 is below 10. Then it moves to chunk 1, and as
  // reload() fetches no more than the two chunks it had, loadMore() has to add [10, 11].
  for (const IDs of [
    [1, 10, 11],
    [1, 2, 3, 4, 10, 11],
  ]) {
    entries = IDs.map(ID => ({ ID }))
    await list.reload()
    while (list.more.value) await list.loadMore()
    expect(shown(list)).toEqual(IDs)
  }
})

it('polls for changes, and reloads everything only if there are new entries', async () => {
  const list = await open('looked at')
  await list.loadMore()
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000)
  server.mockClear()
  entries[1] = { ID: 2, title: 'Changed' }
  await list.look()
  expect(shown(list)).toEqual([1, 'Changed', 3])
  expect(server).toHaveBeenCalledTimes(1)

  // Date.now() is still mocked, so this adds a second minute. look() does nothing until the list
  // counts as old again.
  now.mockReturnValue(Date.now() + 60_000)
  entries = [{ ID: 4 }, ...entries]
  await list.look()
  expect(shown(list)).toEqual([4, 1, 'Changed', 3])
  now.mockRestore()
})

it('a response does not overwrite a change in the cache that was made while it was on its way', async () => {
  const list = await open('on its way')
  entries[1] = { ID: 2, title: 'Changed' }
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000)
  const looking = list.look()
  entries[0] = { ID: 1, title: 'Done' }
  // Replaces the chunks while look() is waiting, so look() drops its response and asks again.
  events.emit('itemUpdated', { item: entries[0] })
  await looking
  now.mockRestore()
  expect(ajax('list.json').getStored({ filter: 'on its way' })).toMatchObject({
    items: [{ title: 'Done' }, { title: 'Changed' }],
  })
})
