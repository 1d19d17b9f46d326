import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls } from '@/core/org/quorls.ts'
import { sameId } from '@/core/text.ts'
import type { MetricRow } from '@api/analytics/calculateTable.ts'
import type { RowKind } from '@api/analytics/tableSettings.ts'
import { analyticsAccess } from '../analyticsAccess.ts'

export interface NamedRow extends MetricRow {
  name: string
  /** Whether this is the user's current hotel. */
  isOwn: boolean
}

/** Returns the name of a hotel, even if the user isn't a member there. */
function hotelName(ID: string): string {
  const nameInDirectory = quorls.getName(ID)
  if (nameInDirectory) return nameInDirectory
  return analyticsAccess.hotels().find(hotel => sameId(hotel.ID, ID))?.name ?? ID
}

/** Adds a name to each row. `namesByKey` contains those of users and tasks. */
export function withNames(rows: MetricRow[], kind: RowKind, namesByKey: Record<string, string>): NamedRow[] {
  function nameOf(key: string): string {
    if (kind === 'quorl') return hotelName(key)
    // The key of a cluster is already its name.
    if (kind === 'area') return key
    return namesByKey[key] ?? ''
  }
  return rows.map(row => ({
    ...row,
    name: nameOf(row.key),
    isOwn: kind === 'quorl' && sameId(row.key, currentGlobals.value?.ID),
  }))
}
