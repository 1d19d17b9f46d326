import type { Id } from '@api/common.ts'
import { stretchOf } from '@api/figures/stretches.ts'
import type { Period } from '@api/periods.ts'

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
    periodStart: first && stretchOf('day', first),
    periodEnd: last && stretchOf('day', last),
    quorlID,
    // What waits for parts was counted, too.
    parkingState: isRepair && 'normal',
  }
  const given = Object.entries(params).flatMap(([name, value]) =>
    value === undefined || value === false ? [] : [[name, String(value === true ? 1 : value)]],
  )
  return `${isRepair || kind === 'guest' ? `/${kind}` : `/tmTool/${tmType}`}?${new URLSearchParams(given).toString()}`
}
