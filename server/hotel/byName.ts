import { sameName } from './hotelFile.ts'

export interface Named {
  ID: number
  name: string
}

export const byName = <One extends Named>(rows: One[]) => new Map(rows.map(row => [sameName(row.name), row]))

/** Finds under their new names what the file has renamed, unless something is called so already. */
export function takeNewNames<One extends Named>(known: Map<string, One>, rows: { name: string; formerly: string }[]) {
  for (const { name, formerly } of rows) {
    const former = known.get(sameName(formerly))
    if (!former || known.has(sameName(name))) continue
    known.delete(sameName(formerly))
    known.set(sameName(name), former)
  }
}
