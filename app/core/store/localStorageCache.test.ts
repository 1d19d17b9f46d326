/*
 * Tests what the cache keeps when storage is full, when the page closes and when a user signs out.
 * A spy gives localStorage a limit of `capacity` characters, so a few short entries are enough to
 * force removals. Used keys, refused lengths and signed-out prefixes live in the module and
 * outlast `localStorage.clear()`. So the order of tests matters: user 7 signs out only in the last
 * one, since nothing more is cached for that prefix afterwards.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { deleteCachedResponses, localStorageCache } from './localStorageCache.ts'

let capacity: number

beforeEach(() => {
  capacity = 200
  localStorage.clear()
  // Taken before the spy is installed, since calling `setItem()` within the mock would run the
  // mock again without end.
  const write = Storage.prototype.setItem
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, value) {
    let used = 0
    for (let at = 0; at < this.length; at++) {
      const other = this.key(at)!
      // The old value of a replaced entry doesn't count, as the new one takes its place.
      if (other !== key) used += other.length + this.getItem(other)!.length
    }
    if (used + key.length + value.length > capacity) throw new DOMException('full', 'QuotaExceededError')
    write.call(this, key, value)
  })
})
afterEach(() => vi.restoreAllMocks())

it('makes space by removing unprotected entries', () => {
  const store = localStorageCache('7')
  store.setProtectedItem('draft', 'never lose this')
  store.setItem('news.json', 'n'.repeat(60))
  // The draft takes 23 characters, the list of protected keys 17 and the news 72, together 112.
  // This entry needs another 112, which fits into 200 only without the news.
  store.setItem('user.json', 'u'.repeat(100))
  expect(store.getItem('draft')).toBe('never lose this')
  expect(store.getItem('news.json')).toBeNull()
  expect(store.getItem('user.json')).toHaveLength(100)
})

it('keeps typed text when the user signs out on a full device', async () => {
  const store = localStorageCache('8')
  // Fills the storage to the last character, so even the list of protected keys can't be written
  // until the news are removed.
  store.setItem('news.json', 'n'.repeat(capacity - '8news.json""'.length))
  store.setProtectedItem('draft', 'typed')
  await deleteCachedResponses('8')
  expect(store.getItem('draft')).toBe('typed')
})

it('removes later pages of lists first, then old entries, and never what is needed to start offline', () => {
  const store = localStorageCache('7')
  const further = 'repairs.json{"first":25}'
  const all = ['user.json', 'user/rightInfo.json', 'repairs.json', 'task', further]
  const keys = () => all.filter(key => store.getText(key))
  capacity = 230
  store.setItem('user.json', 'u'.repeat(30))
  store.setItem('user/rightInfo.json', 'r')
  store.setItem('repairs.json', 'n'.repeat(20))
  store.setItem('task', { askedAt: 1e12 })
  store.setItem(further, 'n'.repeat(20))
  // 177 of 230 characters are used and this needs 67. Removing the later page frees 47, which is
  // enough, so the old task survives until the next write.
  store.setItem('next', 'n'.repeat(60))
  expect(keys()).toEqual(['user.json', 'user/rightInfo.json', 'repairs.json', 'task'])
  store.setItem('more', 'n'.repeat(30))
  expect(keys()).toEqual(['user.json', 'user/rightInfo.json', 'repairs.json'])
  store.setItem('last', 'n'.repeat(100))
  expect(keys()).toEqual(['user.json', 'user/rightInfo.json'])
})

it('removes lists of previous days before what was just read', () => {
  const store = localStorageCache('7')
  // Bypasses the store, so this key doesn't count as used and is removed before the entry for day
  // 2.
  localStorage.setItem('7works{"day":1}', 'n'.repeat(80))
  store.setItem('works{"day":2}', 'n'.repeat(40))
  store.setItem('next', 'n'.repeat(60))
  expect(Object.keys(localStorage).sort()).toEqual(['7next', '7works{"day":2}'])
})

it('removes nothing for an entry that can never fit', () => {
  const store = localStorageCache('7')
  store.setItem('news.json', 'n'.repeat(60))
  store.setItem('user.json', 'u'.repeat(500))
  expect(store.getItem('news.json')).toHaveLength(60)
  expect(store.getItem('user.json')).toBeNull()
})

it('returns null if an entry is missing or is no valid JSON', () => {
  localStorage.setItem('7odd', 'not json')
  expect(localStorageCache('7').getItem('odd')).toBeNull()
  expect(localStorageCache('7').getItem('missing')).toBeNull()
})

it('returns a large text immediately, and writes it when the page is closed', () => {
  capacity = 200_000
  const store = localStorageCache('7')
  const writtenLength = () => localStorage.getItem('7locations')?.length
  store.setTextLater('locations', 'x'.repeat(60_000))
  expect([store.getText('locations')?.length, writtenLength()]).toEqual([60_000, undefined])
  window.dispatchEvent(new Event('pagehide'))
  expect(writtenLength()).toBe(60_000)

  store.setTextLater('locations', 'y'.repeat(70_000))
  // The x text is in localStorage while the y text still waits. Both have to go, or `pagehide`
  // would bring the entry back.
  store.removeItem('locations')
  window.dispatchEvent(new Event('pagehide'))
  expect([store.getText('locations'), writtenLength()]).toEqual([null, undefined])
})

it('deletes the cached responses of a user who signs out, and nothing else', async () => {
  capacity = 200_000
  // The ID 70 begins with 7, so comparing only the start of keys would delete the entries of the
  // wrong user.
  const [own, other] = [localStorageCache('7'), localStorageCache('70')]
  own.setProtectedItem('draft', 'never lose this')
  own.setItem('news.json', 'n')
  own.setTextLater('locations', 'x'.repeat(60_000))
  other.setItem('news.json', 'n')
  await deleteCachedResponses('7')
  // A response that arrives after the user has signed out isn't stored.
  own.setItem('user.json', 'u')
  window.dispatchEvent(new Event('pagehide'))
  expect(Object.keys(localStorage).sort()).toEqual(['70news.json', '7draft', 'protect'])
})
