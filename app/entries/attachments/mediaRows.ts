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
  /** Returns the height at which these tiles fill the width. Each further tile makes the row lower. */
  function heightOf(row: Tile[]): number {
    const spaceForTiles = width - gap * (row.length - 1)
    const totalRatio = row.reduce((sum, tile) => sum + ratioOf(tile), 0)
    return spaceForTiles / totalRatio
  }
  const addRow = (row: Tile[]) => rows.push({ tiles: row, height: heightOf(row) })

  let currentRow: Tile[] = []
  for (const tile of tiles) {
    const widerRow = [...currentRow, tile]
    // End the row before or after this tile, whichever makes its height closer to `target`.
    const isTooLow = heightOf(widerRow) < target
    const isBetterWithout = currentRow.length > 0 && heightOf(currentRow) / target < target / heightOf(widerRow)
    if (isTooLow && isBetterWithout) {
      addRow(currentRow)
      currentRow = [tile]
    } else {
      currentRow = widerRow
    }
    if (heightOf(currentRow) <= target) {
      addRow(currentRow)
      currentRow = []
    }
  }
  if (currentRow.length) {
    rows.push({ tiles: currentRow, height: Math.min(heightOf(currentRow), target * maxStretch) })
  }
  return rows
}

/** Width divided by height. If the size isn't known, it is assumed to be 4:3. */
const ratioOf = ({ width, height }: Sized) => (width || 4) / (height || 3)
