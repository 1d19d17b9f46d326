import { events } from '@/core/events.ts'
import { readJson } from '@/core/store/localStorageCache.ts'
import { onScopeDispose, reactive, shallowRef, type ShallowRef } from 'vue'

export interface Chunk<Item> {
  items: Item[]
  next?: unknown
  more: boolean
}

/** The state of a list that is stored while the page is being reloaded. */
interface StoredList {
  signature: string
  /** Number of chunks. */
  count: number
  heights: [block: string, height: number][]
  shown: string[]
  hidden: string[]
}

/** The state of a list when the user left it: its entries, collapsed sections and visible rows. */
export interface ListMemory<Item> {
  signature: string
  /** Whether the list is currently displayed. */
  isOpen: boolean
  chunks: ShallowRef<Chunk<Item>[]>
  /** Number of chunks before the page was reloaded. */
  count: number
  /** Parameters of the request for more entries, if the user has continued the list beyond the end of its filters. */
  beyond: ShallowRef<object | undefined>
  /** When the last response arrived, in milliseconds. */
  time: number
  isOld(): boolean
  /**
   * Whether an entry has changed since the list was loaded. It may then have another position, or no longer belong in
   * the list.
   */
  hasMoved: boolean
  /** The collapsed sections. */
  hidden: Set<string>
  /** The height of each block of rows, and the blocks that were visible (`shown`). */
  heights: Map<string, number>
  shown: Set<string>
  /**
   * Updates the list after an entry has changed, or removes an entry that is gone. Also called while the list isn't
   * displayed.
   */
  follow?(item: object, isGone: boolean): void
}

const maxPages = 10
const freshMs = 30_000
const storageKey = 'lists'

/** Returns the state of a new list, or of one that was stored while the page was being reloaded. */
export const newMemory = <Item>(signature = '', storedList?: StoredList): ListMemory<Item> => ({
  signature,
  isOpen: false,
  chunks: shallowRef([]),
  count: storedList?.count ?? 0,
  beyond: shallowRef(),
  time: 0,
  isOld() {
    return Date.now() - this.time > freshMs
  },
  hasMoved: false,
  hidden: reactive(new Set(storedList?.hidden)),
  heights: new Map(storedList?.heights),
  shown: new Set(storedList?.shown),
})

const toStoredList = ({ signature, chunks, count, heights, shown, hidden }: ListMemory<never>): StoredList => ({
  signature,
  count: chunks.value.length || count,
  heights: [...heights],
  shown: [...shown],
  hidden: [...hidden],
})

function readStoredLists(): [position: number, list: StoredList][] {
  try {
    return readJson(sessionStorage.getItem(storageKey)) ?? []
  } catch {
    return []
  }
}

/** The lists by their position in the browser's history, the latest last. One page may show several lists. */
const listsByPosition = new Map<number, ListMemory<never>[]>()
for (const [position, storedList] of readStoredLists()) {
  const list = newMemory<never>(storedList.signature, storedList)
  listsByPosition.set(position, [...(listsByPosition.get(position) ?? []), list])
}

const allLists = () => [...listsByPosition.values()].flat()
function notifyLists(item: object, isGone: boolean) {
  for (const list of allLists()) list.follow?.(item, isGone)
}
events.on('itemCreated', ({ data }) => notifyLists(data.item, false))
events.on('itemUpdated', ({ data }) => notifyLists(data.item, false))
events.on('itemRemoved', ({ data }) => notifyLists(data.item, true))
events.on('logoutComplete', () => listsByPosition.clear())
/**
 * Marks all lists as outdated after a change that may affect any of them. Each list is reloaded when the user returns
 * to it.
 */
export function invalidateLists() {
  for (const list of allLists()) list.time = 0
}

window.addEventListener('pagehide', () => {
  const storedLists = [...listsByPosition].flatMap(([position, lists]) =>
    lists.map(list => [position, toStoredList(list)]),
  )
  try {
    sessionStorage.setItem(storageKey, JSON.stringify(storedLists))
  } catch {
    // If the storage is full, the list starts at its top.
  }
})

/** Returns the list that was shown at this position in the browser's history, or a new one. */
export function recallList<Item>(signature: string): ListMemory<Item> {
  const position = Number(window.history.state?.position ?? 0)
  const previousLists = listsByPosition.get(position) ?? []
  const matchingList = previousLists.find(list => list.signature === signature && !list.isOpen)
  const memory = matchingList ?? newMemory<never>(signature)
  // If no list matches, the previous ones belong to another page, unless one of them is still open.
  const isSamePage = matchingList || previousLists.some(list => list.isOpen)
  const otherLists = isSamePage ? previousLists.filter(list => list !== matchingList) : []
  // Delete the position first, so that it is the latest one.
  listsByPosition.delete(position)
  listsByPosition.set(position, [...otherLists, memory])
  const [oldestPosition] = listsByPosition.keys()
  if (listsByPosition.size > maxPages) listsByPosition.delete(oldestPosition!)
  memory.isOpen = true
  onScopeDispose(() => (memory.isOpen = false))
  return memory as ListMemory<Item>
}
