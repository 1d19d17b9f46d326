import type { Figure, FigureSource, Sums } from '../figure.ts'

const columns: Record<string, { column: string } & Figure> = {
  numTotalRooms: { column: 'rooms', means: 'Rooms that the hotel had on a day', tool: 'housekeeping' },
}

/** What became of the rooms. */
export const roomFigures: FigureSource = {
  figureOf: key => columns[key],
  ofQuorls(db, keys, quorlIDs, { first, last }): Sums {
    const sums = keys.map(key => `sum(${columns[key]!.column}) AS ${key}`)
    const rows = db.all<{ quorlID: number } & Record<string, number>>(
      `SELECT quorlID, ${sums.join()} FROM quorlDays
       WHERE quorlID IN (SELECT value FROM json_each(?)) AND day BETWEEN ? AND ? GROUP BY quorlID`,
      JSON.stringify(quorlIDs),
      first,
      last,
    )
    return new Map(rows.map(({ quorlID, ...figures }) => [quorlID, figures]))
  },
  ofPeople: (): Sums => new Map(),
}
