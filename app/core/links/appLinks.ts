import { onLinkOpened } from '@/device/links.ts'
import { onTagScanned } from '@/device/tags.ts'
import { vibrate } from '@/device/vibrate.ts'
import { smartTagCode, tagUrl } from '../org/smartTags.ts'
import { user } from '../session/user.ts'
import { appHistory } from '../pages/appHistory.ts'
import { router } from '../pages/router.ts'

/**
 * Returns the route of a link that a phone opens with the app: an entry, a tag, or the return from a single sign-on.
 */
export function addressOfLink(link: string): string | undefined {
  const address = link.replace('/restart', '')
  const tag = smartTagCode(address)
  if (tag) return tagUrl('brisq', tag.split('/')[0]!)

  const [scheme = '', , host, ...path] = address.split('/')
  // The same link can be "stavora://fwd/17" or "https://hotel.example/fwd/17".
  const isWebAddress = /^https?:$/.test(scheme)
  const [action, actionID] = isWebAddress ? path : [host, ...path]
  if (action === 'fwd' && actionID) return `/fwd/${encodeURIComponent(actionID)}`
  if (host !== 'oauth') return undefined

  const [appToken, error] = path
  if (!appToken) return '/home'
  // The token signs nobody in unless this device has just started a single sign-on.
  const query = new URLSearchParams({ appToken })
  if (error !== undefined) query.set('error', error)
  return `/login?${query}`
}

/** Opens a page, or remembers it until after the login if the user isn't signed in yet. */
function openPage(address: string) {
  if (!user.isLoggedIn() && !address.startsWith('/login')) appHistory.setStartupUrl(address)
  void router.push(address)
}

/** Handles links that the phone opens with this app, and scanned tags that no page is waiting for. */
export function handleAppLinks() {
  onLinkOpened(link => {
    const address = addressOfLink(link)
    if (address) openPage(address)
  })
  onTagScanned(({ nfcID, smartTagID }) => {
    vibrate(100)
    if (smartTagID) openPage(tagUrl('brisq', smartTagID))
    else if (nfcID) openPage(tagUrl('nfc', nfcID))
  })
}
