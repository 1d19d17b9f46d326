import type { Answer, Id } from '@api/common.ts'
import type {
  MemorizedItem,
  ShowOptionsRequest,
  WatchListAddAnswer,
  WatchListAnswer,
  WatchListRequest,
  WatchListType,
} from '@api/entries/activities.ts'
import { computed, shallowRef } from 'vue'
import { events } from '../events.ts'
import { entryType } from '../org/entryTypes.ts'
import { ajax } from '../requests/ajax.ts'
import { applyCachedThenFresh } from '../requests/cachedResponse.ts'
import { optimisticUpdateOrThrow } from '../requests/optimisticUpdate.ts'
import { sameId } from '../text.ts'
import { whenIdle } from '../whenIdle.ts'

/** An entry as loaded by its own page. Posts have an ID, tasks are identified by `taskID` and `dayID`. */
export interface MemorizableRecord {
  ID?: Id
  itemID?: Id
  taskID?: Id
  dayID?: Id
  eventID?: Id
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

const isTmItem = (type: string) => Boolean(entryType(type)?.hasOccurrences)

const entryID = (type: string, record: MemorizableRecord) =>
  isTmItem(type) ? (record.eventID ?? record.itemID) : (record.itemID ?? record.ID)

const isSameType = (type: string, item: MemorizedItem) =>
  item.itemType === type || (type === 'task' && ['walk', 'inspection'].includes(item.itemType))

/** Sorts entries by reminder: the next one first, entries without a reminder last. */
const byReminder = (a: MemorizedItem, b: MemorizedItem) =>
  (a.remindTime || Infinity) === (b.remindTime || Infinity)
    ? 0
    : (a.remindTime || Infinity) - (b.remindTime || Infinity)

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

function requestFor(type: string, record: MemorizableRecord, listType: WatchListType): [string, WatchListRequest] {
  const { taskID, dayID } = record
  if (isTmItem(type)) return ['tm2', { taskID, dayID, listType }]
  return [type, { id: record.ID ?? record.itemID, listType }]
}

/** Returns a list without this entry. */
const withoutEntry = (type: string, itemID: Id, listType: WatchListType) =>
  lists[listType].value.filter(one => !(isSameType(type, one) && sameId(one.itemID, itemID)))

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
    lists[listType].value = [item, ...withoutEntry(type, item.itemID, listType)].sort(
      listType === 'watchList' ? byReminder : () => 0,
    )
    updateCache()
    return item
  },
  /** Removes an entry from a list. It disappears at once, and reappears if the server rejects the request. */
  async remove(type: string, record: MemorizableRecord, listType: WatchListType = 'watchList') {
    const item = memorized.getSingle(type, record, listType)
    if (!item) return
    const at = lists[listType].value.indexOf(item)
    const [kind, body] = requestFor(type, { ...record, ...item.info }, listType)
    const isListed = computed({
      get: () => true,
      set(isBack) {
        const rest = withoutEntry(type, item.itemID, listType)
        lists[listType].value = isBack ? [...rest.slice(0, at), item, ...rest.slice(at)] : rest
      },
    })
    await optimisticUpdateOrThrow(isListed, () => ajax(`watchList/remove/${kind}`).change<Answer>(body))(false)
    updateCache()
  },

  /** Whether the options open automatically when the user adds an entry to this list. */
  getShowOptions: (listType: WatchListType = 'watchList') => showOptions.value[listType],
  setShowOptions: (listType: WatchListType, value: boolean) => changeShowOptions[listType](value),
}

export function initSavedItems() {
  events.on('loginComplete', ({ data }) => void (data.isCache && whenIdle(memorized.ready)))
  events.on('logoutComplete', () => {
    applyResponse({ items: [], favList: [], showOptions: showOptions.value })
    isKnown.value = false
  })
}
