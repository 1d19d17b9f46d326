import { ajax, FailedReply } from '@/core/ajax.ts'
import { events } from '@/core/events.ts'
import { whenOnlineAgain } from '@/core/network.ts'
import type { Id } from '@api/common.ts'
import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { recallList, type ListMemory } from './listMemory.ts'

export interface PagedAnswer {
  /** The cursor of the following chunk. */
  next?: Id | null
  /** 0, false, "" or "0" when there is none. */
  showMore?: unknown
}

export interface ListDescription<Item> {
  /** The server path, and what is sent to it; read again whenever either changes. */
  request: () => { url: string; query: object }
  /** The field of the answer that holds the items. */
  items: string
  /** What tells items apart. */
  key: (item: Item) => string
  /** Whether an entry that has changed elsewhere may stand here. With it the list follows such changes. */
  holds?: (item: object) => boolean
  /** Completes an item for display; what it gives is shown in its place. */
  prepare?: (item: Item) => Item
}

const hasMore = (answer: PagedAnswer) => Boolean(answer.showMore) && answer.showMore !== '0'

/**
 * A list that the server gives in chunks. Each chunk shows at once from the device and is replaced by the fresh one.
 * The list is remembered with its place in the history: whoever comes back finds it as she left it.
 */
export function usePagedList<Item>(description: ListDescription<Item>) {
  const request = computed(() => description.request())
  const signature = computed(() => JSON.stringify(request.value))
  const memory: ListMemory<Item> = recallList(signature.value)
  const busy = shallowRef(false)
  const failed = shallowRef<unknown>()
  /** Answers of an older generation belong to another filter, or to a list that was read anew. */
  let generation = 0

  const items = computed(() => {
    const found = new Map<string, Item>()
    for (const chunk of memory.chunks.value) {
      for (const item of chunk.items) if (!found.has(description.key(item))) found.set(description.key(item), item)
    }
    return [...found.values()]
  })
  const more = computed(() => memory.chunks.value.at(-1)?.more ?? true)

  const chunkOf = (answer: PagedAnswer) => {
    const given = ((answer as Record<string, unknown>)[description.items] ?? []) as Item[]
    const prepared = description.prepare ? given.map(description.prepare) : given
    return { items: prepared, next: answer.next, more: hasMore(answer) }
  }

  /** Reads the chunk at this place, from the device first where `stored` allows it. */
  async function read(at: number, stored: boolean): Promise<void> {
    const own = generation
    const { url, query: usual } = request.value
    const query = memory.beyond && at >= memory.beyond.from ? memory.beyond.query : usual
    const first = memory.chunks.value[at - 1]?.next
    const body = first === undefined || first === null ? query : { ...query, first }
    busy.value = true
    const take = (answer: PagedAnswer & { success?: unknown }) => {
      if (own !== generation) return
      if (answer?.success === false) return fail(answer)
      const chunks = [...memory.chunks.value]
      chunks[at] = chunkOf(answer)
      memory.chunks.value = chunks
      memory.time = Date.now()
      failed.value = undefined
      busy.value = false
    }
    const fail = (reason: unknown) => {
      if (own !== generation) return
      failed.value = reason
      busy.value = false
    }
    const asked = stored ? ajax(url).postc<PagedAnswer>(body) : ajax(url).post<PagedAnswer>(body)
    await asked.update(take, false).mistake(fail, false).then(take, fail)
  }

  async function loadMore() {
    if (!busy.value && !failed.value && more.value) await read(memory.chunks.value.length, true)
  }

  /** Goes on after the end with another query, such as one without the period that ended the list. */
  async function goBeyond(query: object) {
    if (busy.value) return
    memory.beyond = { from: memory.chunks.value.length, query }
    await read(memory.beyond.from, true)
  }

  /** From the start, and as far as it was read before, so that nobody loses her place. */
  async function reload() {
    const own = ++generation
    const count = Math.max(1, memory.chunks.value.length)
    for (let at = 0; at < count && own === generation && !failed.value; at++) {
      await read(at, false)
      if (memory.chunks.value[at]?.more || at + 1 === memory.beyond?.from) continue
      memory.chunks.value = memory.chunks.value.slice(0, at + 1)
      break
    }
  }
  function retry() {
    failed.value = undefined
    return items.value.length ? reload() : start()
  }

  function start() {
    generation++
    memory.signature = signature.value
    memory.chunks.value = []
    memory.beyond = undefined
    failed.value = undefined
    return read(0, true)
  }

  watch(signature, () => void start())
  onScopeDispose(() => generation++)
  events.on('resumeApp', () => void retry())
  whenOnlineAgain(() => failed.value && retry())

  const change = (key: string, item?: Item) => {
    memory.chunks.value = memory.chunks.value.map(chunk => ({
      ...chunk,
      items: chunk.items.flatMap(one => (description.key(one) === key ? (item ? [item] : []) : [one])),
    }))
  }

  /** Puts a changed item in the place of the former one. */
  const replace = (item: Item) => change(description.key(item), description.prepare ? description.prepare(item) : item)
  memory.follow = (item, isGone) => {
    if (!description.holds?.(item)) return
    if (isGone) change(description.key(item as Item))
    else replace(item as Item)
  }

  if (!memory.chunks.value.length) void start()
  else if (memory.isOld()) void reload()

  return {
    items,
    busy,
    failed,
    more,
    memory,
    loadMore,
    goBeyond,
    reload,
    retry,
    replace,
    remove: (item: Item) => change(description.key(item)),
    isOffline: () => failed.value instanceof FailedReply && failed.value.status === 0,
  }
}

export type PagedList<Item> = ReturnType<typeof usePagedList<Item>>
