import type { Id } from '@api/common.ts'
import { dateOf, type Day } from '@api/days.ts'
import type { Period } from '@api/periods.ts'

/** "24.12.2026", as days travel. */
export function dayText(day: Day): string {
  const { year, month, dayOfMonth } = dateOf(day)
  return [dayOfMonth, month, year].map(part => String(part).padStart(2, '0')).join('.')
}

interface Counted extends Partial<Period> {
  /** "repair", "guest" or the key of a hotel's own tool, in any letter case for the first two. */
  tmType: string
  quorlID: Id
}

/** The address of the list that shows what a figure has counted. What it is narrowed by besides comes as `query`. */
export function entryList({ tmType, quorlID, first, last }: Counted, query: Record<string, unknown> = {}): string {
  const kind = tmType.toLowerCase()
  const isRepair = kind === 'repair'
  const params: Record<string, unknown> = {
    ...query,
    periodStart: first && dayText(first),
    periodEnd: last && dayText(last),
    quorlID,
    // What waits for parts was counted, too.
    parkingState: isRepair && 'normal',
  }
  const given = Object.entries(params).flatMap(([name, value]) =>
    value === undefined || value === false ? [] : [[name, String(value === true ? 1 : value)]],
  )
  return `${isRepair || kind === 'guest' ? `/${kind}` : `/tmTool/${tmType}`}?${new URLSearchParams(given).toString()}`
}
