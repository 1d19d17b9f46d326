import { rights } from '@/core/house/rights.ts'
import { expect, test, vi } from 'vitest'
import { statisticAddress } from './statisticCharts.ts'

test('figures of rooms lead to the rooms only where one looks into them', () => {
  vi.spyOn(rights, 'hasAccess').mockImplementation(quorlID => quorlID === '1')
  const config = { type: 'housekeeping-work-statistic-module', options: {} } as const
  expect(statisticAddress(config, 20_000, '1')).toBe('/housekeeping/overview?selectedQuorl=1')
  expect(statisticAddress(config, 20_000, '2')).toBeUndefined()
})
