import { openInSystemBrowser } from '@/device/systemBrowser.ts'
import { appOS } from '@/core/environment.ts'
import { loginStore } from '@/core/session/loginStore.ts'
import { randomText } from '@/core/random.ts'
import { replaceLastParameter } from '@/core/session/user.ts'

const letters = '0123456789abcdefghijklmnopqrstuvwxyz'
/** Hands the person to the identity provider; the token that leaves with her is the one that may log her in. */
export function leaveForSignOn(authType: string, address: string, name: string) {
  const own = randomText(26, letters)
  loginStore.setItem('authRequestToken', own)
  loginStore.setItem('name', name, true)
  const isOAuth = authType.toLowerCase() === 'oauth'
  const target = isOAuth ? `${address}&appToken=${own}&appOS=${appOS}` : address
  if (appOS === 'browserapp') window.location.assign(target)
  else openInSystemBrowser(replaceLastParameter(target, 'origin', 'stavora://oauth'))
}

/**
 * The token with which a sign-on of this device can be finished, once. A token that comes with an address counts only
 * while such a sign-on is under way: otherwise a link could log anybody in as someone else.
 */
export function takeSignOn(tokenOfAddress?: string): string | undefined {
  const underWay = loginStore.getItem<string>('authRequestToken')
  if (!underWay) return undefined
  loginStore.setItem('authRequestToken', null)
  return tokenOfAddress || underWay
}
