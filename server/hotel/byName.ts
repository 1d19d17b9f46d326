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
      // Skip a row that has only just got this name.
      if (!existing || existing !== before.get(formerly) || known.has(name)) break
      known.delete(formerly)
      known.set(name, existing)
      remaining.delete(name)
      row = remaining.get(formerly)
    }
  }
}

/**
 * Returns the rows of renumbered rooms that end at a number which is still in use, since the room with that number gets
 * no new one. Then nothing could be renamed, and each room would get the history of another one.
 */
export function blockedRenames(known: Map<string, Named>, rows: Renamed[]): Renamed[] {
  const names = new Set(rows.map(row => sameName(row.name)))
  const rowsByFormerName = new Map(rows.map(row => [sameName(row.formerly), row]))
  return [...rowsByFormerName].flatMap(([last, first]) => {
    if (!known.has(last) || names.has(last)) return []
    let row = first
    while (rowsByFormerName.has(sameName(row.name))) row = rowsByFormerName.get(sameName(row.name))!
    return known.has(sameName(row.name)) ? [row] : []
  })
}

/**
 * Returns the rows of rooms that swap their numbers. Nobody could tell whether an earlier start has already done so.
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
