import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { applyCachedThenFresh, freshOnly } from '@/core/requests/cachedResponse.ts'
import { isOnline, whenOnlineAgain } from '@/core/requests/network.ts'
import { errorText, isNetworkError, errorReasons } from '@/core/requests/errors.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import { computed, onScopeDispose, shallowRef, watch, type Ref } from 'vue'
import { recallList, type ListMemory } from './listMemory.ts'

export interface PagedAnswer {
  /** Cursor of the next chunk. */
  next?: Id | null
  /** 0, false, "" or "0" if there is no next chunk. */
  showMore?: unknown
}

export interface PagedSource<Item> {
  /** The path on the server and the query of the request. The list is loaded again whenever either changes. */
  request: () => { url: string; query: object }
  /** Returns the key under which the response is cached. Default: the query itself. */
  storedAs?: (query: object) => object
  /** Field of the response that contains the items. */
  items: string
  /** Returns the unique key of an item. */
  key: (item: Item) => string
  /**
   * Whether an entry that was changed elsewhere may belong in this list. If set, the list updates itself on such
   * changes.
   */
  holds?: (item: object) => boolean
  /** Whether a numeric `next` is the number of entries before the next chunk. Otherwise it is the ID of an entry. */
  isCounted?: boolean
  /** Returns an item as the list should show it. */
  prepare?: (item: Item) => Item
}

export interface PagedList<Item> {
  items: Readonly<Ref<Item[]>>
  /** Returns the unique key of an item. */
  key: (item: Item) => string
  busy: Readonly<Ref<boolean>>
  /** Why a chunk couldn't be loaded, and the index of that chunk. */
  failed: Readonly<Ref<{ reason: unknown; at: number } | undefined>>
  /** Text of the last loading error. Undefined if the list needn't show it. */
  failure: Readonly<Ref<string | undefined>>
  /** Whether more items can be loaded. */
  more: Readonly<Ref<boolean>>
  memory: ListMemory<Item>
  loadMore(): Promise<void>
  /** Continues the list after its end with another query, for example without the period that ended it. */
  goBeyond(query: object): Promise<void>
  /** Reloads all chunks that were loaded before, so that the user keeps their position. */
  reload(): Promise<void>
  /** Polls for changes. Reloads the first chunk, and the others only if items have moved. Errors are ignored. */
  look(): Promise<void>
  /** Continues where loading has failed. */
  retry(): Promise<void>
  /** Replaces an item that has changed. */
  replace(item: Item): void
}

const hasMore = (response: PagedAnswer) => Boolean(response.showMore) && response.showMore !== '0'

/**
 * A list that the server returns in chunks. Each chunk is first shown from the cache, then replaced by the response of
 * the server. The state of the list is stored with its position in the browser's history, so that users who return find
 * the list as they left it.
 */
