import { readDay } from '@api/days.ts'
import { afterEach, expect, it, vi } from 'vitest'
import { computed } from 'vue'
import { quorls } from '../house/quorls.ts'
import { followToday, today } from './today.ts'

afterEach(() => void vi.useRealTimers())

it('is the day in the hotel, and those who draw by it follow over midnight', () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 27, 10, 59) })
  const hotel = { ID: '1', name: 'Harbour', timezone: 'Pacific/Auckland', products: [], tmTools: [] }
  quorls.set({ 1: { ...hotel, users: {}, groups: {} } })
  followToday()
  const shown = computed(today)
  expect(shown.value).toBe(readDay('27.03.2026'))
  vi.advanceTimersByTime(60_000)
  expect(shown.value).toBe(readDay('28.03.2026'))
})
