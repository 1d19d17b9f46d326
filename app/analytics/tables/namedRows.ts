import { people } from '@/core/house/people.ts'
import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { sameId } from '@/core/text.ts'
import type { FigureRow } from '@api/figures/calculateTable.ts'
import type { RowKind } from '@api/figures/tableSettings.ts'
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
export function namedRows(rows: FigureRow[], kind: RowKind, titles: Map<string, string>): NamedRow[] {
  const nameOf = {
    quorl: hotelName,
    person: people.fromName,
    area: (name: string) => name,
    task: (ID: string) => titles.get(ID) ?? '',
  }[kind]
  return rows.map(row => ({
    ...row,
    name: nameOf(row.key),
    isOwn: kind === 'quorl' && sameId(row.key, currentGlobals.value?.ID),
  }))
}
