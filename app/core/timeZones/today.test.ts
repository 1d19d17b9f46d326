import { readDay } from '@api/time/days.ts'
import { afterEach, expect, it, vi } from 'vitest'
import { computed } from 'vue'
import { quorls, type QuorlRecord } from '../house/quorls.ts'
import { followToday, today } from './today.ts'

afterEach(() => void vi.useRealTimers())

it('is the day in the hotel, and those who draw by it follow over midnight', () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 27, 10, 59) })
  const hotel = (ID: string, timezone: string) =>
    ({ ID, timezone, name: 'Harbour', products: [], tmTools: [], users: {}, groups: {} }) satisfies QuorlRecord
  quorls.set({ 1: hotel('1', 'Pacific/Auckland'), 2: hotel('2', 'Europe/London') })
  followToday()
  const shown = computed(() => [today(), today('2')])
  const [yesterday, tomorrow] = [readDay('27.03.2026'), readDay('28.03.2026')]
  expect(shown.value).toEqual([yesterday, yesterday])
  vi.advanceTimersByTime(60_000)
  expect(shown.value).toEqual([tomorrow, yesterday])
  vi.advanceTimersByTime(13 * 3_600_000)
  expect(shown.value).toEqual([tomorrow, tomorrow])
})
