import { shallowRef, watch, type Ref } from 'vue'

const stateByKey = new Map<string, unknown>()

/** Returns state that is restored when the user comes back to this history entry. `about` identifies it on the page. */
export function useHistoryState<T>(...about: unknown[]): Ref<T | undefined> {
  const key = JSON.stringify([window.history.state?.position, ...about])
  const value = shallowRef(stateByKey.get(key) as T | undefined)
  watch(value, next => void stateByKey.set(key, next), { flush: 'sync' })
  return value
}

/** Whether a table shows the users below their hotel. */
export const useUsersShown = (table: string) => useHistoryState<boolean>('people', table)
