import { people } from '@/core/house/people.ts'
import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { sameId } from '@/core/text.ts'
import type { FigureRow } from '@api/figures/figureTable.ts'

export interface NamedRow extends FigureRow {
  name: string
  /** The hotel that the app runs for. */
  isOwn: boolean
}

/** Whose figures rows hold: a hotel's, a person's, or those of a cluster, whose key is its name. */
export type RowKind = 'quorl' | 'person' | 'area'

const names: Record<RowKind, (key: string) => string> = {
  quorl: quorls.getName,
  person: people.fromName,
  area: name => name,
}

export const namedRows = (rows: FigureRow[], kind: RowKind): NamedRow[] =>
  rows.map(row => ({
    ...row,
    name: names[kind](row.key),
    isOwn: kind === 'quorl' && sameId(row.key, currentGlobals.value?.ID),
  }))
