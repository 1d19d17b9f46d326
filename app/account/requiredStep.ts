import { ajax } from '@/core/requests/ajax.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { message_broadcast } from '@/core/device.ts'
import { events } from '@/core/events.ts'
import { language } from '@/core/session/language.ts'
import { pageHeader } from '@/core/pages/pageHeader.ts'
import { router } from '@/core/pages/router.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import { user } from '@/core/session/user.ts'
import type { ImportantSettingsInfo } from '@api/account/account.ts'
import { watch } from 'vue'

/** Loads what the user must confirm or set before continuing, and the texts for that page in the user's language. */
export function useRequiredStep() {
  const resource = useAsyncData(() => ajax('user/importantSettings.json').get<ImportantSettingsInfo>())
  watch(resource.data, info => {
    if (info) language.addLanguage(info.language, 'user', 20)
  })
  return resource
}

/** Whether the required step is a page of its own, not an overlay on another page. */
const isOwnPage = () => Boolean(router.currentRoute.value.meta.open)

export function setStepTitle(title: string) {
  if (isOwnPage()) pageHeader.setTitles(title)
}

/** Ends the required step. Code that waits for it continues; a user who opened its page goes to the start page. */
export function finishStep() {
  events.emit('importantSettingsComplete')
  // Tell the other tabs, which may show the same step and hold back their requests until it is done.
  message_broadcast({ command: 'stepTaken' })
  if (user.isLoggedIn() && isOwnPage()) void router.replace(appHistory.getStartupUrl())
}
