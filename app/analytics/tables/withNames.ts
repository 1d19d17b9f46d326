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
const hotelName = (ID: string) =>
  quorls.getName(ID) || (analyticsAccess.hotels().find(hotel => sameId(hotel.ID, ID))?.name ?? ID)

/** Adds a name to each row. The key of a cluster is already its name. */
export function withNames(rows: MetricRow[], kind: RowKind, namesByKey: Record<string, string>): NamedRow[] {
  const nameFromServer = (ID: string) => namesByKey[ID] ?? ''
  const nameOf = { quorl: hotelName, person: nameFromServer, area: (name: string) => name, task: nameFromServer }[kind]
  return rows.map(row => ({
    ...row,
    name: nameOf(row.key),
    isOwn: kind === 'quorl' && sameId(row.key, currentGlobals.value?.ID),
  }))
}
