import { expect, onTestFinished, test, vi } from 'vitest'
import { machineTimezone, readTimezone } from './timezones.ts'

test('TZ names the time zone, and what is none leaves it to the machine', () => {
  onTestFinished(() => void vi.unstubAllEnvs())
  vi.stubEnv('TZ', 'Asia/Tokyo')
  expect(machineTimezone()).toBe('Asia/Tokyo')
  for (const odd of ['', ':/etc/localtime']) {
    vi.stubEnv('TZ', odd)
    expect(readTimezone(machineTimezone()), odd).toBeTruthy()
  }
})
