import { user } from '@/core/session/user.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'

const key = 'moduleHeights'
const store = () => localStorageCache(String(user.get()?.ID ?? ''))
const known = () => store().getItem<Record<number, number>>(key) ?? {}

/** How high each module was when it was last seen, in pixels: with it nothing jumps while a board comes. */
export const moduleHeights = {
  get: (moduleID: number): number | undefined => known()[moduleID],
  set(moduleID: number, height: number) {
    if (height !== known()[moduleID]) store().setItem(key, { ...known(), [moduleID]: height })
  },
}
