import { shallowRef, watch, type Ref } from 'vue'

const kept = new Map<string, unknown>()

/** What somebody has opened on a page, for when she comes back to it. `about` tells it from the same thing elsewhere. */
export function keptHere<T>(...about: unknown[]): Ref<T | undefined> {
  const key = JSON.stringify([window.history.state?.position, ...about])
  const value = shallowRef(kept.get(key) as T | undefined)
  watch(value, next => void kept.set(key, next), { flush: 'sync' })
  return value
}

/** Below the figures of a hotel, those of each person. */
export const arePeopleShown = (table: string) => keptHere<boolean>('people', table)
