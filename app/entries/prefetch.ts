import { events } from '@/core/events.ts'
import { getItemURL } from '@/core/org/entryTypes.ts'
import { notifications } from '@/core/notifications/notifications.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { isOnline } from '@/core/requests/network.ts'
import { isNetworkError } from '@/core/requests/errors.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import { whenIdle } from '@/core/whenIdle.ts'
import type { ItemRef, NotificationRecord } from '@api/entries/notifications.ts'

/** A response, with the time of its request in Unix milliseconds. */
export type WithRequestTime<Whole> = Whole & { askedAt?: number }

/**
 * Loads an entry from the server. Requests in the `background` don't mark it as read. `readAt` is the time of the
 * cached response that the user has read offline: later changes stay unread.
 */
export async function requestEntry<Whole>(
  path: string,
  body: object | undefined,
  background: boolean,
  readAt?: number,
): Promise<WithRequestTime<Whole>> {
  const askedAt = Date.now()
  const readState: { background?: boolean; age?: number } = {}
  if (background) readState.background = true
  // In seconds. Not the time itself, since the device's clock may be wrong.
  if (readAt) readState.age = Math.floor((askedAt - readAt) / 1000)

  if (body) {
    const whole = await ajax(path, { quiet: background }).post<Whole>({ ...body, ...readState })
    return { ...whole, askedAt }
  }
  const whole = await ajax(path, { quiet: background, params: readState }).get<Whole>()
  return { ...whole, askedAt }
}

/** Loads an entry into the cache, so that its page opens offline. */
export async function prefetch(path: string, body?: object, storedAs = body) {
  const request = ajax(path)
  request.setStored(storedAs, await requestEntry(path, body, true))
}

const maxAgeMs = 4 * 3600 * 1000

/**
 * Like `prefetch()`, for data that rarely changes: loads it only if the cached response is older than four hours, since
 * phones start the app many times a day.
 */
export async function prefetchIfStale<Whole>(path: string, body?: object, storedAs = body): Promise<Whole | null> {
  const cached = () => ajax(path).getStored<WithRequestTime<Whole>>(storedAs)
  if ((cached()?.askedAt ?? 0) < Date.now() - maxAgeMs) await prefetch(path, body, storedAs)
  return cached()
}

const maxItems = 50

/**
 * Prefetches what the user will most likely open next, one item after the other while online. A newer list replaces the
 * previous one, which may have come from the cache. `read` skips items that are already cached.
 */
export function createPrefetcher<Item>(read: (item: Item) => Promise<unknown>) {
  let queue: Item[] = []
  let isRunning = false
  /**
   * JSON of the items already prefetched. On a full device they evict each other, and would otherwise be loaded again
   * on every poll.
   */
  let prefetchedItems = new Set<string>()

  async function readAll() {
    while (queue.length) {
      const item = queue.shift()!
      const itemJson = JSON.stringify(item)
      if (prefetchedItems.has(itemJson)) continue
      try {
        await read(item)
        prefetchedItems.add(itemJson)
      } catch (failure) {
        // Go on after other errors: they concern only this item.
        if (isNetworkError(failure)) queue = []
      }
    }
    isRunning = false
  }

  return function prefetchItems(items: Item[]) {
    if (!items.length || !isOnline.value) return
    queue = items.slice(0, maxItems)
    // Forget items that are no longer listed.
    const listedItems = queue.map(item => JSON.stringify(item))
    prefetchedItems = new Set(listedItems.filter(itemJson => prefetchedItems.has(itemJson)))
    if (isRunning) return
    isRunning = true
    void whenIdle(readAll)
  }
}

/**
 * The requests of entry pages, by their URL. Prefetching sends the same ones, so that the pages find them in the cache.
 */
const pageRequests: [pagePattern: RegExp, requestFor: (...matches: string[]) => Parameters<typeof prefetch>][] = [
  [/^\/calendar\/detail\/(\d+)\/(\d+)/, (taskID, dayID) => ['calendar2/detail', { taskID, dayID }]],
  [/^\/(?:housekeeping|ppm)\/detail\/(\d+)/, workID => ['housekeeping/work/details', { workID }]],
  [/^\/handbooks\/detail\/(\d+)/, ID => [`article.json/${ID}`]],
  [/^\/(news|ideas|handover)\/detail\/(\d+)/, (path, ID) => [`${path}.json/${ID}`]],
  [/^\/.+\/detail\/(\d+)\/(\d+)/, (taskID, dayID) => ['tasks2/detail', { taskID, dayID }]],
]

/** Returns the request of the page that shows this entry. Undefined if it can't be prefetched. */
function requestOf(ref: ItemRef) {
  const url = getItemURL(ref)
  for (const [pagePattern, requestFor] of pageRequests) {
    const match = pagePattern.exec(url)
    if (match) return requestFor(...match.slice(1))
  }
  return undefined
}

/** If many notifications arrived while the phone was off, only the newest are prefetched. */
const maxNotifications = 20
const latestKey = 'readAhead'
/** A notification combines several, if they are about the same entry. The highest ID is that of the newest one. */
const numberOf = ({ notificationIDs }: NotificationRecord) => Math.max(...notificationIDs.map(Number))
let isReading = false
/**
 * Number of the newest prefetched notification. It is also stored, if there is space, so that the next start continues
 * there.
 */
let latest = 0

/**
 * Prefetches notified entries one after the other, the oldest first, so that an interrupted run continues where it
 * stopped.
 */
async function prefetchNotified() {
  if (isReading) return
  isReading = true
  const store = localStorageCache(String(ajax.getUID()))
  // Search again after each one, since new notifications may have arrived, and other tabs prefetch them, too.
  let notification = findNextNotification(store)
  while (notification) {
    const request = requestOf(notification)
    const failure = request && (await prefetch(...request).catch((reason: unknown) => reason))
    // Continue with this notification next time.
    if (isNetworkError(failure)) break
    latest = numberOf(notification)
    store.setItem(latestKey, latest)
    notification = findNextNotification(store)
  }
  isReading = false
}

/** Returns the oldest notification that wasn't prefetched yet. */
function findNextNotification(store: ReturnType<typeof localStorageCache>): NotificationRecord | undefined {
  latest = Math.max(latest, store.getItem<number>(latestKey) ?? 0)
  const newestNotifications = notifications.get().slice(0, maxNotifications)
  const remaining = newestNotifications.filter(notification => numberOf(notification) > latest)
  return remaining.sort((a, b) => numberOf(a) - numberOf(b))[0]
}

/** Prefetches notified entries, so that they open offline. */
export const prefetchNotifiedEntries = () =>
  events.on('notificationChange', ({ data }) => {
    if (data.change === 'load') void whenIdle(prefetchNotified)
  })
