import { user } from '@/core/session/user.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'

const key = 'moduleHeights'
const store = () => localStorageCache(String(user.get()?.ID ?? ''))
const heights = () => store().getItem<Record<number, number>>(key) ?? {}

/**
 * The last known height of each module in pixels. It is reserved while the module loads, so that the layout doesn't
 * shift.
 */
export const moduleHeights = {
  get: (moduleID: number): number | undefined => heights()[moduleID],
  set(moduleID: number, height: number) {
    if (height !== heights()[moduleID]) store().setItem(key, { ...heights(), [moduleID]: height })
  },
}
