import { openInSystemBrowser } from '@/device/systemBrowser.ts'
import type { ForwardAnswer, ItemRef } from '@api/entries/notifications.ts'
import type { Id } from '@api/common.ts'
import { events } from '../events.ts'
import { getItemURL } from '../org/entryTypes.ts'
import { ajax } from '../requests/ajax.ts'
import { router } from '../pages/router.ts'

const rememberMs = 20_000

let lastOpened: { ref: ItemRef; time: number } | undefined

/**
 * Returns the entry that the user opened from a notification, search or link, if that was within the last 20 seconds.
 * Its page uses this to scroll to what is new.
 */
export const lastOpenedActivity = () =>
  lastOpened && Date.now() - lastOpened.time < rememberMs ? lastOpened.ref : undefined

const remember = (ref: ItemRef) => void (lastOpened = { ref, time: Date.now() })

/** Opens the entry of a notification, an activity, a search result or a link. */
export function openActivity(ref: ItemRef) {
  if (events.emit('openingActivity', { ref }).defaultPrevented) return
  const url = getItemURL(ref)
  if (!url) return
  remember(ref)
  if (url.startsWith('//')) openInSystemBrowser(`https:${url}`)
  else void router.push(url)
}

/**
 * Returns the route of the entry that a notification is about. Links and push messages contain only the ID of the
 * notification.
 */
export async function routeOfNotification(actionID: Id): Promise<string | undefined> {
  const { item } = await ajax('fwd.json').post<ForwardAnswer>({ actionID, safe: true })
  const address = item && getItemURL(item)
  if (!address?.startsWith('/') || address.startsWith('//')) return undefined
  remember(item!)
  return address
}
