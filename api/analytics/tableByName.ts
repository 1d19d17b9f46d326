import { columnsOf, type ColumnSettings } from './catalogue.ts'
import type { StatTableName } from './columns.ts'
import { calculateTable, type FigureTable, type Span } from './calculateTable.ts'
import type { Figures } from './statistics.ts'
import { kindOfRows, type TableSettings } from './tableSettings.ts'

/** What a table is made of. */
export interface TableFigures extends Pick<ColumnSettings, 'labels'> {
  now: Span
  before?: Span
}

const noughtsOf = (figures: Figures): Figures => Object.fromEntries(Object.keys(figures).map(key => [key, '0']))

/** Whoever worked in one range alone belongs to what all people did, too: in the other she has done nothing. */
const withPeopleOf = (span: Span, other?: Span): Span => ({
  ...span,
  figures: {
    ...Object.fromEntries(Object.entries(other?.figures ?? {}).map(([ID, figures]) => [ID, noughtsOf(figures)])),
    ...span.figures,
  },
})

/** The table of this name, as it is shown and as it leaves the house. */
export function tableByName(
  table: StatTableName,
  settings: TableSettings,
  { now, before, labels }: TableFigures,
  byPerson?: boolean,
): FigureTable {
  const columns = columnsOf(table, { ...settings, labels })
  const { area, areaCompare } = settings
  const sizes = [area, areaCompare].flatMap(one => (one ? [[one.name, one.quorlIDs.length]] : []))
  // Much of what hotels are measured by can't be told of a person.
  const known = byPerson ? columns.map(column => ({ ...column, hideIfNoData: true })) : columns
  return calculateTable(
    known,
    byPerson ? withPeopleOf(now, before) : now,
    byPerson && before ? withPeopleOf(before, now) : before,
    kindOfRows(table, settings, byPerson) === 'area' ? Object.fromEntries(sizes) : {},
  )
}

export const keysOf = (table: StatTableName, settings: ColumnSettings) => [
  ...new Set(columnsOf(table, settings).flatMap(({ keys }) => keys)),
]
