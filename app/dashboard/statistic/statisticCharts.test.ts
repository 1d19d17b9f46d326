/*
 * Checks the link of the live room statistic in a hotel with access and in one without.
 */
import { rights } from '@/core/org/rights.ts'
import { expect, test, vi } from 'vitest'
import { statisticUrl } from './statisticCharts.ts'

test('metrics of rooms link to the room overview only if the user may see it', () => {
  // Only the hotel decides. The day doesn't matter, since a live statistic returns before any
  // period is built.
  vi.spyOn(rights, 'hasAccess').mockImplementation(quorlID => quorlID === '1')
  const config = { type: 'housekeeping-work-statistic-module', options: {} } as const
  expect(statisticUrl(config, 20_000, '1')).toBe('/housekeeping/overview?selectedQuorl=1')
  expect(statisticUrl(config, 20_000, '2')).toBeUndefined()
})
