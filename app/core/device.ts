import type { DeviceInformation } from '@/device/information.ts'
import { makeid } from './random.ts'

/**
 * Returns the serial number and UUID of the device if they are known. Otherwise returns a random ID, which this browser
 * keeps.
 */
export function getDeviceId(info?: DeviceInformation): string {
  const ownID = [info?.serial, info?.uuid].filter(Boolean).join('-')
  if (ownID) return ownID
  const id = /(?:^|; *)deviceID=([^;]+)/.exec(document.cookie)?.[1] ?? makeid()
  // Browsers keep cookies for at most 400 days, so renew this one whenever it is used.
  const secure = location.protocol === 'https:' ? '; Secure' : ''
  document.cookie = `deviceID=${id}; Max-Age=${400 * 86_400}; Path=/; SameSite=Lax${secure}`
  return id
}

/**
 * Sends a message to all other open tabs, which get it as a storage event. Returns false if the browser doesn't allow
 * it.
 */
export function message_broadcast(message: object): boolean {
  const text = JSON.stringify(message)
  try {
    localStorage.setItem('message', text)
    localStorage.removeItem('message')
    return true
  } catch {
    return false
  }
}

export type BrowserName = 'Chrome' | 'Firefox' | 'Safari' | 'Internet Explorer' | 'Opera' | 'UKNOWN'

/** The first pattern that matches determines the browser, and captures its version. */
const browsers: [BrowserName, RegExp][] = [
  ['Chrome', /Chrome\/([\d.]+)/],
  ['Firefox', /^(?!.*like Gecko).*Firefox\/([\d.]+)/],
  // Phones write "Mobile/..." between the version and "Safari".
  ['Safari', /Version\/([\d.]+).* Safari/],
  ['Internet Explorer', /Windows.*rv:(\d+\.\d+).*\) like Geck/],
  ['Internet Explorer', /MSIE ([\d.]+)/],
  ['Opera', /^Opera(?:(?:.*Version)?\/(\d+\.\d+))?/],
]

function detect(): { name: BrowserName; version?: string } {
  for (const [name, pattern] of browsers) {
    const found = pattern.exec(navigator.userAgent)
    if (found) return { name, version: found[1] }
  }
  return { name: 'UKNOWN' }
}

export const BrowserDetection = {
  name: () => detect().name,
  version: () => detect().version,
  major: () => Number.parseInt(detect().version ?? '0'),
}
