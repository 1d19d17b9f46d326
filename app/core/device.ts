import type { DeviceInformation } from '@/device/information.ts'
import { makeid } from './random.ts'

/** The device's own id, or one that this browser keeps. */
export function getDeviceId(info?: DeviceInformation): string {
  const own = [info?.serial, info?.uuid].filter(Boolean).join('-')
  if (own) return own
  const id = /(?:^|; *)deviceID=([^;]+)/.exec(document.cookie)?.[1] ?? makeid()
  // Browsers keep no cookie longer than 400 days, so each use renews it.
  const secure = location.protocol === 'https:' ? '; Secure' : ''
  document.cookie = `deviceID=${id}; Max-Age=${400 * 86_400}; Path=/; SameSite=Lax${secure}`
  return id
}

/** Tells the other open tabs, which hear of it by a storage event; false when the browser refuses. */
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

/** The first that fits names the browser; what it captures is the version. */
const browsers: [BrowserName, RegExp][] = [
  ['Chrome', /Chrome\/([\d.]+)/],
  ['Firefox', /^(?!.*like Gecko).*Firefox\/([\d.]+)/],
  // Phones write "Mobile/..." between the two.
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
