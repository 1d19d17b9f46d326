import { inBackground } from '@/device/lifecycle.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import { onScopeDispose } from 'vue'
import { events } from '../events.ts'
import { getAreaURL } from '../org/entryTypes.ts'
import { isOnline } from '../requests/network.ts'
import { user } from '../session/user.ts'
import { whenNotified } from './whenNotified.ts'

/** Whether an entry appears in the same list as entries of a type. `word` is any name of that type. */
export const isOfType = ({ itemType, type }: ItemRef, word?: string): boolean =>
  Boolean(word) && getAreaURL(itemType ?? type ?? '') === getAreaURL(word!)

/**
 * Calls `look` at this interval (in milliseconds) while the app is visible and online, until the component is
 * unmounted.
 */
export function pollWhileVisible(interval: number, look: () => unknown) {
  const timer = setInterval(() => {
    // Don't poll while a required step is open, such as accepting new terms. The requests would pile up and then all be
    // sent at once.
    const isVisible = !inBackground.value && !user.requiredStep()
    if (isVisible && isOnline.value) void look()
  }, interval)
  onScopeDispose(() => clearInterval(timer))
}
export const pollEachMinute = (look: () => unknown) => pollWhileVisible(60_000, look)

/**
 * Keeps entries up to date until the component is unmounted. `reload` is called when a notification reports a change of
 * an entry that `matches`, `look` every minute.
 */
export function useEntryRefresh(
  matches: (entry: ItemRef) => boolean,
  { reload, look }: Record<'reload' | 'look', () => unknown>,
) {
  // Notifications report what colleagues do with these entries, including new ones.
  whenNotified(matches, reload)
  // There are no notifications for entries that don't concern the user. Those are found by polling.
  pollEachMinute(look)
}

/** Reloads data that others may change: on notifications, every minute, and when the user returns to the app. */
export function useAutoRefresh(reload: () => unknown, matches: (entry: ItemRef) => boolean = () => false) {
  useEntryRefresh(matches, { reload, look: reload })
  events.on('resumeApp', () => void reload())
}
