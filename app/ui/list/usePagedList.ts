import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { applyCachedThenFresh, freshOnly } from '@/core/requests/cachedResponse.ts'
import { isOnline, whenOnlineAgain } from '@/core/requests/network.ts'
import { errorText, isNetworkError, errorReasons } from '@/core/requests/errors.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import { computed, onScopeDispose, shallowRef, watch, type Ref } from 'vue'
import { recallList, type Chunk, type ListMemory } from './listMemory.ts'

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

  /** The items of all chunks. An item that has moved may be in two of them: then the first one counts. */
  const items = computed(() => {
    const itemsByKey = new Map<string, Item>()
    for (const chunk of memory.chunks.value) {
      for (const item of chunk.items) {
        const key = source.key(item)
        if (!itemsByKey.has(key)) itemsByKey.set(key, item)
      }
    }
    return [...itemsByKey.values()]
  })
  /**
   * Returns the index of the chunk at which the list ended before `goBeyond()` continued it, or -1. Changes to the list
   * may have moved it.
   */
  const findEndIndex = () => memory.chunks.value.findIndex(chunk => !chunk.more)
  function hasMoreAfter(index: number): boolean {
    // A chunk that isn't loaded yet has to be.
    const isEnd = memory.chunks.value[index]?.more === false
    if (!isEnd) return true
    return Boolean(memory.beyond.value) && findEndIndex() === index
  }
  const more = computed(() => hasMoreAfter(memory.chunks.value.length - 1))
  const failure = computed(() => {
    if (!failed.value) return undefined
    const { reason, at } = failed.value
    // If the app is offline, a bar above every page says so. The list itself only says so where it is incomplete.
    if (!isOnline.value && at < memory.chunks.value.length) return undefined
    if (isNetworkError(reason)) {
      return lang.t('The list could not be retrieved. Please check your internet connection.', 'mobileApp')
    }
    if (errorReasons(reason).length) return errorText(reason)
    return lang.t('Could not load the list. Please send us feedback on this.', 'mobileApp')
  })

  function chunkOf(response: PagedAnswer): Chunk<Item> {
    const receivedItems = ((response as Record<string, unknown>)[source.items] ?? []) as Item[]
    const chunkItems = source.prepare ? receivedItems.map(source.prepare) : receivedItems
    return { items: chunkItems, next: response.next, more: hasMore(response) }
  }

  /** Returns the request body for the chunk at this index. */
  function bodyOf(index: number): object {
    const previousChunks = memory.chunks.value.slice(0, index)
    const isBeyondEnd = previousChunks.some(chunk => !chunk.more)
    const query = (isBeyondEnd && memory.beyond.value) || request.value.query
    const cursor = previousChunks.at(-1)?.next
    return cursor === undefined || cursor === null ? query : { ...query, first: cursor }
  }

  const cacheKeyOf = (body: object) => source.storedAs?.(body) ?? body

  /** Loads the chunk at this index: from the cache first, unless that is skipped, then from the server. */
  async function loadChunk(index: number, { skipsCache }: { skipsCache: boolean }): Promise<void> {
    const ownGeneration = generation
    const body = bodyOf(index)
    busy.value = true
    function applyResponse(response: PagedAnswer) {
      if (ownGeneration !== generation) return
      const chunks = [...memory.chunks.value]
      chunks[index] = chunkOf(response)
      memory.chunks.value = chunks
      memory.time = Date.now()
      failed.value = undefined
      busy.value = false
    }
    function applyError(reason: unknown) {
      if (ownGeneration !== generation) return
      failed.value = { reason, at: index }
      busy.value = false
    }
    const response = ajax(request.value.url).postc<PagedAnswer>(body, cacheKeyOf(body))
    await applyCachedThenFresh(skipsCache ? freshOnly(response) : response, applyResponse, applyError)
  }

  /** Identifies the items of a chunk and their order. */
  const keysOf = (chunk?: Chunk<Item>) => (chunk?.items ?? []).map(source.key).join()

  async function loadMore() {
    const nextIndex = memory.chunks.value.length
    const hasFailedHere = failed.value?.at === nextIndex
    if (busy.value || hasFailedHere || !more.value) return

    // If the cursor is the number of entries so far, it is wrong after entries have disappeared from the loaded chunks.
    const hasCountCursor = source.isCounted && typeof memory.chunks.value.at(-1)?.next === 'number'
    if (hasCountCursor && memory.hasMoved) {
      const ownGeneration = generation
      const lastIndex = nextIndex - 1
      const previousKeys = keysOf(memory.chunks.value[lastIndex])
      memory.hasMoved = false
      await loadChunk(lastIndex, { skipsCache: true })
      if (ownGeneration !== generation) return
      // If the last chunk has changed, the entries after it have moved up, and the next chunk would skip some of them.
      if (keysOf(memory.chunks.value[lastIndex]) !== previousKeys) return reload()
      // After an error, check again next time.
      if (failed.value) memory.hasMoved = true
    }
    await loadChunk(nextIndex, { skipsCache: false })
  }

  async function goBeyond(query: object) {
    if (busy.value) return
    memory.beyond.value = query
    await loadChunk(memory.chunks.value.length, { skipsCache: false })
  }

  async function reload() {
    const ownGeneration = ++generation
    const chunkCount = Math.max(1, memory.chunks.value.length)
    memory.hasMoved = false
    failed.value = undefined
    for (let index = 0; index < chunkCount; index++) {
      await loadChunk(index, { skipsCache: true })
      if (!hasMoreAfter(index)) {
        // The list has become shorter.
        memory.chunks.value = memory.chunks.value.slice(0, index + 1)
        return
      }
      const isOutdated = ownGeneration !== generation
      if (isOutdated || failed.value) return
    }
  }

  async function look() {
    const previousChunks = memory.chunks.value
    if (busy.value || failed.value || !memory.isOld()) return
    const body = bodyOf(0)
    const response = ajax(request.value.url, { quiet: true }).postc<PagedAnswer>(body, cacheKeyOf(body))
    const latestResponse = await freshOnly(response).catch(() => undefined)
    if (!latestResponse || busy.value) return
    // The list has changed since the request was sent, so the response lacks that change. Ask again.
    if (memory.chunks.value !== previousChunks) return look()

    const firstChunk = chunkOf(latestResponse)
    const hasMoved = keysOf(firstChunk) !== keysOf(previousChunks[0])
    if (hasMoved && previousChunks.length > 1) return reload()
    memory.chunks.value = [firstChunk, ...previousChunks.slice(1)]
    memory.time = Date.now()
  }

  function retry() {
    const failedIndex = failed.value?.at ?? 0
    failed.value = undefined
    const isNextChunk = failedIndex > 0 && failedIndex === memory.chunks.value.length
    return isNextChunk ? loadMore() : reload()
  }

  /** Loads the list from its beginning. */
  function start() {
    generation++
    memory.signature = signature.value
    memory.chunks.value = []
    memory.hasMoved = false
    memory.beyond.value = undefined
    failed.value = undefined
    return loadChunk(0, { skipsCache: false })
  }

  watch(signature, () => void start())
  onScopeDispose(() => void generation++)
  events.on('resumeApp', () => void reload())
  whenOnlineAgain(() => failed.value && retry())

  /** Returns the items with a new version of one of them, or without it if `newItem` is undefined. */
  function withChange(chunkItems: Item[], key: string, newItem?: Item): Item[] {
    const hasKey = (item: Item) => source.key(item) === key
    if (newItem === undefined) return chunkItems.filter(item => !hasKey(item))
    return chunkItems.map(item => (hasKey(item) ? newItem : item))
  }

  /** Replaces an item in all chunks, or removes it. */
  function changeItem(key: string, newItem?: Item) {
    memory.chunks.value = memory.chunks.value.map(chunk => ({
      ...chunk,
      items: withChange(chunk.items, key, newItem),
    }))
  }
  const replace = (item: Item) => changeItem(source.key(item), source.prepare ? source.prepare(item) : item)

  /**
   * Updates the cached response, so that the next start is correct even if it is offline. Optimistic changes are not
   * stored here.
   */
  function updateCache(key: string, newItem?: Item) {
    const cache = ajax(request.value.url)
    for (const [index, chunk] of memory.chunks.value.entries()) {
      if (!chunk.items.some(item => source.key(item) === key)) continue
      const cacheKey = cacheKeyOf(bodyOf(index))
      const cachedResponse = cache.getStored<Record<string, Item[]>>(cacheKey)
      if (!cachedResponse) continue
      const cachedItems = cachedResponse[source.items] ?? []
      cache.setStored(cacheKey, { ...cachedResponse, [source.items]: withChange(cachedItems, key, newItem) })
    }
  }

  memory.follow = (changedEntry, isGone) => {
    if (!source.holds?.(changedEntry)) return
    const item = changedEntry as Item
    const key = source.key(item)
    memory.hasMoved = true
    updateCache(key, isGone ? undefined : item)
    if (isGone) return changeItem(key)
    const isListed = memory.chunks.value.some(chunk => chunk.items.some(listedItem => source.key(listedItem) === key))
    if (isListed) return replace(item)
    // The entry is new, or matches the filters now. Only the server knows whether and where it belongs.
    memory.time = 0
    if (memory.isOpen) void reload()
  }

  /** After a reload of the page, the chunks come from the cache, except those that were removed to make space. */
  function restoreChunks() {
    for (let index = 0; index < memory.count; index++) {
      const cachedResponse = ajax(request.value.url).getStored<PagedAnswer>(cacheKeyOf(bodyOf(index)))
      if (!cachedResponse) break
      memory.chunks.value = [...memory.chunks.value, chunkOf(cachedResponse)]
    }
    memory.count = 0
  }
  restoreChunks()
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
