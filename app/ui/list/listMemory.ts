import { events } from '@/core/events.ts'
import { readJson } from '@/core/localStorageCache.ts'
import { reactive, shallowRef, type ShallowRef } from 'vue'

interface Chunk<Item> {
  items: Item[]
  next?: unknown
  more: boolean
}

/** Of a list that was left with a reload of the page. */
interface Traces {
  signature: string
  /** How many chunks it had. */
  count: number
  heights: [block: string, height: number][]
  shown: string[]
  hidden: string[]
}

/** A list as someone left it. */
export interface ListMemory<Item> {
  signature: string
  chunks: ShallowRef<Chunk<Item>[]>
  /** How many chunks there were before the page was loaded anew. */
  count: number
  /** From which chunk on the list went on with another query. */
  beyond: ShallowRef<{ from: number; query: object } | undefined>
  /** When the last answer came. */
  time: number
  isOld(): boolean
  /** The sections that are folded away. */
  hidden: Set<string>
  /** How high each block of rows was, and which ones stood in the window. */
  heights: Map<string, number>
  shown: Set<string>
  /** Takes a changed entry in, or one that is gone out, also while nobody looks at the list. */
  follow?(item: object, isGone: boolean): void
}

const kept = 10
const fresh = 30_000
const storageKey = 'lists'

/** By the place in the browser's history, the latest last. */
const lists = new Map<number, ListMemory<never>>()
const tell = (item: object, isGone: boolean) => lists.forEach(list => list.follow?.(item, isGone))
events.on('itemUpdated', ({ data }) => tell(data.item, false))
events.on('itemRemoved', ({ data }) => tell(data.item, true))
/** After a change that reached more than is known here, each list is read again when someone comes back to it. */
export const readListsAgain = () => lists.forEach(list => (list.time = 0))

function readTraces(): [number, Traces][] {
  try {
    return readJson(sessionStorage.getItem(storageKey)) ?? []
  } catch {
    return []
  }
}
const traces = new Map(readTraces())
window.addEventListener('pagehide', () => {
  const left = [...lists].map(([place, { signature, chunks, heights, shown, hidden }]): [number, Traces] => [
    place,
    { signature, count: chunks.value.length, heights: [...heights], shown: [...shown], hidden: [...hidden] },
  ])
  try {
    sessionStorage.setItem(storageKey, JSON.stringify([...traces, ...left].slice(-kept)))
  } catch {
    // Without room, a list begins at its top.
  }
})

export const newMemory = <Item>(signature = '', left?: Traces): ListMemory<Item> => ({
  signature,
  chunks: shallowRef([]),
  count: left?.count ?? 0,
  beyond: shallowRef(),
  time: 0,
  isOld() {
    return Date.now() - this.time > fresh
  },
  hidden: reactive(new Set(left?.hidden)),
  heights: new Map(left?.heights),
  shown: new Set(left?.shown),
})

/** The list that was shown at this place of the history, or a new one. */
export function recallList<Item>(signature: string): ListMemory<Item> {
  const place = Number(window.history.state?.position ?? 0)
  const known = lists.get(place) as ListMemory<Item> | undefined
  const left = traces.get(place)
  const memory =
    known?.signature === signature
      ? known
      : newMemory<Item>(signature, left?.signature === signature ? left : undefined)
  traces.delete(place)
  lists.delete(place)
  lists.set(place, memory as ListMemory<never>)
  if (lists.size > kept) lists.delete(lists.keys().next().value!)
  return memory
}
