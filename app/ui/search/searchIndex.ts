import type { TagInputItem } from '@/core/people/recipients.ts'
import { shallowRef, toRaw, type ShallowRef } from 'vue'
import type { Findable } from './words.ts'

/** One thing that a picker can offer. */
export interface SearchEntry extends Findable {
  item: TagInputItem
}

/** Makes the entries, and stops wherever a pause does no harm. */
export type Maker = Generator<void, SearchEntry[]>

/** Milliseconds in a row, so that a key press or a picture never waits. */
const slice = 8
/** So few are made without a pause: whoever types the name of a room and goes on at once gets the room. */
const few = 100
const pause = () => new Promise(done => setTimeout(done))

async function fill(entries: ShallowRef<SearchEntry[] | undefined>, maker: Maker) {
  let busy = 0
  let start = performance.now()
  let step = maker.next()
  for (let made = 1; !step.done; made++) {
    const time = performance.now() - start
    if (time >= slice && made % few === 0) {
      busy += time
      await pause()
      start = performance.now()
    }
    step = maker.next()
  }
  entries.value = step.value
  // For whoever wants to know how much work it was.
  performance.measure('search index', { start, duration: busy + performance.now() - start })
}

/**
 * The entries of something that is replaced and never changed, such as the directory or a tree: made once for each,
 * at first use. They are not there before all are made; whoever asked while drawing is drawn again then.
 */
export function searchIndex<Source extends object>(make: (source: Source) => Maker) {
  const known = new WeakMap<Source, ShallowRef<SearchEntry[] | undefined>>()
  return (source: Source): SearchEntry[] | undefined => {
    const key = toRaw(source)
    let entries = known.get(key)
    if (!entries) {
      entries = shallowRef()
      known.set(key, entries)
      void fill(entries, make(key))
    }
    return entries.value
  }
}
