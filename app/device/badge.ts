import { isInstalled } from './appInstallation.ts'
import { native } from './native.ts'

const setInBrowser = (count: number) => void navigator.setAppBadge(count).catch(() => undefined)

/**
 * Sets the number on the app's icon; 0 removes it. Undefined where that isn't possible: browsers show one only for
 * installed apps.
 */
export const setBadge: ((count: number) => void) | undefined = native
  ? native.setBadge && (count => native!.setBadge!(count))
  : 'setAppBadge' in navigator && isInstalled()
    ? setInBrowser
    : undefined
