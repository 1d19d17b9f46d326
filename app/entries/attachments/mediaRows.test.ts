import { expect, test } from 'vitest'
import { mediaRows } from './mediaRows.ts'

const wide = { width: 1200, height: 800 }
const high = { width: 800, height: 1200 }

test.each([
  ['one picture', [wide], [1]],
  ['two side by side', [wide, wide], [2]],
  ['as many tall pictures as fit', [high, high, high, high, high], [3, 2]],
  ['unknown size', [{ width: 0, height: 0 }], [1]],
])('fills the width: %s', (_, tiles, counts) => {
  const rows = mediaRows(tiles, { width: 360, target: 160, gap: 4 })
  expect(rows.map(row => row.tiles.length)).toEqual(counts)
  for (const { tiles: row, height } of rows.slice(0, -1)) {
    const width = row.reduce((sum, one) => sum + (height * one.width) / one.height, 4 * (row.length - 1))
    expect(Math.round(width)).toBe(360)
  }
})
