import { inBackground } from '@/device/lifecycle.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import { onScopeDispose } from 'vue'
import { events } from '../events.ts'
import { getAreaURL } from '../house/entryTypes.ts'
import { isOnline } from '../requests/network.ts'
import { user } from '../session/user.ts'
import { whenNoticed } from './whenNoticed.ts'

/** Whether an entry belongs to the same list as those of a type, which any of its words names. */
export const isOfType = ({ itemType, type }: ItemRef, word?: string): boolean =>
  Boolean(word) && getAreaURL(itemType ?? type ?? '') === getAreaURL(word!)

/** Looks again after so many milliseconds while somebody could see it, until its component ends. */
export function whileSeen(interval: number, look: () => unknown) {
  // Below a required step each look would wait for it, and then all of them at once.
  const isSeen = () => !inBackground.value && !user.requiredStep()
  const timer = setInterval(() => isSeen() && isOnline.value && void look(), interval)
  onScopeDispose(() => clearInterval(timer))
}
export const eachMinute = (look: () => unknown) => whileSeen(60_000, look)

/** Keeps entries up to date until its component ends: `reload` once something is known to be new, `look` now and then. */
export function followEntries(
  isOurs: (one: ItemRef) => boolean,
  { reload, look }: Record<'reload' | 'look', () => unknown>,
) {
  // What colleagues do with these entries, new ones included, is told by notifications.
  whenNoticed(isOurs, reload)
  // Of what doesn't concern her nobody is told: who looks at everything sees it with the next look.
  eachMinute(look)
}

/** Reads again what others change while somebody looks at it, also when she comes back to the app. */
export function staysFresh(reload: () => unknown, isOurs: (one: ItemRef) => boolean = () => false) {
  followEntries(isOurs, { reload, look: reload })
  events.on('resumeApp', () => void reload())
}
