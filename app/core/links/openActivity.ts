import { openInSystemBrowser } from '@/device/systemBrowser.ts'
import type { ForwardAnswer, ItemRef } from '@api/entries/notifications.ts'
import type { Id } from '@api/common.ts'
import { events } from '../events.ts'
import { getItemURL } from '../house/entryTypes.ts'
import { ajax } from '../requests/ajax.ts'
import { router } from '../pages/router.ts'

const remembered = 20_000

let lastOpened: { ref: ItemRef; time: number } | undefined

/** The entry that was opened in the last seconds: its screen scrolls to what is new in it. */
export const lastOpenedActivity = () =>
  lastOpened && Date.now() - lastOpened.time < remembered ? lastOpened.ref : undefined

const remember = (ref: ItemRef) => void (lastOpened = { ref, time: Date.now() })

/** Opens the entry that a notification, an activity, a search hit or a link names. */
export function openActivity(ref: ItemRef) {
  if (events.emit('openingActivity', { ref }).defaultPrevented) return
  const url = getItemURL(ref)
  if (!url) return
  remember(ref)
  if (url.startsWith('//')) openInSystemBrowser(`https:${url}`)
  else void router.push(url)
}

/** The address of the entry that a notification is about, which a link or a phone names by its number alone. */
export async function addressOfAction(actionID: Id): Promise<string | undefined> {
  const { item } = await ajax('fwd.json').post<ForwardAnswer>({ actionID, safe: true })
  const address = item && getItemURL(item)
  if (!address?.startsWith('/') || address.startsWith('//')) return undefined
  remember(item!)
  return address
}
