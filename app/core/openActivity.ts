import { openInSystemBrowser } from '@/device/systemBrowser.ts'
import type { ForwardAnswer, ItemRef } from '@api/notifications.ts'
import type { Id } from '@api/common.ts'
import { ajax } from './ajax.ts'
import { getItemURL } from './entryTypes.ts'
import { events } from './events.ts'
import { router } from './router.ts'

const remembered = 20_000

let lastOpened: { ref: ItemRef; time: number } | undefined

/** The entry that was opened in the last seconds: its screen scrolls to what is new in it. */
export const lastOpenedActivity = () =>
  lastOpened && Date.now() - lastOpened.time < remembered ? lastOpened.ref : undefined

/** Opens the entry that a notification, an activity, a search hit or a link names. */
export function openActivity(ref: ItemRef) {
  if (events.emit('openingActivity', { ref }).defaultPrevented) return
  const url = getItemURL(ref)
  if (!url) return
  lastOpened = { ref, time: Date.now() }
  if (url.startsWith('//')) openInSystemBrowser(`https:${url}`)
  else void router.push(url)
}

/** Opens what a notification's action is about; `safe` when its id came with a link. */
export async function openAction(actionID: Id, safe: boolean) {
  const answer = await ajax('fwd.json').post<ForwardAnswer>({ actionID, safe })
  if (answer.item) openActivity(answer.item)
}
