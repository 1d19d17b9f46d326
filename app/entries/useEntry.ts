import { events, type AppEvents } from '@/core/events.ts'
import { isAbout, notifications } from '@/core/notices/notifications.ts'
import { eachMinute } from '@/core/notices/staysFresh.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { whenOnlineAgain } from '@/core/requests/network.ts'
import { isOffline, reasonsOf } from '@/core/requests/refusal.ts'
import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { readListsAgain } from '@/ui/list/listMemory.ts'
import type { Answer } from '@api/common.ts'
import type { NotificationRecord } from '@api/entries/notifications.ts'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { askForEntry, type Asked } from './readAhead.ts'
import { readHere } from './readHere.ts'

/** Why an entry can't be shown. */
export type Trouble = 'offline' | 'no access' | 'taken' | 'gone' | 'unknown'

/** The server's words for those that are final. */
const refusals: Record<string, Trouble> = {
  'no access': 'no access',
  'Read accesss denied': 'no access',
  'Somebody else has taken this already': 'taken',
  NO_EVENT_FOUND: 'gone',
}

export function troubleOf(failure: unknown): Trouble {
  if (isOffline(failure)) return 'offline'
  return refusals[reasonsOf(failure)[0]?.key ?? ''] ?? 'unknown'
}

export const isFinal = (trouble: Trouble | undefined) =>
  trouble === 'gone' || trouble === 'taken' || trouble === 'no access'

/** How one entry is asked for, and by what others know it. */
export interface EntrySource<Key, Entry> {
  path: string
  /** What is sent, where the path alone doesn't name the entry. */
  body?: object
  /** Under this name the answer holds the entry. */
  key: Key
  /** How notifications name it; some of that is known only once it has been read. */
  nameOf(entry?: Entry): AppEvents['itemRead']
  /** The row that was tapped: it shows before anything else is known. */
  row?: Partial<Entry>
  /** What stands for all that a row doesn't tell, as long as nothing else is known. */
  blank?: Partial<Entry>
  /** Rows and actions tell less of an entry than its own reading: what they leave out stays as it was known. */
  joined?(known: Entry, row: Partial<Entry>): Entry
  /** After so many milliseconds in the background the entry is read again; at once without it. */
  staleAfter?: number
}

/**
 * One entry on the screen: at once from the device or the tapped row, then fresh, and again whenever something happens to
 * it elsewhere. Each reading takes the place of the former one while the screen stays as it is.
 *
 *   const { entry, trouble } = useEntry<NewsAnswer, 'news'>({ path: `news.json/${ID}`, key: 'news', ... })
 */
export function useEntry<Whole extends Answer & { [Name in Key]?: object }, Key extends string>(
  source: EntrySource<Key, NonNullable<Whole[Key]>>,
) {
  type Entry = NonNullable<Whole[Key]>
  const { path, body, key, row, blank, nameOf, staleAfter = 0 } = source
  const joined = source.joined ?? ((known: Entry, less: Partial<Entry>): Entry => ({ ...known, ...less }))
  const request = ajax(path)

  /** The last whole answer, from the device or fresh. */
  const answer = shallowRef(request.getStored<Asked<Whole>>(body) ?? undefined)
  const stored = answer.value?.[key] as Entry | undefined
  const first = row && ({ ...blank, ...row } as Entry)
  const entry = shallowRef(stored && row ? joined(stored, row) : (stored ?? first))
  const trouble = ref<Trouble>()
  /** Nothing until the server has told. */
  const previousReadTime = ref<number | false>()
  const isFresh = ref(false)

  // Readings and changes are numbered in their order, since answers come in any.
  let count = 0
  /** The last reading that was begun, the newest that was answered, and the last change made here. */
  let asked = 0
  let answered = 0
  let changed = 0
  let readTime = 0
  /** Of the newest notification that was followed. */
  let toldTime = 0
  let isLeft = false

  function take(whole: Whole) {
    answer.value = whole
    entry.value = whole[key] as Entry
    request.setStored(body, whole)
  }

  /** Takes an entry that was changed here, whole or as a row tells it. */
  function show(news: Entry) {
    changed = ++count
    const next = entry.value ? joined(entry.value, news) : news
    if (answer.value) take({ ...answer.value, [key]: next })
    else entry.value = next
  }

  function fail(own: number, failure: unknown) {
    const reason = troubleOf(failure)
    // While a newer reading is under way, only what is final is told.
    if (own < answered || (own < asked && !isFinal(reason))) return
    trouble.value = reason
    if (!isFinal(reason)) return
    answered = own
    request.setStored(body, undefined)
    if (entry.value) events.emit('itemRemoved', { item: entry.value })
    // Its row still stands where she came from.
    else readListsAgain()
  }

  async function reload(background = false): Promise<void> {
    const own = (asked = ++count)
    readTime = Date.now()
    let whole: Whole
    try {
      whole = await askForEntry<Whole>(path, body, background)
    } catch (failure) {
      if (!background && answer.value && isOffline(failure)) readHere.add({ path, body, askedAt: answer.value.askedAt })
      if (!isLeft) fail(own, failure)
      return
    }
    if (isLeft) return
    const fresh = whole[key] as Entry & { previousReadTime?: number | false }
    if (!background) {
      previousReadTime.value = fresh.previousReadTime ?? false
      events.emit('itemRead', nameOf(fresh))
    }
    if (own < answered) return
    // What was changed here in the meantime isn't in this answer.
    if (own < changed) return void (own === asked && reload(true))
    answered = own
    trouble.value = undefined
    isFresh.value = true
    take(whole)
    events.emit('itemUpdated', { item: fresh })
  }

  const isOurs = (one: NotificationRecord) => isAbout(one, nameOf(entry.value))

  events.on('resumeApp', ({ data }) => {
    if (data.forced || Date.now() - readTime > staleAfter) void reload()
  })
  // What was new to her when she came stays marked, however often the line breaks.
  whenOnlineAgain(() => trouble.value === 'offline' && reload(isFresh.value))
  events.on('notificationChange', ({ data }) => {
    if (data.change !== 'load') return
    const newest = Math.max(0, ...data.notifications.filter(isOurs).map(one => one.timestamp))
    if (newest <= toldTime) return
    toldTime = newest
    void reload(true)
  })
  events.on('openingActivity', event => {
    if (!isAbout(event.data.ref, nameOf(entry.value))) return
    event.preventDefault()
    void reload()
  })
  // Several people work at one entry, and not all they do is told to everybody.
  eachMinute(() => isFinal(trouble.value) || reload(isFresh.value))
  const forget = waitingChanges.readAfter(() => reload(true))
  // What is known is drawn before the server is asked.
  const timer = setTimeout(() => void reload(), entry.value ? 50 : 0)
  onScopeDispose(() => {
    clearTimeout(timer)
    forget()
    isLeft = true
  })

  const isWhole = computed(() => Boolean(answer.value))
  return {
    answer,
    entry,
    /** All of it is known, not only what a row tells. */
    isWhole,
    /** The server has told of it since the screen opened. */
    isFresh,
    /** More of it is still to come. */
    busy: computed(() => !isWhole.value && !trouble.value),
    trouble,
    /** When the reader looked here before; what happened since is new to her. */
    previousReadTime,
    reload,
    show,
    /** Everything new was seen: what told of it is done with. Gives whether anything did. */
    allSeen(): boolean {
      const ours = notifications.get().filter(isOurs)
      ours.forEach(notifications.hideNotification)
      // The bell may not have heard of it yet, and would ring for what she has seen.
      if (!ours.length) void reload()
      return ours.length > 0
    },
  }
}
