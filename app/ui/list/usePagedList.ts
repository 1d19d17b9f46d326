import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { follow, latest } from '@/core/requests/follow.ts'
import { isOnline, whenOnlineAgain } from '@/core/requests/network.ts'
import { failureText, isOffline, reasonsOf } from '@/core/requests/refusal.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import { computed, onScopeDispose, shallowRef, watch, type Ref } from 'vue'
import { recallList, type ListMemory } from './listMemory.ts'

export interface PagedAnswer {
  /** The cursor of the following chunk. */
  next?: Id | null
  /** 0, false, "" or "0" when there is none. */
  showMore?: unknown
}

export interface PagedSource<Item> {
  /** The server path, and what is sent to it; read again whenever either changes. */
  request: () => { url: string; query: object }
  /** Under what the device keeps the answer to a query, where that isn't the query itself. */
  storedAs?: (query: object) => object
  /** The field of the answer that holds the items. */
  items: string
  /** What tells items apart. */
  key: (item: Item) => string
  /** Whether an entry that has changed elsewhere may stand here. With it the list follows such changes. */
  holds?: (item: object) => boolean
  /** A cursor that is a number counts the entries before it; elsewhere it names one. */
  isCounted?: boolean
  /** Completes an item for display; what it gives is shown in its place. */
  prepare?: (item: Item) => Item
}

export interface PagedList<Item> {
  items: Readonly<Ref<Item[]>>
  /** What tells items apart. */
  key: (item: Item) => string
  busy: Readonly<Ref<boolean>>
  /** Why a chunk could not be read, and which one. */
  failed: Readonly<Ref<{ reason: unknown; at: number } | undefined>>
  /** The same in words, where the list has to tell it. */
  failure: Readonly<Ref<string | undefined>>
  /** Whether more items are to come. */
  more: Readonly<Ref<boolean>>
  memory: ListMemory<Item>
  loadMore(): Promise<void>
  /** Goes on after the end with another query, such as one without the period that ended the list. */
  goBeyond(query: object): Promise<void>
  /** From the start, and as far as it was read before, so that nobody loses her place. */
  reload(): Promise<void>
  /** Takes in what has come or changed at the beginning, and the rest only if it has moved. Nobody is told of a failure. */
  look(): Promise<void>
  /** Goes on where reading failed. */
  retry(): Promise<void>
  /** Puts a changed item in the place of the former one. */
  replace(item: Item): void
}

const hasMore = (answer: PagedAnswer) => Boolean(answer.showMore) && answer.showMore !== '0'

/**
 * A list that the server gives in chunks. Each chunk shows at once from the device and is replaced by the fresh one.
 * The list is remembered with its place in the history: whoever comes back finds it as she left it.
 */
