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

/** Finds under their new names what the file has renamed, unless something is called so already. */
export function takeNewNames<One extends Named>(known: Map<string, One>, rows: Renamed[]) {
  const before = new Map(known)
  const left = new Map(rows.map(row => [sameName(row.name), row]))
  for (const first of rows) {
    // Where rooms are numbered anew, the number that one gives up is that of the next.
    for (let row: Renamed | undefined = first; row;) {
      const [name, formerly] = [sameName(row.name), sameName(row.formerly)]
      const former = known.get(formerly)
      // What has just got this name isn't meant.
      if (!former || former !== before.get(formerly) || known.has(name)) break
      known.delete(formerly)
      known.set(name, former)
      left.delete(name)
      row = left.get(formerly)
    }
  }
}

/**
 * Where rooms are numbered anew, the numbers that some of them get while the rooms that have these now get none: no name
 * could be taken over, and each would have the past of another one.
 */
export function namesInTheWay(known: Map<string, Named>, rows: Renamed[]): Renamed[] {
  const names = new Set(rows.map(row => sameName(row.name)))
  const later = new Map(rows.map(row => [sameName(row.formerly), row]))
  return [...later].flatMap(([last, first]) => {
    if (!known.has(last) || names.has(last)) return []
    let row = first
    while (later.has(sameName(row.name))) row = later.get(sameName(row.name))!
    return known.has(sameName(row.name)) ? [row] : []
  })
}

/** The rows of rooms that exchange their numbers. Nobody could tell whether an earlier start has done so already. */
export function exchangedNames(known: Map<string, Named>, rows: Renamed[]): Renamed[] {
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
