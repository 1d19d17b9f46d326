import { openInSystemBrowser } from '@/device/systemBrowser.ts'
import { appOS } from '@/core/environment.ts'
import { loginStore } from '@/core/store/loginStore.ts'
import { randomText } from '@/core/random.ts'
import { replaceLastParameter } from '@/core/session/user.ts'

const letters = '0123456789abcdefghijklmnopqrstuvwxyz'
/** Hands the person to the identity provider. She comes back with the token that may log her in. */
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
 * The token that came back with her, once. It counts only while a sign-on of this device is under way: otherwise a link
 * could log anybody in as someone else.
 */
export function takeSignOn(appToken: string): string | undefined {
  // Nor does it wait in the address for whoever comes back to this page.
  if (appToken)
    window.history.replaceState(window.history.state, '', window.location.href.replace(/appToken=[^&]*/, ''))
  if (!appToken || !loginStore.getItem<string>('authRequestToken')) return undefined
  loginStore.setItem('authRequestToken', null)
  return appToken
}
