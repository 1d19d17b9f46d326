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
  const plain = link.replace('/restart', '')
  const tag = smartTagCode(plain)
  if (tag) return tagUrl('brisq', tag.split('/')[0]!)
  // Handles links such as "stavora://fwd/17" and "https://hotel.example/fwd/17".
  const [scheme = '', , host, ...pieces] = plain.split('/')
  const [action, actionID] = /^https?:$/.test(scheme) ? pieces : [host, ...pieces]
  if (action === 'fwd' && actionID) return `/fwd/${encodeURIComponent(actionID)}`
  if (host !== 'oauth') return undefined
  const [appToken, error] = pieces
  if (!appToken) return '/home'
  // The token signs nobody in unless this device has just started a single sign-on.
  return `/login?${new URLSearchParams({ appToken, ...(error !== undefined && { error }) })}`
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
