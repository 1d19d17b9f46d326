/*
 * Hands an address to the native build where that can open one, and otherwise to a new browser
 * tab.
 */
import { native } from './native.ts'

export function openInSystemBrowser(address: string) {
  if (native?.openAddress) native.openAddress(address)
  else window.open(address, '_blank', 'noopener')
}
