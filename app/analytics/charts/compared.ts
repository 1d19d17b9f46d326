import { quorls } from '@/core/house/quorls.ts'
import { onDay } from '@/core/time/dates.ts'
import { getDateText } from '@/core/time/dateTexts.ts'
import type { Period } from '@api/time/periods.ts'
import { chartPlace, type ChartPlace } from './chartPlace.ts'

/** The other days, or the other hotel, that a chart shows beside its own. */
export function comparedPlace(place: ChartPlace): ChartPlace | undefined {
  const { startDateCompare, endDateCompare, quorlIdCompare, quorlID } = place
  if (!startDateCompare && !endDateCompare) return undefined
  return chartPlace({
    ...place,
    startDate: startDateCompare,
    endDate: endDateCompare,
    quorlId: quorlIdCompare || quorlID,
  })
}

/** "01.12.2026 - 24.12.2026" */
export const daysText = ({ first, last }: Period) =>
  [...new Set([first, last])].map(day => getDateText(onDay(day))).join(' - ')

/** Tells one from the other, by hotel, by days or by both: "01.12.2026 - 24.12.2026". */
export function whichOf({ quorlID, startDate, endDate, span }: ChartPlace, other?: ChartPlace): string {
  if (!other) return ''
  const parts = [
    quorlID !== other.quorlID && quorls.getName(quorlID),
    (startDate !== other.startDate || endDate !== other.endDate) && daysText(span),
  ]
  return parts.filter(Boolean).join(' ')
}
