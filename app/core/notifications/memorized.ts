import type { Answer, Id } from '@api/common.ts'
import type {
  MemorizedItem,
  ShowOptionsRequest,
  WatchListAddAnswer,
  WatchListAnswer,
  WatchListRequest,
  WatchListType,
} from '@api/entries/activities.ts'
import type { ItemInfo } from '@api/entries/notifications.ts'
import { computed, shallowRef } from 'vue'
import { events } from '../events.ts'
import { entryType } from '../org/entryTypes.ts'
import { ajax } from '../requests/ajax.ts'
import { applyCachedThenFresh } from '../requests/cachedResponse.ts'
import { optimisticUpdateOrThrow } from '../requests/optimisticUpdate.ts'
import { sameId } from '../text.ts'
import { whenIdle } from '../whenIdle.ts'

/**
 * An entry as loaded by its own page, or from one of the lists. Posts have an ID, tasks are identified by `taskID` and
 * `dayID`.
 */
export interface MemorizableRecord {
  ID?: Id
  itemID?: Id
  taskID?: Id
  dayID?: Id
  eventID?: Id
  /** In the lists, this contains `taskID` and `dayID`. */
  info?: ItemInfo
}

export interface MemorizeOptions {
  tags?: string[]
  notes?: string
  /** Unix seconds. */
  remindTime?: number
}

const lists = {
  watchList: shallowRef<MemorizedItem[]>([]),
  favList: shallowRef<MemorizedItem[]>([]),
}
const showOptions = shallowRef<Record<WatchListType, boolean>>({ watchList: true, favList: false })
/** Why the lists couldn't be loaded. Not set if older data is shown instead. */
const failed = shallowRef<unknown>()
const isKnown = shallowRef(false)
let loading: Promise<void> | undefined

/** Whether entries of this type are identified by a task and an occurrence. */
const isTmItem = (type: string) => Boolean(entryType(type)?.hasOccurrences)

/** Returns the ID by which the lists know an entry. */
const entryID = (type: string, record: MemorizableRecord) =>
  isTmItem(type) ? (record.eventID ?? record.itemID) : (record.itemID ?? record.ID)

/** Whether a listed item has this type. Some kinds of tasks are listed under a type of their own. */
const isSameType = (type: string, item: MemorizedItem) =>
  item.itemType === type || (type === 'task' && ['walk', 'inspection'].includes(item.itemType))

/** Sorts entries by reminder: the next one first, entries without a reminder last. */
function byReminder(a: MemorizedItem, b: MemorizedItem): number {
  const timeA = a.remindTime || Infinity
  const timeB = b.remindTime || Infinity
  // Infinity minus Infinity isn't a number, so compare first.
  return timeA === timeB ? 0 : timeA - timeB
}

function applyResponse(response: WatchListAnswer) {
  if (!response.items) return
  failed.value = undefined
  isKnown.value = true
  lists.watchList.value = [...response.items].sort(byReminder)
  lists.favList.value = response.favList
  if (response.showOptions) showOptions.value = response.showOptions
}

function handleError(reason: unknown) {
  if (!isKnown.value) failed.value = reason
}

/** Updates the cached response. The next load starts with it, so it must not be older than what is shown. */
function updateCache() {
  if (!isKnown.value) return
  const { watchList, favList } = lists
  const [items, favorites] = [watchList.value, favList.value]
  const response: WatchListAnswer = { success: true, items, favList: favorites, showOptions: showOptions.value }
  ajax('watchList/get').setStored(undefined, response)
}

/** Returns the last part of the path and the body of a request about an entry. */
function requestFor(type: string, record: MemorizableRecord, listType: WatchListType): [string, WatchListRequest] {
  const { taskID, dayID } = record.info ?? record
  if (isTmItem(type)) return ['tm2', { taskID, dayID, listType }]
  return [type, { id: record.ID ?? record.itemID, listType }]
}

/** Returns a list without this entry. */
const withoutEntry = (type: string, itemID: Id, listType: WatchListType) =>
  lists[listType].value.filter(item => !(isSameType(type, item) && sameId(item.itemID, itemID)))

function createShowOptionsSwitch(type: WatchListType) {
  const shown = computed({
    get: () => showOptions.value[type],
    set: isShown => (showOptions.value = { ...showOptions.value, [type]: isShown }),
  })
  const request = (isShown: boolean): ShowOptionsRequest => ({ type, showOptions: isShown })
  return optimisticUpdateOrThrow(shown, isShown => ajax('watchList/showOptions').change<Answer>(request(isShown)))
}
const changeShowOptions = {
  watchList: createShowOptionsSwitch('watchList'),
  favList: createShowOptionsSwitch('favList'),
}

