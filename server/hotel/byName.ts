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
  const left = new Map(rows.map(row => [sameName(row.name), row]))
  for (const first of rows) {
    // Where rooms are numbered anew, the number that one gives up is that of the next.
    for (let row: Renamed | undefined = first; row;) {
      const [name, formerly] = [sameName(row.name), sameName(row.formerly)]
      const former = known.get(formerly)
      if (!former || known.has(name)) break
      known.delete(formerly)
      known.set(name, former)
      left.delete(name)
      row = left.get(formerly)
    }
  }
}
