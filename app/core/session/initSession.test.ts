import type { SessionUser } from '@api/account/session.ts'
import { expect, it, vi } from 'vitest'
import { events } from '../events.ts'
import { quorls } from '../org/quorls.ts'
import { router } from '../pages/router.ts'
import { ajax } from '../requests/ajax.ts'
import { localStorageCache, sessionLists } from '../store/localStorageCache.ts'
import { initSession } from './initSession.ts'
import { user } from './user.ts'

const list = {
  success: true,
  quorl: { ID: 1 },
  quorls: [],
  names: {},
  users: {},
  groups: {},
  quorl2user: {},
  group2user: {},
  user2group: {},
}

it('reloads the directory later if one of its lists could only be read from the cache', async () => {
  vi.useFakeTimers()
  await router.replace('/')
  const lost = new Set(['user.json', 'group.json'])
  vi.stubGlobal('fetch', async (address: string) => {
    if ([...lost].some(path => address.endsWith(`/${path}`))) throw new TypeError('no network')
    return new Response(JSON.stringify(list), { headers: { 'Content-Type': 'application/json' } })
  })
  ajax.setUID(7)
  for (const path of sessionLists) localStorageCache('7').setItem(path, list)
  const isStale = vi.fn()
  events.on('cacheUpdated', isStale)

  const record = { ID: 7, name: 'Ann', homequorlID: 1 } as SessionUser
  for (const loses of [true, true, false]) {
    if (!loses) lost.clear()
    isStale.mockClear()
    const building = initSession(record).catch(() => undefined)
    await vi.advanceTimersByTimeAsync(70_000)
    await building
    expect(isStale).toHaveBeenCalledTimes(Number(loses))
  }
})

it('replaces the cached directory by the latest one, even if one of its lists was not cached', async () => {
  vi.spyOn(user, 'isLoggedIn').mockReturnValue(false)
  vi.stubGlobal('fetch', async (address: string) => {
    const isCached = !address.endsWith('/user.json')
    // Cached lists are only requested once the first page is rendered.
    if (isCached) await new Promise(done => setTimeout(done, 5000))
    const latest = isCached ? { ...list, names: { 1: 'New name' } } : { success: true, users: {} }
    return new Response(JSON.stringify(latest), { headers: { 'Content-Type': 'application/json' } })
  })
  ajax.setUID(8)
  for (const path of sessionLists) if (path !== 'user.json') localStorageCache('8').setItem(path, list)
  const building = initSession({ ID: 8, name: 'Ben', homequorlID: 1 } as SessionUser)
  await vi.advanceTimersByTimeAsync(70_000)
  await building
  expect(quorls.getName(1)).toBe('New name')
})
