/*
 * Saves a period under one faked date and restores it under another, to check that its days move
 * along.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { fromSettings, toSettings } from './savedForm.ts'

afterEach(() => void vi.useRealTimers())

it('keeps a period that moves with the days', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 27, 15) })
  const chosen = { filter: 'all', periodStart: '25.03.2026', periodEnd: '03.04.2026', taskID: '7' }
  const settings = toSettings(chosen)
  expect(settings).toEqual({ filters: { filter: 'all' }, timespanStart: -2, timespanEnd: 7 })

  // Counting 7 days on from 30 December also crosses into the next year.
  vi.setSystemTime(new Date(2026, 11, 30))
  expect(fromSettings(settings)).toEqual({ filter: 'all', periodStart: '28.12.2026', periodEnd: '06.01.2027' })
})
