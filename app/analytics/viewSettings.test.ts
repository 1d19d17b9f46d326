/*
 * Checks how the dates of a chart over time are extended when a single day is compared with
 * another single day.
 */
import { parseDay } from '@api/time/days.ts'
import { expect, test } from 'vitest'
import type { AnalyticsFilter } from './filter/analyticsFilter.ts'
import { chartsOfView } from './viewSettings.ts'

const day = (text: string) => ({ first: parseDay(text)!, last: parseDay(text)! })
const hotels = { key: '1', quorlID: '1', area: '', name: 'Seaview', label: 'Seaview', quorlIDs: [1], begin: 0 }

// The shown day, 29.12., is extended to start on 22.12. A day in 2025 lies outside that range, so
// it gets its own week before: 30.12. becomes 23.12. The day 22.12. lies inside, so its start
// stays.
test.each([
  ['another year', '30.12.2025', '23.12.2025'],
  // This day is in the week that is shown anyway.
  ['the week before', '22.12.2026', '22.12.2026'],
])('a single day is shown with the week before it when compared with one of %s', (_, other, startDateCompare) => {
  const selection: AnalyticsFilter = {
    tool: { key: 'guestRequest', type: 'guest', name: '' },
    hotels,
    periodName: 'yesterday',
    period: day('29.12.2026'),
    comparison: 'custom',
    compared: { hotels, period: day(other) },
    showAverage: false,
    perQuorl: false,
  }
  // `isOverTime` is what triggers the extension, and `includesComparison` puts both periods into
  // one chart.
  const chart = { module: 'createDoneStatisticModule', isOverTime: true, includesComparison: true } as const
  const [placed] = chartsOfView([chart], selection, parseDay('30.12.2026')!)
  expect(placed!.settings).toMatchObject({
    startDate: '22.12.2026',
    endDate: '29.12.2026',
    startDateCompare,
    endDateCompare: other,
  })
})
