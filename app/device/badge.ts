import { isInstalled } from './installing.ts'
import { native } from './native.ts'

const setInBrowser = (count: number) => void navigator.setAppBadge(count).catch(() => undefined)

/** Puts a number on the app's icon, and takes it away with 0. Some phones can't, and no browser does before it is installed. */
export const setBadge: ((count: number) => void) | undefined = native
  ? native.setBadge && (count => native!.setBadge!(count))
  : 'setAppBadge' in navigator && isInstalled()
    ? setInBrowser
    : undefined
