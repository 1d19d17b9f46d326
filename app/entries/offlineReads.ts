import { outbox } from '@/core/offline/outbox.ts'
import { isNetworkError } from '@/core/requests/errors.ts'
import { createUserStore } from '@/core/offline/userStore.ts'
import { requestEntry } from './prefetch.ts'

interface OfflineRead {
  path: string
  body?: object
  /** When this device requested the cached response that the user has read. */
  askedAt?: number
}

const store = createUserStore('readHere', { entries: [] as OfflineRead[] })
const isSame = (one: OfflineRead, other: OfflineRead) => JSON.stringify(one) === JSON.stringify(other)
const without = (entries: OfflineRead[], read: OfflineRead) => entries.filter(one => !isSame(one, read))

const { start, send } = outbox<OfflineRead>({
  name: 'readHere',
  store,
  queuedItems: () => store.value.entries,
  resourceOf: ({ path }) => path,
  async attempt(next) {
    const failure = await requestEntry(next.path, next.body, false, next.askedAt).catch((reason: unknown) => reason)
    if (isNetworkError(failure)) return 'offline'
    store.change(({ entries }) => ({ entries: without(entries, next) }))
    return 'gone'
  },
})

/**
 * Entries that the user has read offline. They are requested again once online, which marks them as read, also for
 * their author. Changes since the cached response stay unread.
 */
export const offlineReads = {
  start,
  add(read: OfflineRead) {
    store.change(({ entries }) => ({ entries: [...without(entries, read), read] }))
    void send()
  },
}
