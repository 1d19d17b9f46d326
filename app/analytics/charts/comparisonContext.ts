import { quorls } from '@/core/org/quorls.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { getDateText } from '@/core/time/dateTexts.ts'
import type { Period } from '@api/time/periods.ts'
import { chartContext, type ChartContext } from './chartContext.ts'

/** Returns the context of the comparison (other dates, another hotel or both), or undefined if there is none. */
export function comparisonContext(context: ChartContext): ChartContext | undefined {
  const { startDateCompare, endDateCompare, quorlIdCompare, quorlID } = context
  if (!startDateCompare && !endDateCompare) return undefined
  return chartContext({
    ...context,
    startDate: startDateCompare,
    endDate: endDateCompare,
    quorlId: quorlIdCompare || quorlID,
  })
}

/** Returns "01.12.2026 - 24.12.2026", or a single date for a period of one day. */
export const formatDates = ({ first, last }: Period) =>
  [...new Set([first, last])].map(day => getDateText(dayToDate(day))).join(' - ')

/**
 * Returns what distinguishes a context from the other one: the hotel, the dates ("01.12.2026 - 24.12.2026") or both.
 */
export function distinguishingLabel({ quorlID, startDate, endDate, span }: ChartContext, other?: ChartContext): string {
  if (!other) return ''
  const parts = [
    quorlID !== other.quorlID && quorls.getName(quorlID),
    (startDate !== other.startDate || endDate !== other.endDate) && formatDates(span),
  ]
  return parts.filter(Boolean).join(' ')
}
