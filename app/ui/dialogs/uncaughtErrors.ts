import { report } from '@/core/errorReport.ts'
import { isLoadError } from '@/core/pages/lazy.ts'
import { newVersion } from '@/core/session/newVersion.ts'
import { router } from '@/core/pages/router.ts'
import { isOnline } from '@/core/requests/network.ts'
import { RequestError } from '@/core/requests/request.ts'
import { lang } from '@/i18n/lang.ts'
import type { RouteLocationNormalized } from 'vue-router'
import { errorHandler } from './errorHandler.ts'

/** Harmless: browsers report this error if an element changes its size while they measure it. */
const harmlessErrors = /ResizeObserver loop|OpenUrlExt/

function notLoadedText(): string {
  if (newVersion.isAvailable.value && isOnline.value) {
    return `${lang.t('A new version of this app is available.', 'user')} ${newVersion.whenItOpensText()}`
  }
  return lang.t('This could not be opened. Please check your internet connection, and try again.', 'mobileApp')
}

/**
 * Handles a part of the app that can't be loaded, perhaps because an update has removed its file. Then the new version
 * opens. If that would discard unsaved input, a message mentions the new version instead.
 */
export async function reportNotLoaded(
  showError: (text: string) => unknown = errorHandler.errorMessage,
  address?: string,
) {
  const hasOpenedNewVersion = await newVersion.openInstead(address)
  if (!hasOpenedNewVersion) void showError(notLoadedText())
}

const hasScreen = () => router.currentRoute.value.matched.length > 0

const retryDelayMs = 1000

/** The last navigation that was started. */
let latestTarget: RouteLocationNormalized | undefined

/**
 * Retries to open the first page: without it, there may be nothing that the user could tap again. Doesn't retry if the
 * user has gone elsewhere in the meantime.
 */
function retryNavigation(target: RouteLocationNormalized) {
  setTimeout(() => {
    if (latestTarget === target) router.replace(target.fullPath).catch(() => undefined)
  }, retryDelayMs)
}

/** Shows an error that nothing has caught. In a plain alert, since the app itself may be broken. */
export function showUncaughtError(error: unknown, source = '', line: number | string = '') {
  const message = error instanceof Error ? error.message : String(error)
  if (harmlessErrors.test(message)) return
  console.error(error)
  report(error instanceof Error ? error : message, 'uncaught')
  window.alert(['Fehlermeldung:', message, source, line].join('\n'))
}

export function showUncaughtErrors() {
  window.addEventListener('error', event =>
    showUncaughtError(event.error ?? event.message, event.filename, event.lineno),
  )
  window.addEventListener('unhandledrejection', ({ reason }) => {
    // Pages show the errors of their requests themselves.
    const isShownElsewhere = reason instanceof RequestError || isLoadError(reason)
    if (reason instanceof Error && !isShownElsewhere) showUncaughtError(reason)
  })
  router.beforeEach(to => {
    latestTarget = to
  })
  router.onError((error, to) => {
    if (!isLoadError(error)) return
    const showError = hasScreen() ? errorHandler.errorMessage : () => retryNavigation(to)
    void reportNotLoaded(showError, to.fullPath)
  })
}
