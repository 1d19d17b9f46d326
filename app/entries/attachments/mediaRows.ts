export interface Sized {
  width: number
  height: number
}

export interface RowOptions {
  width: number
  /** How high a row shall be, about. */
  target: number
  gap: number
}

/** The last row of a few pictures may be so much higher, so that it fills the width, too. */
const highest = 1.8

/** Puts pictures side by side, uncut, so that each row is as wide as the place for them. Gives the height of each row. */
export function mediaRows<Tile extends Sized>(tiles: Tile[], { width, target, gap }: RowOptions) {
  const rows: { tiles: Tile[]; height: number }[] = []
  const ratio = (tile: Sized) => (tile.width || 4) / (tile.height || 3)
  const heightOf = (row: Tile[]) => (width - gap * (row.length - 1)) / row.reduce((sum, tile) => sum + ratio(tile), 0)
  let row: Tile[] = []
  for (const tile of tiles) {
    const wider = [...row, tile]
    // Whichever comes nearer to the wanted height: with this one, or without.
    const ends = row.length > 0 && heightOf(wider) < target && heightOf(row) / target < target / heightOf(wider)
    if (ends) rows.push({ tiles: row, height: heightOf(row) })
    row = ends ? [tile] : wider
    if (heightOf(row) <= target) {
      rows.push({ tiles: row, height: heightOf(row) })
      row = []
    }
  }
  if (row.length) rows.push({ tiles: row, height: Math.min(heightOf(row), target * highest) })
  return rows
}
