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
  const readState = {
    ...(background && { background }),
    ...(readAt && { age: Math.floor((askedAt - readAt) / 1000) }),
  }
  const whole = body
    ? await ajax(path, { quiet: background }).post<Whole>({ ...body, ...readState })
    : await ajax(path, { quiet: background, params: readState }).get<Whole>()
  return { ...whole, askedAt }
}

/** Loads an entry into the cache, so that its page opens offline. */
export async function prefetch(path: string, body?: object, storedAs = body) {
  const UID = ajax.getUID()
  const whole = await requestEntry(path, body, true)
  if (ajax.getUID() === UID) ajax(path).setStored(storedAs, whole)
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
  let next: Item[] = []
  let isReading = false
  /**
   * JSON of the items already prefetched. On a full device they evict each other, and would otherwise be loaded again
   * on every poll.
   */
  let known = new Set<string>()
  async function readAll() {
    while (next.length) {
      const item = next.shift()!
      const itemJson = JSON.stringify(item)
      if (known.has(itemJson)) continue
      const failure = await read(item).then(
        () => void known.add(itemJson),
        (reason: unknown) => reason,
      )
      if (isNetworkError(failure)) next = []
    }
    isReading = false
  }
  return (items: Item[]) => {
    if (!items.length || !isOnline.value) return
    next = items.slice(0, maxItems)
    known = new Set(next.map(item => JSON.stringify(item)).filter(told => known.has(told)))
    if (isReading) return
    isReading = true
    void whenIdle(readAll)
  }
}

/**
 * The requests of entry pages, by their URL. Prefetching sends the same ones, so that the pages find them in the cache.
 */
const pageRequests: [address: RegExp, source: (...names: string[]) => Parameters<typeof prefetch>][] = [
  [/^\/calendar\/detail\/(\d+)\/(\d+)/, (taskID, dayID) => ['calendar2/detail', { taskID, dayID }]],
  [/^\/(?:housekeeping|ppm)\/detail\/(\d+)/, workID => ['housekeeping/work/details', { workID }]],
  [/^\/handbooks\/detail\/(\d+)/, ID => [`article.json/${ID}`]],
  [/^\/(news|ideas|handover)\/detail\/(\d+)/, (path, ID) => [`${path}.json/${ID}`]],
  [/^\/.+\/detail\/(\d+)\/(\d+)/, (taskID, dayID) => ['tasks2/detail', { taskID, dayID }]],
]

function requestOf(ref: ItemRef) {
  const url = getItemURL(ref)
  for (const [address, source] of pageRequests) {
    const found = address.exec(url)
    if (found) return source(...found.slice(1))
  }
  return undefined
}

/** If many notifications arrived while the phone was off, only the newest are prefetched. */
const maxNotifications = 20
const latestKey = 'readAhead'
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
  const next = () => {
    latest = Math.max(latest, store.getItem<number>(latestKey) ?? 0)
    const news = notifications.get().slice(0, maxNotifications)
    return news.filter(one => numberOf(one) > latest).sort((a, b) => numberOf(a) - numberOf(b))[0]
  }
  for (let one = next(); one; one = next()) {
    const source = requestOf(one)
    const failure = source && (await prefetch(...source).catch((reason: unknown) => reason))
    if (isNetworkError(failure)) break
    latest = numberOf(one)
    store.setItem(latestKey, latest)
  }
  isReading = false
}

/** Prefetches notified entries, so that they open offline. */
export const prefetchNotifiedEntries = () =>
  events.on('notificationChange', ({ data }) => void (data.change === 'load' && whenIdle(prefetchNotified)))