/** The user's two private lists of entries: the watch list, which has reminders, and the bookmarks. */
export const memorized = {
  get: (listType: WatchListType = 'watchList') => lists[listType].value,
  /** Returns the entries with this tag. Part of a tag is enough: "pool" also finds "Poolbar". */
  getTagged: (listType: WatchListType, tag = '') =>
    lists[listType].value.filter(({ tags }) => tags.toLowerCase().includes(tag.toLowerCase())),
  getFailure: () => failed.value,
  /** Whether the lists have been loaded. Before that, they are empty. */
  isKnown: () => isKnown.value,
  /** Loads the lists from the cache and the server. Simultaneous calls share one request. */
  load: () =>
    (loading ??= applyCachedThenFresh(
      ajax('watchList/get', { quiet: true }).getc<WatchListAnswer>(),
      applyResponse,
      handleError,
    ).finally(() => (loading = undefined))),
  /** Loads the lists unless they are already known. */
  ready: async () => {
    if (!isKnown.value) await memorized.load()
  },

  getSingle: (type: string, record: MemorizableRecord, listType: WatchListType = 'watchList') =>
    lists[listType].value.find(item => isSameType(type, item) && sameId(item.itemID, entryID(type, record))),
  isMemorized: (type: string, record: MemorizableRecord, listType?: WatchListType) =>
    Boolean(memorized.getSingle(type, record, listType)),
  /** Every tag in use, the most frequent first. */
  getTagArray(): string[] {
    const counts = new Map<string, number>()
    for (const item of [...lists.watchList.value, ...lists.favList.value]) {
      for (const tag of item.tags.split(',').filter(Boolean)) counts.set(tag, (counts.get(tag) ?? 0) + 1)
    }
    return [...counts].sort((a, b) => b[1] - a[1]).map(([tag]) => tag)
  },

  /** Adds an entry to a list, or changes its tags, notes and reminder. */
  async add(
    type: string,
    record: MemorizableRecord,
    listType: WatchListType = 'watchList',
    options: MemorizeOptions = {},
  ) {
    const [kind, body] = requestFor(type, record, listType)
    const { tags = [], notes, remindTime } = options
    const request = { ...body, tags: tags.join(',') || undefined, notes, remindTime }
    const { item } = await ajax(`watchList/add/${kind}`).change<WatchListAddAnswer>(request)
    const listed = lists[listType].value
    const previous = memorized.getSingle(type, item, listType)
    const items = previous ? listed.with(listed.indexOf(previous), item) : [item, ...listed]
    lists[listType].value = listType === 'watchList' ? items.sort(byReminder) : items
    updateCache()
    return item
  },
  /** Removes an entry from a list. It disappears at once, and reappears if the server rejects the request. */
  async remove(type: string, record: MemorizableRecord, listType: WatchListType = 'watchList') {
    const item = memorized.getSingle(type, record, listType)
    if (!item) return
    const position = lists[listType].value.indexOf(item)
    const isListed = computed({
      get: () => true,
      set(isRestored) {
        const items = withoutEntry(type, item.itemID, listType)
        if (isRestored) items.splice(position, 0, item)
        lists[listType].value = items
      },
    })
    const [kind, body] = requestFor(type, record, listType)
    const setListed = optimisticUpdateOrThrow(isListed, () => ajax(`watchList/remove/${kind}`).change<Answer>(body))
    await setListed(false)
    updateCache()
  },

  /** Whether the options open automatically when the user adds an entry to this list. */
  getShowOptions: (listType: WatchListType = 'watchList') => showOptions.value[listType],
  setShowOptions: (listType: WatchListType, value: boolean) => changeShowOptions[listType](value),
}

export function initSavedItems() {
  events.on('loginComplete', ({ data }) => {
    // The event comes a second time when the lists have arrived from the server.
    if (data.isCache) void whenIdle(memorized.ready)
  })
  // The server has removed a deleted entry from the lists, too.
  events.on('itemRemoved', () => {
    const hasItems = lists.watchList.value.length > 0 || lists.favList.value.length > 0
    if (hasItems) void memorized.load()
  })
  events.on('logoutComplete', () => {
    applyResponse({ items: [], favList: [], showOptions: showOptions.value })
    isKnown.value = false
  })
}
