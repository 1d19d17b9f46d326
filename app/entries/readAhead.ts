import { events } from '@/core/events.ts'
import { getItemURL } from '@/core/house/entryTypes.ts'
import { notifications } from '@/core/notices/notifications.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { isOnline } from '@/core/requests/network.ts'
import { isOffline } from '@/core/requests/refusal.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import { whenIdle } from '@/core/whenIdle.ts'
import type { ItemRef, NotificationRecord } from '@api/entries/notifications.ts'

/** An answer with the time at which this device has asked for it, in milliseconds. */
export type Asked<Whole> = Whole & { askedAt?: number }

/**
 * In the `background` it doesn't count as the person's reading, and what is new to her stays marked. So does what is newer
 * than an answer that she has read here, by the time at which that was asked for.
 */
export async function askForEntry<Whole>(
  path: string,
  body: object | undefined,
  background: boolean,
  readAt?: number,
): Promise<Asked<Whole>> {
  const askedAt = Date.now()
  const also = {
    ...(background && { background }),
    ...(readAt && { age: Math.floor((askedAt - readAt) / 1000) }),
  }
  const whole = body
    ? await ajax(path, { quiet: background }).post<Whole>({ ...body, ...also })
    : await ajax(path, { quiet: background, params: also }).get<Whole>()
  return { ...whole, askedAt }
}

/** Its screen finds the entry on the device then, also where there is no network. */
export async function readAhead(path: string, body?: object, storedAs = body) {
  const UID = ajax.getUID()
  const whole = await askForEntry(path, body, true)
  if (ajax.getUID() === UID) ajax(path).setStored(storedAs, whole)
}

const lasting = 4 * 3600 * 1000

/** The same for what changes seldom: phones start the app many times a day, and not each time it is asked for. */
export async function keepAhead<Whole>(path: string, body?: object, storedAs = body): Promise<Whole | null> {
  const kept = () => ajax(path).getStored<Asked<Whole>>(storedAs)
  if ((kept()?.askedAt ?? 0) < Date.now() - lasting) await readAhead(path, body, storedAs)
  return kept()
}

const mostNext = 50

/**
 * Reads what she will most likely open next, as long as there is a network: one after the other, and only of the newest
 * list, since the first one may be what the device knew. `read` leaves out what the device has as it is.
 */
export function nextReader<Item>(read: (item: Item) => Promise<unknown>) {
  let next: Item[] = []
  let isReading = false
  /** As the list told them. On a full phone they make room for each other, and would all be read again with every look. */
  let known = new Set<string>()
  async function readAll() {
    while (next.length) {
      const item = next.shift()!
      const told = JSON.stringify(item)
      if (known.has(told)) continue
      const failure = await read(item).then(
        () => void known.add(told),
        (reason: unknown) => reason,
      )
      if (isOffline(failure)) next = []
    }
    isReading = false
  }
  return (items: Item[]) => {
    if (!items.length || !isOnline.value) return
    next = items.slice(0, mostNext)
    known = new Set(next.map(item => JSON.stringify(item)).filter(told => known.has(told)))
    if (isReading) return
    isReading = true
    void whenIdle(readAll)
  }
}

/** What the screens at these addresses ask for. */
const sources: [address: RegExp, source: (...names: string[]) => Parameters<typeof readAhead>][] = [
  [/^\/calendar\/detail\/(\d+)\/(\d+)/, (taskID, dayID) => ['calendar2/detail', { taskID, dayID }]],
  [/^\/(?:housekeeping|ppm)\/detail\/(\d+)/, workID => ['housekeeping/work/details', { workID }]],
  [/^\/handbooks\/detail\/(\d+)/, ID => [`article.json/${ID}`]],
  [/^\/(news|ideas|handover)\/detail\/(\d+)/, (path, ID) => [`${path}.json/${ID}`]],
  [/^\/.+\/detail\/(\d+)\/(\d+)/, (taskID, dayID) => ['tasks2/detail', { taskID, dayID }]],
]

function sourceOf(ref: ItemRef) {
  const url = getItemURL(ref)
  for (const [address, source] of sources) {
    const found = address.exec(url)
    if (found) return source(...found.slice(1))
  }
  return undefined
}

/** Of those that came while the phone was off, the newest will do. */
const most = 20
const key = 'readAhead'
const numberOf = ({ notificationIDs }: NotificationRecord) => Math.max(...notificationIDs.map(Number))
let isReading = false
/** The newest that was read. The next start goes on behind it, where the device has room to keep that. */
let latest = 0

/** One after the other, the oldest first: whatever breaks in, the next time goes on behind it. */
async function readNews() {
  if (isReading) return
  isReading = true
  const store = localStorageCache(String(ajax.getUID()))
  const next = () => {
    latest = Math.max(latest, store.getItem<number>(key) ?? 0)
    const news = notifications.get().slice(0, most)
    return news.filter(one => numberOf(one) > latest).sort((a, b) => numberOf(a) - numberOf(b))[0]
  }
  for (let one = next(); one; one = next()) {
    const source = sourceOf(one)
    const failure = source && (await readAhead(...source).catch((reason: unknown) => reason))
    if (isOffline(failure)) break
    latest = numberOf(one)
    store.setItem(key, latest)
  }
  isReading = false
}

/** What the bell tells can be read in the cellar. */
export const followNews = () =>
  events.on('notificationChange', ({ data }) => void (data.change === 'load' && whenIdle(readNews)))
