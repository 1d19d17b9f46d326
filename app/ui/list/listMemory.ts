import { events } from '@/core/events.ts'
import { readJson } from '@/core/store/localStorageCache.ts'
import { onScopeDispose, reactive, shallowRef, type ShallowRef } from 'vue'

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
  /** Whether it is on the screen now. */
  isOpen: boolean
  chunks: ShallowRef<Chunk<Item>[]>
  /** How many chunks there were before the page was loaded anew. */
  count: number
  /** The query with which the list goes on after its end. */
  beyond: ShallowRef<object | undefined>
  /** When the last answer came. */
  time: number
  isOld(): boolean
  /** An entry in it has changed since, and may stand elsewhere now, or no longer there. */
  hasMoved: boolean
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

export const newMemory = <Item>(signature = '', left?: Traces): ListMemory<Item> => ({
  signature,
  isOpen: false,
  chunks: shallowRef([]),
  count: left?.count ?? 0,
  beyond: shallowRef(),
  time: 0,
  isOld() {
    return Date.now() - this.time > fresh
  },
  hasMoved: false,
  hidden: reactive(new Set(left?.hidden)),
  heights: new Map(left?.heights),
  shown: new Set(left?.shown),
})

const tracesOf = ({ signature, chunks, count, heights, shown, hidden }: ListMemory<never>): Traces => ({
  signature,
  count: chunks.value.length || count,
  heights: [...heights],
  shown: [...shown],
  hidden: [...hidden],
})

function readTraces(): [place: number, left: Traces][] {
  try {
    return readJson(sessionStorage.getItem(storageKey)) ?? []
  } catch {
    return []
  }
}

/** By the place in the browser's history, the latest last. One page may show several lists. */
const places = new Map<number, ListMemory<never>[]>()
for (const [place, left] of readTraces()) {
  places.set(place, [...(places.get(place) ?? []), newMemory<never>(left.signature, left)])
}

const all = () => [...places.values()].flat()
const tell = (item: object, isGone: boolean) => all().forEach(list => list.follow?.(item, isGone))
for (const name of ['itemCreated', 'itemUpdated'] as const) events.on(name, ({ data }) => tell(data.item, false))
events.on('itemRemoved', ({ data }) => tell(data.item, true))
events.on('logoutComplete', () => places.clear())
/** After a change that reached more than is known here, each list is read again when someone comes back to it. */
export const readListsAgain = () => all().forEach(list => (list.time = 0))

window.addEventListener('pagehide', () => {
  const left = [...places].flatMap(([place, lists]) => lists.map(list => [place, tracesOf(list)]))
  try {
    sessionStorage.setItem(storageKey, JSON.stringify(left))
  } catch {
    // Without room, a list begins at its top.
  }
})

/** The list that was shown at this place of the history, or a new one. */
export function recallList<Item>(signature: string): ListMemory<Item> {
  const place = Number(window.history.state?.position ?? 0)
  const here = places.get(place) ?? []
  const known = here.find(list => list.signature === signature && !list.isOpen)
  const memory = known ?? newMemory<never>(signature)
  // A new list with none beside it belongs to another page than those that were left here.
  const isSamePage = known || here.some(list => list.isOpen)
  places.delete(place)
  places.set(place, isSamePage ? [...here.filter(list => list !== known), memory] : [memory])
  if (places.size > kept) places.delete(places.keys().next().value!)
  memory.isOpen = true
  onScopeDispose(() => (memory.isOpen = false))
  return memory as ListMemory<Item>
}
