// Applies the column "Formerly" of the hotel file: the previous names of renamed rooms and groups. It may stay in the
// file, so each server start reads it again, and has to recognize what is already renamed.
//
// Examples for a hotel with the rooms 101, 102 and 103. "104 < 103" means: 104, formerly 103.
//
// | File                            | Result                                                                       |
// | ------------------------------- | ---------------------------------------------------------------------------- |
// | 101, 102, 104 < 103             | 103 becomes 104.                                                             |
// | 102 < 101, 103 < 102, 104 < 103 | All get new numbers, beginning with 103, since 104 is free.                  |
// | the same at the next start      | Nothing changes, since 104 exists.                                           |
// | 101, 102 < 103                  | `blockedRenames` rejects it: 102 exists, and the file doesn't rename it.     |
// | 101 < 102, 102 < 101, 103       | `swappedNames` rejects it: an earlier start may already have swapped them.   |
//
// A rejected file changes nothing. Only rooms and places are checked like this: groups and floors ignore a new name if
// it is taken.
import { sameName } from './hotelFile.ts'

export interface Named {
  ID: number
  name: string
}

export const byName = <One extends Named>(rows: One[]) => new Map(rows.map(row => [sameName(row.name), row]))

interface Renamed {
  name: string
  formerly: string
}

/** Moves renamed rows in `known` to their new names, unless these are taken. */
export function applyNewNames<One extends Named>(known: Map<string, One>, rows: Renamed[]) {
  const rowsBefore = new Map(known)
  const remainingRows = new Map(rows.map(row => [sameName(row.name), row]))
  for (const startRow of rows) {
    let row: Renamed | undefined = startRow
    while (row) {
      const newName = sameName(row.name)
      const formerName = sameName(row.formerly)
      const existing = known.get(formerName)
      // The row may only have got this name from an earlier rename in this loop.
      const hasFormerName = existing && existing === rowsBefore.get(formerName)
      if (!hasFormerName || known.has(newName)) break
      known.delete(formerName)
      known.set(newName, existing)
      remainingRows.delete(newName)
      // If rooms are renumbered, each room frees its number for the next one.
      row = remainingRows.get(formerName)
    }
  }
}

/**
 * Returns the last row of each chain of renames that ends at a number which is in use, and isn't renamed itself. Such a
 * chain can't be applied, and without it, each room would get the history of another one.
 */
export function blockedRenames(known: Map<string, Named>, rows: Renamed[]): Renamed[] {
  const newNames = new Set(rows.map(row => sameName(row.name)))
  const rowsByFormerName = new Map(rows.map(row => [sameName(row.formerly), row]))
  const blockedRows: Renamed[] = []
  for (const [formerName, firstRow] of rowsByFormerName) {
    // A chain begins with an existing number that no other row gets.
    const isStartOfChain = known.has(formerName) && !newNames.has(formerName)
    if (!isStartOfChain) continue
    let row = firstRow
    while (rowsByFormerName.has(sameName(row.name))) row = rowsByFormerName.get(sameName(row.name))!
    if (known.has(sameName(row.name))) blockedRows.push(row)
  }
  return blockedRows
}

/**
 * Returns the rows of rooms that swap their numbers, two or more in a circle. The file looks the same before and after
 * that, so nobody could tell whether an earlier start has already done it.
 */
export function swappedNames(known: Map<string, Named>, rows: Renamed[]): Renamed[] {
  const renamed = rows.filter(
    ({ name, formerly }) => known.has(sameName(formerly)) && sameName(name) !== sameName(formerly),
  )
  const rowsByFormerName = new Map(renamed.map(row => [sameName(row.formerly), row]))
  // Follow the renames from each row: in a circle, they lead back to it.
  return renamed.filter(startRow => {
    let row = rowsByFormerName.get(sameName(startRow.name))
    while (row && row !== startRow) row = rowsByFormerName.get(sameName(row.name))
    return row === startRow
  })
}
