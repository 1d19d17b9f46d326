import { parseDay } from '@api/time/days.ts'
import { afterEach, expect, it, vi } from 'vitest'
import { computed } from 'vue'
import { quorls, type QuorlRecord } from '../org/quorls.ts'
import { ajax } from '../requests/ajax.ts'
import type { HttpResponse } from '../requests/request.ts'
import { followToday, today } from './today.ts'

afterEach(() => void vi.useRealTimers())

it('returns the date in the hotel, and updates at midnight', () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 27, 10, 59) })
  const hotel = (ID: string, timezone: string) =>
    ({ ID, timezone, name: 'Harbour', products: [], tmTools: [], users: {}, groups: {} }) satisfies QuorlRecord
  quorls.set({ 1: hotel('1', 'Pacific/Auckland'), 2: hotel('2', 'Europe/London') })
  followToday()
  const shown = computed(() => [today(), today('2')])
  const [yesterday, tomorrow] = [parseDay('27.03.2026'), parseDay('28.03.2026')]
  expect(shown.value).toEqual([yesterday, yesterday])
  vi.advanceTimersByTime(60_000)
  expect(shown.value).toEqual([tomorrow, yesterday])
  vi.advanceTimersByTime(13 * 3_600_000)
  expect(shown.value).toEqual([tomorrow, tomorrow])
})

it('uses the server’s date if the device’s clock is days off', () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 20, 12) })
  followToday()
  const shown = computed(() => today('2'))
  const dayAfterResponse = (date: string, cache: string) => {
    const headers = new Headers({ Date: date, 'Cache-Control': cache })
    for (const { reply } of ajax.interceptors) reply?.({ headers } as HttpResponse)
    return shown.value
  }
  expect(dayAfterResponse('Fri, 27 Mar 2026 12:00:00 GMT', 'private, max-age=86400')).toBe(parseDay('20.03.2026'))
  expect(dayAfterResponse('Fri, 27 Mar 2026 12:00:00 GMT', 'no-store')).toBe(parseDay('27.03.2026'))
})
