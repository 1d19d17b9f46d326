/*
 * Checks the device ID, the message to other tabs and the browser detection by spying on the
 * browser's own objects: the cookie setter, the storage and the user agent. The spies on the
 * cookie and the storage pass calls through, so that the tests can also read what is really left
 * there.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { BrowserDetection, getDeviceId, message_broadcast } from './device.ts'

// Otherwise the full storage and the last user agent would stay in place for later tests.
afterEach(() => vi.restoreAllMocks())

describe('getDeviceId', () => {
  it.each([
    [{ serial: 'S1', uuid: 'u2' }, 'S1-u2'],
    [{ serial: '', uuid: 'u2' }, 'u2'],
  ])('returns the ID of the device %j', (info, id) => {
    expect(getDeviceId(info)).toBe(id)
  })

  it('stores a generated ID in a long-lived cookie', () => {
    // A cookie whose name merely ends in `deviceID` must not be taken for the ID.
    document.cookie = 'otherdeviceID=x'
    const write = vi.spyOn(document, 'cookie', 'set')
    const id = getDeviceId({})
    expect(id).toMatch(/^\w{32}$/)
    expect(getDeviceId()).toBe(id)
    // The second call writes the cookie again to renew it; 400 days of 86,400 seconds are
    // 34,560,000.
    expect(write).toHaveBeenLastCalledWith(`deviceID=${id}; Max-Age=34560000; Path=/; SameSite=Lax`)
  })
})

it('message_broadcast leaves nothing in the storage, and returns false if that is full', () => {
  const write = vi.spyOn(Storage.prototype, 'setItem')
  expect(message_broadcast({ command: 'login' })).toBe(true)
  expect(write).toHaveBeenCalledWith('message', '{"command":"login"}')
  expect(localStorage.getItem('message')).toBeNull()
  write.mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  expect(message_broadcast({})).toBe(false)
})

describe('BrowserDetection', () => {
  const webkit = 'AppleWebKit/605.1.15 (KHTML, like Gecko)'
  // The order of the patterns matters: Edge also names Chrome, and so counts as Chrome 119. Opera
  // 9.80 gives its real version, 12.16, after "Version", while 9.25 has only the number after the
  // slash. Without a match there is no version, and the major number is 0.
  it.each([
    [`Mozilla/5.0 (Linux; Android 10; K) ${webkit} Chrome/119.0.0.0 Mobile Safari/537.36`, 'Chrome', '119.0.0.0', 119],
    [`Mozilla/5.0 (Windows NT 10.0) ${webkit} Chrome/119.0.0.0 Safari/537.36 Edg/118.0.1`, 'Chrome', '119.0.0.0', 119],
    ['Mozilla/5.0 (Windows NT 10.0; rv:121.0) Gecko/20100101 Firefox/121.0', 'Firefox', '121.0', 121],
    [`Mozilla/5.0 (Macintosh) ${webkit} Version/17.1 Safari/605.1.15`, 'Safari', '17.1', 17],
    [`Mozilla/5.0 (iPhone) ${webkit} Version/17.1.2 Mobile/15E148 Safari/604.1`, 'Safari', '17.1.2', 17],
    ['Mozilla/5.0 (Windows NT 6.1; Trident/7.0; rv:11.0) like Gecko', 'Internet Explorer', '11.0', 11],
    ['Mozilla/4.0 (compatible; MSIE 8.0; Windows NT 6.1)', 'Internet Explorer', '8.0', 8],
    ['Opera/9.80 (Windows NT 6.1) Presto/2.12 Version/12.16', 'Opera', '12.16', 12],
    ['Opera/9.25 (Windows NT 6.0; U; en)', 'Opera', '9.25', 9],
    ['curl/8.0', 'UKNOWN', undefined, 0],
  ])('%s', (agent, name, version, major) => {
    vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(agent)
    expect([BrowserDetection.name(), BrowserDetection.version(), BrowserDetection.major()]).toEqual([
      name,
      version,
      major,
    ])
  })
})
