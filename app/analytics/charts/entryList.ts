import type { Id } from '@api/common.ts'
import { stretchOf } from '@api/analytics/stretches.ts'
import type { Period } from '@api/time/periods.ts'

interface Counted extends Partial<Period> {
  /** "repair" and "guest" in any letter case, or the key of a hotel's own tool. */
  tmType: string
  quorlID: Id
}

/** Lists that begin with something else than all that was counted. */
const whole: Record<string, object> = {
  repair: { parkingState: 'normal' },
  guest: {},
}

/** The address of the list that shows what a figure has counted. What it is narrowed by besides comes as `query`. */
export function entryList({ tmType, quorlID, first, last }: Counted, query: Record<string, unknown> = {}): string {
  const kind = tmType.toLowerCase()
  const params = Object.entries({
    ...query,
    periodStart: first && stretchOf('day', first),
    periodEnd: last && stretchOf('day', last),
    quorlID,
    counted: 1,
    ...whole[kind],
  })
  const given = params.flatMap(([name, value]) => (value === undefined ? [] : [[name, String(value)]]))
  return `/${whole[kind] ? kind : `tmTool/${tmType}`}?${new URLSearchParams(given).toString()}`
}
