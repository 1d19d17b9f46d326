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
  const before = new Map(known)
  const remaining = new Map(rows.map(row => [sameName(row.name), row]))
  for (const first of rows) {
    // If rooms are renumbered, each room frees its number for the next one.
    for (let row: Renamed | undefined = first; row;) {
      const [name, formerly] = [sameName(row.name), sameName(row.formerly)]
      const existing = known.get(formerly)
      // Skip a row that only got this name from an earlier rename in this loop.
      if (!existing || existing !== before.get(formerly) || known.has(name)) break
      known.delete(formerly)
      known.set(name, existing)
      remaining.delete(name)
      row = remaining.get(formerly)
    }
  }
}

/**
 * Returns the last row of each chain of renames that ends at a number which is in use, and isn't renamed itself. Such a
 * chain can't be applied, and without it, each room would get the history of another one.
 */
export function blockedRenames(known: Map<string, Named>, rows: Renamed[]): Renamed[] {
  const names = new Set(rows.map(row => sameName(row.name)))
  const rowsByFormerName = new Map(rows.map(row => [sameName(row.formerly), row]))
  return [...rowsByFormerName].flatMap(([last, first]) => {
    // A chain begins with an existing number that no other row gets.
    if (!known.has(last) || names.has(last)) return []
    let row = first
    while (rowsByFormerName.has(sameName(row.name))) row = rowsByFormerName.get(sameName(row.name))!
    return known.has(sameName(row.name)) ? [row] : []
  })
}

/**
 * Returns the rows of rooms that swap their numbers, two or more in a circle. The file looks the same before and after
 * that, so nobody could tell whether an earlier start has already done it.
 */
export function swappedNames(known: Map<string, Named>, rows: Renamed[]): Renamed[] {
  const renamed = rows.filter(
    ({ name, formerly }) => known.has(sameName(formerly)) && sameName(name) !== sameName(formerly),
  )
  const later = new Map(renamed.map(row => [sameName(row.formerly), row]))
  return renamed.filter(first => {
    let row = later.get(sameName(first.name))
    while (row && row !== first) row = later.get(sameName(row.name))
    return row
  })
}
