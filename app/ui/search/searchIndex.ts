import type { TagInputItem } from '@/core/people/recipients.ts'
import { shallowRef, toRaw, type ShallowRef } from 'vue'
import type { Findable } from './words.ts'

/** An item that users can find and select in a search field. */
export interface SearchEntry extends Findable {
  item: TagInputItem
}

/** Creates search entries. Yields wherever it can be paused, so that it doesn't block the page. */
export type EntryGenerator = Generator<void, SearchEntry[]>

/**
 * Creating the search index pauses after this time, in milliseconds, so that neither a key press nor rendering has to
 * wait.
 */
const sliceMs = 8
/**
 * Pauses are only possible after a multiple of this many steps. So short lists are ready at once: if the user types the
 * name of a room and immediately goes on, the index can already select that room.
 */
const stepsPerSlice = 100
const nextTask = () => new Promise(done => setTimeout(done))

/** Creates the entries, and pauses regularly. */
async function buildIndex(entries: ShallowRef<SearchEntry[] | undefined>, generator: EntryGenerator) {
  /** Duration of the previous slices, without the pauses. */
  let busyMs = 0
  let sliceStart = performance.now()
  let stepCount = 1
  let step = generator.next()
  while (!step.done) {
    const sliceDuration = performance.now() - sliceStart
    if (sliceDuration >= sliceMs && stepCount % stepsPerSlice === 0) {
      busyMs += sliceDuration
      await nextTask()
      sliceStart = performance.now()
    }
    step = generator.next()
    stepCount++
  }
  entries.value = step.value
  // Records how long the work took, without the pauses.
  performance.measure('search index', {
    start: sliceStart,
    duration: busyMs + performance.now() - sliceStart,
  })
}

/**
 * Returns a function that returns the search entries of an object such as the directory or a tree. The object must be
 * replaced and never changed: its entries are created only once, on first use. Returns undefined until all of them are
 * ready. Callers are rendered again then.
 */
export function searchIndex<Source extends object>(make: (source: Source) => EntryGenerator) {
  const indexes = new WeakMap<Source, ShallowRef<SearchEntry[] | undefined>>()
  return (source: Source): SearchEntry[] | undefined => {
    const key = toRaw(source)
    let entries = indexes.get(key)
    if (!entries) {
      entries = shallowRef()
      indexes.set(key, entries)
      void buildIndex(entries, make(key))
    }
    return entries.value
  }
}
