import { events } from '@/core/events.ts'
import { shallowRef, type ShallowRef } from 'vue'

interface Chunk<Item> {
  items: Item[]
  next?: unknown
  more: boolean
}

/** A list as someone left it. */
export interface ListMemory<Item> {
  signature: string
  chunks: ShallowRef<Chunk<Item>[]>
  /** From which chunk on the list went on with another query. */
  beyond?: { from: number; query: object }
  /** When the last answer came. */
  time: number
  isOld(): boolean
  /** How high each block of rows was, and which ones were drawn. */
  heights: Map<string, number>
  drawn: Set<string>
  /** Takes a changed entry in, or one that is gone out, also while nobody looks at the list. */
  follow?(item: object, isGone: boolean): void
}

const kept = 10
const fresh = 30_000

/** By the place in the browser's history, the latest last. */
const lists = new Map<number, ListMemory<never>>()
const tell = (item: object, isGone: boolean) => lists.forEach(list => list.follow?.(item, isGone))
events.on('itemUpdated', ({ data }) => tell(data.item, false))
events.on('itemRemoved', ({ data }) => tell(data.item, true))

export function newMemory<Item>(signature = ''): ListMemory<Item> {
  return {
    signature,
    chunks: shallowRef([]),
    time: 0,
    isOld() {
      return Date.now() - this.time > fresh
    },
    heights: new Map(),
    drawn: new Set(),
  }
}

/** The list that was shown at this place of the history, or a new one. */
export function recallList<Item>(signature: string): ListMemory<Item> {
  const place = Number(window.history.state?.position ?? 0)
  const known = lists.get(place) as ListMemory<Item> | undefined
  const memory = known?.signature === signature ? known : newMemory<Item>(signature)
  lists.delete(place)
  lists.set(place, memory as ListMemory<never>)
  if (lists.size > kept) lists.delete(lists.keys().next().value!)
  return memory
}
