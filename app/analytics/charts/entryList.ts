import type { Id } from '@api/common.ts'
import { timeBucketOf } from '@api/analytics/timeBuckets.ts'
import type { Period } from '@api/time/periods.ts'

interface CountedEntries extends Partial<Period> {
  /** Type of the entries: "repair" or "guest" in any letter case, or the key of a custom tool. */
  tmType: string
  quorlID: Id
}

/** Lists of built-in modules, with parameters that switch off default filters which would hide counted entries. */
const builtInParams: Record<string, object> = {
  repair: { parkingState: 'normal' },
  guest: {},
}

/** Returns the URL of a list with exactly the counted entries. `query` contains further filters. */
export function entryListUrl(
  { tmType, quorlID, first, last }: CountedEntries,
  query: Record<string, unknown> = {},
): string {
  const module = tmType.toLowerCase()
  const moduleParams = builtInParams[module]
  const path = moduleParams ? module : `tmTool/${tmType}`
  const filters = {
    ...query,
    periodStart: first && timeBucketOf('day', first),
    periodEnd: last && timeBucketOf('day', last),
    quorlID,
    counted: 1,
    ...moduleParams,
  }
  const params = new URLSearchParams()
  for (const [name, value] of Object.entries(filters)) {
    if (value !== undefined) params.set(name, String(value))
  }
  return `/${path}?${params.toString()}`
}
