import { events, type AppEvents } from '@/core/events.ts'
import { isAbout, notifications } from '@/core/notifications/notifications.ts'
import { pollEachMinute } from '@/core/notifications/autoRefresh.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { whenOnlineAgain } from '@/core/requests/network.ts'
import { isNetworkError, errorReasons } from '@/core/requests/errors.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { invalidateLists } from '@/ui/list/listMemory.ts'
import type { Answer } from '@api/common.ts'
import type { NotificationRecord } from '@api/entries/notifications.ts'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { requestEntry, type WithRequestTime } from './prefetch.ts'
import { offlineReads } from './offlineReads.ts'

/** Why an entry can't be shown. */
export type EntryError = 'offline' | 'no access' | 'taken' | 'gone' | 'unknown'

/** Errors of the server that a retry can't solve. */
const finalErrors: Record<string, EntryError> = {
  'no access': 'no access',
  'Read accesss denied': 'no access',
  'Somebody else has taken this already': 'taken',
  NO_EVENT_FOUND: 'gone',
}

export function entryErrorOf(failure: unknown): EntryError {
  if (isNetworkError(failure)) return 'offline'
  return finalErrors[errorReasons(failure)[0]?.key ?? ''] ?? 'unknown'
}

export const isFinal = (error: EntryError | undefined) => error === 'gone' || error === 'taken' || error === 'no access'

/** How to request one entry, and how notifications refer to it. */
export interface EntrySource<Key, Entry> {
  path: string
  /** Request body, if the path alone doesn't identify the entry. */
  body?: object
  /** The field of the response that holds the entry. */
  key: Key
  /** Returns the fields by which notifications refer to the entry. Some of them are known only once it is loaded. */
  nameOf(entry?: Entry): AppEvents['itemRead']
  /** The list row that was tapped. Shown until the entry is loaded. */
  row?: Partial<Entry>
  /** Defaults for the fields that a row lacks, until the entry is loaded. */
  defaults?: Partial<Entry>
  /**
   * Merges a list row, or the result of an action, into the known entry. By default, fields that it lacks keep their
   * value.
   */
  mergeRow?(known: Entry, row: Partial<Entry>): Entry
  /**
   * When the app resumes, the entry is reloaded only if the last request is older than this, in milliseconds. Default:
   * 0.
   */
  maxAgeMs?: number
}

/**
 * Loads one entry for its page: at once from the cache or the tapped row, then from the server, and again whenever
 * something happens to it elsewhere. Each response replaces the data in place.
 *
 *   const { entry, error } = useEntry<NewsAnswer, 'news'>({ path: `news.json/${ID}`, key: 'news', ... })
 */
