import { expect, onTestFinished, test, vi } from 'vitest'
import { machineTimezone, parseTimezone } from './timezones.ts'

test('TZ sets the time zone, and an invalid value is ignored', () => {
  onTestFinished(() => void vi.unstubAllEnvs())
  vi.stubEnv('TZ', 'Asia/Tokyo')
  expect(machineTimezone()).toBe('Asia/Tokyo')
  for (const odd of ['', ':/etc/localtime']) {
    vi.stubEnv('TZ', odd)
    expect(parseTimezone(machineTimezone()), odd).toBeTruthy()
  }
})
