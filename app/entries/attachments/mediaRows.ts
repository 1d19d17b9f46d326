export interface Sized {
  width: number
  height: number
}

export interface RowOptions {
  width: number
  /** Approximate height of a row. */
  target: number
  gap: number
}

/** How many times higher than `target` the last row may get, so that it fills the width. */
const maxStretch = 1.8

/** Arranges pictures in rows that fill the width, uncropped. Returns the tiles and the height of each row. */
export function mediaRows<Tile extends Sized>(tiles: Tile[], { width, target, gap }: RowOptions) {
  const rows: { tiles: Tile[]; height: number }[] = []
  const ratio = (tile: Sized) => (tile.width || 4) / (tile.height || 3)
  const heightOf = (row: Tile[]) => (width - gap * (row.length - 1)) / row.reduce((sum, tile) => sum + ratio(tile), 0)
  let row: Tile[] = []
  for (const tile of tiles) {
    const wider = [...row, tile]
    // End the row before or after this tile, whichever makes its height closer to `target`.
    const ends = row.length > 0 && heightOf(wider) < target && heightOf(row) / target < target / heightOf(wider)
    if (ends) rows.push({ tiles: row, height: heightOf(row) })
    row = ends ? [tile] : wider
    if (heightOf(row) <= target) {
      rows.push({ tiles: row, height: heightOf(row) })
      row = []
    }
  }
  if (row.length) rows.push({ tiles: row, height: Math.min(heightOf(row), target * maxStretch) })
  return rows
}
