import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { sameId } from '@/core/text.ts'
import type { FigureRow } from '@api/analytics/calculateTable.ts'
import type { RowKind } from '@api/analytics/tableSettings.ts'
import { figures } from '../openFigures.ts'

export interface NamedRow extends FigureRow {
  name: string
  /** The hotel that the app runs for. */
  isOwn: boolean
}

/** Also of hotels in which somebody may only look at figures. */
const hotelName = (ID: string) =>
  quorls.getName(ID) || (figures.hotels().find(hotel => sameId(hotel.ID, ID))?.name ?? ID)

/** Clusters bear their names as keys. */
export function namedRows(rows: FigureRow[], kind: RowKind, answered: Record<string, string>): NamedRow[] {
  const answeredName = (ID: string) => answered[ID] ?? ''
  const nameOf = { quorl: hotelName, person: answeredName, area: (name: string) => name, task: answeredName }[kind]
  return rows.map(row => ({
    ...row,
    name: nameOf(row.key),
    isOwn: kind === 'quorl' && sameId(row.key, currentGlobals.value?.ID),
  }))
}
