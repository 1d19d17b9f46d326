import { linksOpened } from '@/device/links.ts'
import { tagsScanned } from '@/device/tags.ts'
import { vibrate } from '@/device/vibrate.ts'
import { smartTagCode, tagUrl } from '../house/smartTags.ts'
import { user } from '../session/user.ts'
import { appHistory } from '../pages/appHistory.ts'
import { router } from '../pages/router.ts'

/** Where a link leads that a phone hands to the app: an entry, a tag, or the way back from a single sign-on. */
export function addressOfLink(link: string): string | undefined {
  const plain = link.replace('/restart', '')
  const tag = smartTagCode(plain)
  if (tag) return tagUrl('brisq', tag.split('/')[0]!)
  // "stavora://fwd/17" and "https://hotel.example/fwd/17"
  const [scheme = '', , host, ...pieces] = plain.split('/')
  const [action, actionID] = /^https?:$/.test(scheme) ? pieces : [host, ...pieces]
  if (action === 'fwd' && actionID) return `/fwd/${encodeURIComponent(actionID)}`
  if (host !== 'oauth') return undefined
  const [appToken, error] = pieces
  if (!appToken) return '/home'
  // Nobody is signed in by it, unless this device has just left for such a sign-on.
  return `/login?${new URLSearchParams({ appToken, ...(error !== undefined && { error }) })}`
}

/** Who isn't signed in yet lands there afterwards. */
function open(address: string) {
  if (!user.isLoggedIn() && !address.startsWith('/login')) appHistory.setStartupUrl(address)
  void router.push(address)
}

/** Links that the phone opens with this app, and tags that no screen is waiting for. */
export function followLinks() {
  linksOpened(link => {
    const address = addressOfLink(link)
    if (address) open(address)
  })
  tagsScanned(({ nfcID, smartTagID }) => {
    vibrate(100)
    if (smartTagID) open(tagUrl('brisq', smartTagID))
    else if (nfcID) open(tagUrl('nfc', nfcID))
  })
}