export function useEntry<Whole extends Answer & { [Name in Key]?: object }, Key extends string>(
  source: EntrySource<Key, NonNullable<Whole[Key]>>,
) {
  type Entry = NonNullable<Whole[Key]>
  const { path, body, key, row, defaults, nameOf, maxAgeMs = 0 } = source
  const mergeRow = source.mergeRow ?? ((known: Entry, less: Partial<Entry>): Entry => ({ ...known, ...less }))
  const request = ajax(path)

  /** The last complete response, from the cache or the server. */
  const answer = shallowRef(request.getStored<WithRequestTime<Whole>>(body) ?? undefined)
  const entry = shallowRef(knownEntry())
  /** Returns what is known before the first request: the cached entry, the tapped row, or both. */
  function knownEntry(): Entry | undefined {
    const cachedEntry = answer.value?.[key] as Entry | undefined
    if (!row) return cachedEntry
    return cachedEntry ? mergeRow(cachedEntry, row) : ({ ...defaults, ...row } as Entry)
  }
  const error = ref<EntryError>()
  /** When the user last visited the entry, or false on the first visit. Undefined until the server has responded. */
  const previousReadTime = ref<number | false>()
  const isFresh = ref(false)

  // Requests and local changes share one sequence, since responses arrive in any order.
  let count = 0
  /** Sequence numbers of the last request, of the newest request with a response, and of the last local change. */
  let lastRequested = 0
  let lastAnswered = 0
  let lastChanged = 0
  let readTime = 0
  /** Time of the newest notification about this entry that was handled. */
  let lastNotifiedTime = 0
  let isLeft = false

  function applyResponse(whole: Whole) {
    answer.value = whole
    entry.value = whole[key] as Entry
    request.setStored(body, whole)
  }

  /**
   * Shows a local change before the server confirms it. `news` is the whole entry, or only the fields of a list row.
   */
  function show(news: Entry) {
    lastChanged = ++count
    const next = entry.value ? mergeRow(entry.value, news) : news
    if (answer.value) applyResponse({ ...answer.value, [key]: next })
    else entry.value = next
  }

  function fail(requestNumber: number, failure: unknown) {
    const reason = entryErrorOf(failure)
    if (requestNumber < lastAnswered) return
    // While a newer request is in progress, only final errors are shown.
    const isNewerPending = requestNumber < lastRequested
    if (isNewerPending && !isFinal(reason)) return
    error.value = reason
    if (!isFinal(reason)) return
    lastAnswered = requestNumber
    request.setStored(body, undefined)
    if (entry.value) events.emit('itemRemoved', { item: entry.value })
    // Reload the lists: without the loaded entry, its row can't be removed from them.
    else invalidateLists()
  }

  /** Loads the entry from the server. Requests in the `background` don't mark it as read. */
  async function reload(background = false): Promise<void> {
    const requestNumber = ++count
    lastRequested = requestNumber
    readTime = Date.now()
    let whole: Whole
    try {
      whole = await requestEntry<Whole>(path, body, background)
    } catch (failure) {
      const hasReadOffline = !background && answer.value && isNetworkError(failure)
      if (hasReadOffline) offlineReads.add({ path, body, askedAt: answer.value!.askedAt })
      if (!isLeft) fail(requestNumber, failure)
      return
    }
    if (!isLeft) handleResponse(requestNumber, whole, background)
  }

  /** Shows the loaded entry, unless the page already shows something newer. */
  function handleResponse(requestNumber: number, whole: Whole, background: boolean) {
    const loaded = whole[key] as Entry & { previousReadTime?: number | false }
    if (!background) {
      previousReadTime.value = loaded.previousReadTime ?? false
      events.emit('itemRead', nameOf(loaded))
    }
    const isOutdated = requestNumber < lastAnswered
    if (isOutdated) return
    const lacksLocalChange = requestNumber < lastChanged
    if (lacksLocalChange) {
      // Load the entry again, with the change, unless a newer request will do that.
      const isNewerPending = requestNumber < lastRequested
      if (!isNewerPending) void reload(true)
      return
    }
    lastAnswered = requestNumber
    error.value = undefined
    isFresh.value = true
    applyResponse(whole)
    events.emit('itemUpdated', { item: loaded })
  }

  const isAboutThis = (one: NotificationRecord) => isAbout(one, nameOf(entry.value))

  events.on('resumeApp', ({ data }) => {
    if (data.forced || Date.now() - readTime > maxAgeMs) void reload()
  })
  // When the device is online again, retry after an error. If the entry was loaded before, reload it in the background,
  // which keeps the marks of what is new since the last visit.
  whenOnlineAgain(() => error.value === 'offline' && reload(isFresh.value))
  events.on('notificationChange', ({ data }) => {
    if (data.change !== 'load') return
    const newest = Math.max(0, ...data.notifications.filter(isAboutThis).map(one => one.timestamp))
    if (newest <= lastNotifiedTime) return
    lastNotifiedTime = newest
    void reload(true)
  })
  events.on('openingActivity', event => {
    if (!isAbout(event.data.ref, nameOf(entry.value))) return
    event.preventDefault()
    void reload()
  })
  // Poll, since several people work on one entry, and not every change sends a notification to each of them.
  pollEachMinute(() => isFinal(error.value) || reload(isFresh.value))
  const stopListening = pendingChanges.reloadAfterChanges(() => reload(true))
  // If the entry is already known, render it before the request.
  const timer = setTimeout(() => void reload(), entry.value ? 50 : 0)
  onScopeDispose(() => {
    clearTimeout(timer)
    stopListening()
    isLeft = true
  })

  const isWhole = computed(() => Boolean(answer.value))
  return {
    answer,
    entry,
    /** Whether the complete entry is known, not only its row. */
    isWhole,
    /** Whether the entry was loaded from the server since the page opened, not only from the cache. */
    isFresh,
    /** Whether the complete entry is still being loaded. */
    busy: computed(() => !isWhole.value && !error.value),
    error,
    /** When the user last visited this entry. Whatever happened since is marked as new. */
    previousReadTime,
    reload,
    show,
    /** Dismisses the notifications of this entry. Returns whether there were any. */
    markSeen(): boolean {
      const ours = notifications.get().filter(isAboutThis)
      ours.forEach(notifications.hideNotification)
      // The notification may still be on its way. Load the entry, which marks the notification as read on the server.
      if (!ours.length) void reload()
      return ours.length > 0
    },
  }
}
