import { report } from '@/core/errorReport.ts'
import { isNotLoaded } from '@/core/pages/lazy.ts'
import { newVersion } from '@/core/session/newVersion.ts'
import { router } from '@/core/pages/router.ts'
import { isOnline } from '@/core/requests/network.ts'
import { FailedReply } from '@/core/requests/reply.ts'
import { lang } from '@/i18n/lang.ts'
import type { RouteLocationNormalized } from 'vue-router'
import { errorHandler } from './errorHandler.ts'

/** Browsers raise this one when an element changes its size while they measure; nothing is wrong. */
const harmless = /ResizeObserver loop|OpenUrlExt/

const notLoadedText = () =>
  newVersion.isThere.value && isOnline.value
    ? `${lang.t('There is a new version of this app.', 'user')} ${newVersion.whenItOpens()}`
    : lang.t('This could not be opened. Please check your internet connection, and try again.', 'mobileApp')

/**
 * A part of the app can't be had. An update may have taken its file away: then the new version opens in its place, or she
 * hears of it where that would cost her something.
 */
export async function tellNotLoaded(tell: (text: string) => unknown = errorHandler.errorMessage, address?: string) {
  if (!(await newVersion.opensInstead(address))) void tell(notLoadedText())
}

const hasScreen = () => router.currentRoute.value.matched.length > 0

/** The step that was begun last. */
let latest: RouteLocationNormalized | undefined

/** Without a first screen there may be nothing to tap again. Whoever has a menu may be on her way elsewhere by now. */
function goAgain(to: RouteLocationNormalized) {
  setTimeout(() => latest === to && void router.replace(to.fullPath).catch(() => undefined), 1000)
}

/** Tells of an error that nobody caught. A plain alert, since the app itself may be what is broken. */
export function showUncaughtError(error: unknown, source = '', line: number | string = '') {
  const message = error instanceof Error ? error.message : String(error)
  if (harmless.test(message)) return
  console.error(error)
  report(error instanceof Error ? error : message, 'uncaught')
  window.alert(['Fehlermeldung:', message, source, line].join('\n'))
}

export function showUncaughtErrors() {
  window.addEventListener('error', event =>
    showUncaughtError(event.error ?? event.message, event.filename, event.lineno),
  )
  window.addEventListener('unhandledrejection', ({ reason }) => {
    // Screens tell of failed requests themselves.
    if (!(reason instanceof Error) || reason instanceof FailedReply || isNotLoaded(reason)) return
    showUncaughtError(reason)
  })
  router.beforeEach(to => void (latest = to))
  router.onError((error, to) => {
    if (!isNotLoaded(error)) return
    void tellNotLoaded(hasScreen() ? errorHandler.errorMessage : () => goAgain(to), to.fullPath)
  })
}