export function usePagedList<Item>(source: PagedSource<Item>): PagedList<Item> {
  const request = computed(() => source.request())
  const signature = computed(() => JSON.stringify(request.value))
  const memory: ListMemory<Item> = recallList(signature.value)
  const busy = shallowRef(false)
  const failed = shallowRef<{ reason: unknown; at: number }>()
  /** Answers of an older generation belong to another filter, or to a list that was read anew. */
  let generation = 0

  const items = computed(() => {
    const found = new Map<string, Item>()
    for (const chunk of memory.chunks.value) {
      for (const item of chunk.items) if (!found.has(source.key(item))) found.set(source.key(item), item)
    }
    return [...found.values()]
  })
  /** The chunk with which the list ends, unless it goes on beyond that. Changes may have moved it. */
  const findEnd = () => memory.chunks.value.findIndex(chunk => !chunk.more)
  const goesOn = (at: number) =>
    (memory.chunks.value[at]?.more ?? true) || Boolean(memory.beyond.value && findEnd() === at)
  const more = computed(() => goesOn(memory.chunks.value.length - 1))
  const failure = computed(() => {
    if (!failed.value) return undefined
    const { reason, at } = failed.value
    // That one is offline stands above every screen. Where the list breaks off, it says so itself.
    if (!isOnline.value && at < memory.chunks.value.length) return undefined
    if (isOffline(reason)) {
      return lang.t('The list could not be retrieved. Please check your internet connection.', 'mobileApp')
    }
    return reasonsOf(reason).length
      ? failureText(reason)
      : lang.t('Could not load the list. Please send us feedback on this.', 'mobileApp')
  })

  const chunkOf = (answer: PagedAnswer) => {
    const given = ((answer as Record<string, unknown>)[source.items] ?? []) as Item[]
    const prepared = source.prepare ? given.map(source.prepare) : given
    return { items: prepared, next: answer.next, more: hasMore(answer) }
  }

  /** What is sent for the chunk at this place. */
  function bodyOf(at: number): object {
    const isBeyond = memory.chunks.value.slice(0, at).some(chunk => !chunk.more)
    const query = (isBeyond && memory.beyond.value) || request.value.query
    const first = memory.chunks.value[at - 1]?.next
    return first === undefined || first === null ? query : { ...query, first }
  }

  const storedAs = (body: object) => source.storedAs?.(body) ?? body

  /** Reads the chunk at this place, from the device first where `stored` allows it. */
  async function read(at: number, stored: boolean): Promise<void> {
    const own = generation
    const { url } = request.value
    const body = bodyOf(at)
    busy.value = true
    const take = (answer: PagedAnswer) => {
      if (own !== generation) return
      const chunks = [...memory.chunks.value]
      chunks[at] = chunkOf(answer)
      memory.chunks.value = chunks
      memory.time = Date.now()
      failed.value = undefined
      busy.value = false
    }
    const fail = (reason: unknown) => {
      if (own !== generation) return
      failed.value = { reason, at }
      busy.value = false
    }
    const asked = ajax(url).postc<PagedAnswer>(body, storedAs(body))
    await follow(stored ? asked : latest(asked), take, fail)
  }

  const keysOf = (items: Item[] = []) => items.map(source.key).join()
  const keysAt = (at: number) => keysOf(memory.chunks.value[at]?.items)

  async function loadMore() {
    const at = memory.chunks.value.length
    if (busy.value || failed.value?.at === at || !more.value) return
    if (source.isCounted && memory.hasMoved && typeof memory.chunks.value.at(-1)?.next === 'number') {
      const own = generation
      const known = keysAt(at - 1)
      memory.hasMoved = false
      await read(at - 1, false)
      if (own !== generation) return
      // Where others stand now, the next ones have moved up, too, and would be passed over.
      if (keysAt(at - 1) !== known) return reload()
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
    const own = ++generation
    const count = Math.max(1, memory.chunks.value.length)
    memory.hasMoved = false
    failed.value = undefined
    for (let at = 0; at < count && own === generation && !failed.value; at++) {
      await read(at, false)
      if (goesOn(at)) continue
      memory.chunks.value = memory.chunks.value.slice(0, at + 1)
      break
    }
  }

  async function look() {
    const known = memory.chunks.value
    if (busy.value || failed.value || !memory.isOld()) return
    const body = bodyOf(0)
    const asked = ajax(request.value.url, { quiet: true }).postc<PagedAnswer>(body, storedAs(body))
    const answer = await latest(asked).catch(() => undefined)
    if (!answer || busy.value) return
    // Whatever has changed here meanwhile isn't in this answer, which the device has kept.
    if (memory.chunks.value !== known) return look()
    const first = chunkOf(answer)
    if (known.length > 1 && keysOf(first.items) !== keysAt(0)) return reload()
    memory.chunks.value = [first, ...known.slice(1)]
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

  /** Without network, the next start finds it as it is by now, and not as it was shown ahead of the server's answer. */
  const keep = (key: string, item?: Item) =>
    memory.chunks.value.forEach(({ items }, at) => {
      if (!items.some(one => source.key(one) === key)) return
      const kept = ajax(request.value.url)
      const name = storedAs(bodyOf(at))
      const answer = kept.getStored<Record<string, Item[]>>(name)
      if (answer) kept.setStored(name, { ...answer, [source.items]: changed(answer[source.items] ?? [], key, item) })
    })

  const replace = (item: Item) => change(source.key(item), source.prepare ? source.prepare(item) : item)
  memory.follow = (item, isGone) => {
    if (!source.holds?.(item)) return
    memory.hasMoved = true
    const key = source.key(item as Item)
    keep(key, isGone ? undefined : (item as Item))
    if (isGone) return change(key)
    if (memory.chunks.value.some(chunk => chunk.items.some(one => source.key(one) === key)))
      return replace(item as Item)
    // It is new, or has come to fit the filters: only the server knows whether and where it stands.
    memory.time = 0
    if (memory.isOpen) void reload()
  }

  // After a reload of the page the chunks are on the device, but for those that have made room for others.
  for (let at = 0; at < memory.count; at++) {
    const { url } = request.value
    const answer = ajax(url).getStored<PagedAnswer>(storedAs(bodyOf(at)))
    if (!answer) break
    memory.chunks.value = [...memory.chunks.value, chunkOf(answer)]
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
