import { readDay } from '@api/time/days.ts'
import { expect, test } from 'vitest'
import type { Choice } from './choice/choice.ts'
import { placedCharts } from './viewSettings.ts'

const day = (text: string) => ({ first: readDay(text)!, last: readDay(text)! })
const hotels = { key: '1', quorlID: '1', area: '', name: 'Seaview', label: 'Seaview', quorlIDs: [1], begin: 0 }

test.each([
  ['another year', '30.12.2025', '23.12.2025'],
  // It is among those that show anyway.
  ['the week before', '22.12.2026', '22.12.2026'],
])('a day that is compared with one of %s lies beside it', (_, other, startDateCompare) => {
  const choice: Choice = {
    tool: { key: 'guestRequest', type: 'guest', name: '' },
    hotels,
    periodName: 'yesterday',
    period: day('29.12.2026'),
    comparison: 'custom',
    compared: { hotels, period: day(other) },
    showAverage: false,
    perQuorl: false,
  }
  const chart = { module: 'createDoneStatisticModule', isOverTime: true, showsBoth: true } as const
  const [placed] = placedCharts([chart], choice, readDay('30.12.2026')!)
  expect(placed!.settings).toMatchObject({
    startDate: '22.12.2026',
    endDate: '29.12.2026',
    startDateCompare,
    endDateCompare: other,
  })
})
