import { ajax } from '@/core/requests/ajax.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { message_broadcast } from '@/core/device.ts'
import { events } from '@/core/events.ts'
import { language } from '@/core/session/language.ts'
import { pageHeader } from '@/core/pages/pageHeader.ts'
import { router } from '@/core/pages/router.ts'
import { useReading } from '@/core/requests/useReading.ts'
import { user } from '@/core/session/user.ts'
import type { ImportantSettingsInfo } from '@api/account/account.ts'
import { watch } from 'vue'

/** What is required of the person before she goes on; the screen that asks for it speaks her language. */
export function useRequiredStep() {
  const reading = useReading(() => ajax('user/importantSettings.json').get<ImportantSettingsInfo>())
  watch(reading.data, info => info && language.addLanguage(info.language, 'user', 20))
  return reading
}

/** The step has a screen of its own, and doesn't lie over somebody's page. */
const isAlone = () => Boolean(router.currentRoute.value.meta.open)

export const setStepTitle = (title: string) => void (isAlone() && pageHeader.setTitles(title))

/** Whoever waits for the step leads on from here; somebody who came by the address alone goes to the start. */
export function finishStep() {
  events.emit('importantSettingsComplete')
  // It may lie open in other tabs, too, and what waits there keeps theirs from sending.
  message_broadcast({ command: 'stepTaken' })
  if (user.isLoggedIn() && isAlone()) void router.replace(appHistory.getStartupUrl())
}
