import { openInSystemBrowser } from '@/device/systemBrowser.ts'
import { appOS } from '@/core/environment.ts'
import { loginStore } from '@/core/store/loginStore.ts'
import { randomText } from '@/core/random.ts'
import { replaceLastParameter } from '@/core/session/user.ts'

const tokenCharacters = '0123456789abcdefghijklmnopqrstuvwxyz'
/** Sends the user to the identity provider, which sends them back with a login token. */
export function startSignOn(authType: string, address: string, name: string) {
  const token = randomText(26, tokenCharacters)
  loginStore.setItem('authRequestToken', token)
  loginStore.setProtectedItem('name', name)
  const isOAuth = authType.toLowerCase() === 'oauth'
  const target = isOAuth ? `${address}&appToken=${token}&appOS=${appOS}` : address
  if (appOS === 'browserapp') window.location.assign(target)
  else openInSystemBrowser(replaceLastParameter(target, 'origin', 'stavora://oauth'))
}

/**
 * Returns the login token from the identity provider, once. It is accepted only if this device has started the sign-on:
 * otherwise a link could log users in as somebody else.
 */
export function consumeSignOnToken(appToken: string): string | undefined {
  if (!appToken) return undefined
  // Remove the token from the URL, so that it doesn't stay in the browser history.
  const addressWithoutToken = window.location.href.replace(/appToken=[^&]*/, '')
  window.history.replaceState(window.history.state, '', addressWithoutToken)
  const hasStartedSignOn = loginStore.getItem<string>('authRequestToken')
  if (!hasStartedSignOn) return undefined
  loginStore.setItem('authRequestToken', null)
  return appToken
}
