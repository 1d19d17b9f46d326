import { isInstalled } from './appInstallation.ts'
import { native } from './native.ts'

type SetBadge = (count: number) => void

const setInBrowser: SetBadge = count => void navigator.setAppBadge(count).catch(() => undefined)

function findSetBadge(): SetBadge | undefined {
  if (native) return native.setBadge && (count => native!.setBadge!(count))
  const isSupported = 'setAppBadge' in navigator && isInstalled()
  return isSupported ? setInBrowser : undefined
}

/**
 * Sets the number on the app's icon; 0 removes it. Undefined where that isn't possible: browsers show one only for
 * installed apps.
 */
export const setBadge = findSetBadge()