export function usePagedList<Item>(source: PagedSource<Item>): PagedList<Item> {
  const request = computed(() => source.request())
  const signature = computed(() => JSON.stringify(request.value))
  const memory: ListMemory<Item> = recallList(signature.value)
  const busy = shallowRef(false)
  const failed = shallowRef<{ reason: unknown; at: number }>()
  /**
   * Increases when the list is loaded again, for example with another filter. Responses to older requests are ignored.
   */
  let generation = 0

  const items = computed(() => {
    const found = new Map<string, Item>()
    for (const chunk of memory.chunks.value) {
      for (const item of chunk.items) if (!found.has(source.key(item))) found.set(source.key(item), item)
    }
    return [...found.values()]
  })
  /**
   * Returns the index of the chunk at which the list ended before `goBeyond()` continued it, or -1. Changes to the list
   * may have moved it.
   */
  const findEndIndex = () => memory.chunks.value.findIndex(chunk => !chunk.more)
  const hasMoreAfter = (at: number) =>
    (memory.chunks.value[at]?.more ?? true) || Boolean(memory.beyond.value && findEndIndex() === at)
  const more = computed(() => hasMoreAfter(memory.chunks.value.length - 1))
  const failure = computed(() => {
    if (!failed.value) return undefined
    const { reason, at } = failed.value
    // If the app is offline, a bar above every page says so. The list itself only says so where it is incomplete.
    if (!isOnline.value && at < memory.chunks.value.length) return undefined
    if (isNetworkError(reason)) {
      return lang.t('The list could not be retrieved. Please check your internet connection.', 'mobileApp')
    }
    return errorReasons(reason).length
      ? errorText(reason)
      : lang.t('Could not load the list. Please send us feedback on this.', 'mobileApp')
  })

  const chunkOf = (response: PagedAnswer) => {
    const receivedItems = ((response as Record<string, unknown>)[source.items] ?? []) as Item[]
    const prepared = source.prepare ? receivedItems.map(source.prepare) : receivedItems
    return { items: prepared, next: response.next, more: hasMore(response) }
  }

  /** Returns the request body for the chunk at this index. */
  function bodyOf(at: number): object {
    const isBeyond = memory.chunks.value.slice(0, at).some(chunk => !chunk.more)
    const query = (isBeyond && memory.beyond.value) || request.value.query
    const first = memory.chunks.value[at - 1]?.next
    return first === undefined || first === null ? query : { ...query, first }
  }

  const storedAs = (body: object) => source.storedAs?.(body) ?? body

  /** Loads the chunk at this index, from the cache first if `stored` is set. */
  async function read(at: number, stored: boolean): Promise<void> {
    const ownGeneration = generation
    const { url } = request.value
    const body = bodyOf(at)
    busy.value = true
    const take = (response: PagedAnswer) => {
      if (ownGeneration !== generation) return
      const chunks = [...memory.chunks.value]
      chunks[at] = chunkOf(response)
      memory.chunks.value = chunks
      memory.time = Date.now()
      failed.value = undefined
      busy.value = false
    }
    const fail = (reason: unknown) => {
      if (ownGeneration !== generation) return
      failed.value = { reason, at }
      busy.value = false
    }
    const response = ajax(url).postc<PagedAnswer>(body, storedAs(body))
    await applyCachedThenFresh(stored ? response : freshOnly(response), take, fail)
  }

  const keysOf = (items: Item[] = []) => items.map(source.key).join()
  const keysAt = (at: number) => keysOf(memory.chunks.value[at]?.items)

  async function loadMore() {
    const at = memory.chunks.value.length
    if (busy.value || failed.value?.at === at || !more.value) return
    if (source.isCounted && memory.hasMoved && typeof memory.chunks.value.at(-1)?.next === 'number') {
      const ownGeneration = generation
      const previousKeys = keysAt(at - 1)
      memory.hasMoved = false
      await read(at - 1, false)
      if (ownGeneration !== generation) return
      // If the last chunk has changed, the entries after it have moved up, and the next chunk would skip some of them.
      if (keysAt(at - 1) !== previousKeys) return reload()
      memory.hasMoved ||= Boolean(failed.value)
    }
    await read(at, true)
  }

  async function goBeyond(query: object) {
    if (busy.value) return
    memory.beyond.value = query
    await read(memory.chunks.value.length, true)
  }

  async function reload() {
    const ownGeneration = ++generation
    const count = Math.max(1, memory.chunks.value.length)
    memory.hasMoved = false
    failed.value = undefined
    for (let at = 0; at < count && ownGeneration === generation && !failed.value; at++) {
      await read(at, false)
      if (hasMoreAfter(at)) continue
      memory.chunks.value = memory.chunks.value.slice(0, at + 1)
      break
    }
  }

  async function look() {
    const previousChunks = memory.chunks.value
    if (busy.value || failed.value || !memory.isOld()) return
    const body = bodyOf(0)
    const response = ajax(request.value.url, { quiet: true }).postc<PagedAnswer>(body, storedAs(body))
    const latestResponse = await freshOnly(response).catch(() => undefined)
    if (!latestResponse || busy.value) return
    // The list has changed since the request was sent, so the response lacks that change. Ask again.
    if (memory.chunks.value !== previousChunks) return look()
    const first = chunkOf(latestResponse)
    if (previousChunks.length > 1 && keysOf(first.items) !== keysAt(0)) return reload()
    memory.chunks.value = [first, ...previousChunks.slice(1)]
    memory.time = Date.now()
  }

  function retry() {
    const at = failed.value?.at ?? 0
    failed.value = undefined
    return at && at === memory.chunks.value.length ? loadMore() : reload()
  }

  function start() {
    generation++
    memory.signature = signature.value
    memory.chunks.value = []
    memory.hasMoved = false
    memory.beyond.value = undefined
    failed.value = undefined
    return read(0, true)
  }

  watch(signature, () => void start())
  onScopeDispose(() => void generation++)
  events.on('resumeApp', () => void reload())
  whenOnlineAgain(() => failed.value && retry())

  const changed = (items: Item[], key: string, item?: Item) =>
    items.flatMap(one => (source.key(one) === key ? (item ? [item] : []) : [one]))

  const change = (key: string, item?: Item) => {
    memory.chunks.value = memory.chunks.value.map(chunk => ({ ...chunk, items: changed(chunk.items, key, item) }))
  }

  /**
   * Updates the cached response, so that the next start is correct even if it is offline. Optimistic changes are not
   * stored here.
   */
  const updateCache = (key: string, item?: Item) =>
    memory.chunks.value.forEach(({ items }, at) => {
      if (!items.some(one => source.key(one) === key)) return
      const cache = ajax(request.value.url)
      const name = storedAs(bodyOf(at))
      const cachedResponse = cache.getStored<Record<string, Item[]>>(name)
      if (cachedResponse)
        cache.setStored(name, {
          ...cachedResponse,
          [source.items]: changed(cachedResponse[source.items] ?? [], key, item),
        })
    })

  const replace = (item: Item) => change(source.key(item), source.prepare ? source.prepare(item) : item)
  memory.follow = (item, isGone) => {
    if (!source.holds?.(item)) return
    memory.hasMoved = true
    const key = source.key(item as Item)
    updateCache(key, isGone ? undefined : (item as Item))
    if (isGone) return change(key)
    if (memory.chunks.value.some(chunk => chunk.items.some(one => source.key(one) === key)))
      return replace(item as Item)
    // The entry is new, or matches the filters now. Only the server knows whether and where it belongs.
    memory.time = 0
    if (memory.isOpen) void reload()
  }

  // After a reload of the page, the chunks come from the cache, except those that were removed to make space.
  for (let at = 0; at < memory.count; at++) {
    const { url } = request.value
    const cachedResponse = ajax(url).getStored<PagedAnswer>(storedAs(bodyOf(at)))
    if (!cachedResponse) break
    memory.chunks.value = [...memory.chunks.value, chunkOf(cachedResponse)]
  }
  memory.count = 0
  if (!memory.chunks.value.length) void start()
  else if (memory.isOld()) void reload()

  return {
    items,
    key: source.key,
    busy,
    failed,
    failure,
    more,
    memory,
    loadMore,
    goBeyond,
    reload,
    look,
    retry,
    replace,
  }
}
