import type { Database } from '../../../core/data/database.ts'
import type { TreeName } from '../../../core/house/trees.ts'

interface Named {
  ID: number
  /** "Heating > Boilers" */
  path: string
}

/** People write "Cellar, Store" as well. */
const keyOf = (path: string) =>
  path
    .split(/[>,]/)
    .map(name => name.trim().replace(/\s+/g, ' ').toLowerCase())
    .join('>')

/**
 * Finds the nodes of a quorl's tree by what people call them: the name alone, or with as much of the way to it as tells
 * it from others.
 */
export function treeNames(db: Database, tree: TreeName, quorlID: number) {
  const nodes = db.all<{ ID: number; parentID: number | null; name: string }>(
    'SELECT ID, parentID, name FROM treeNodes WHERE tree = ? AND quorlID = ?',
    tree,
    quorlID,
  )
  const byID = new Map(nodes.map(node => [node.ID, node]))
  const found = new Map<string, Named[]>()
  const all: Named[] = []
  for (const { ID, parentID, name } of nodes) {
    // The top one is the quorl itself.
    if (parentID === null) continue
    const ways = [name]
    for (let above = byID.get(parentID); above?.parentID != null; above = byID.get(above.parentID)) {
      ways.push(`${above.name} > ${ways.at(-1)}`)
    }
    const node = { ID, path: ways.at(-1)! }
    all.push(node)
    for (const key of new Set(ways.map(keyOf))) found.set(key, [...(found.get(key) ?? []), node])
  }
  return {
    all,
    find(text: string): Named[] {
      const key = keyOf(text)
      const nodes = found.get(key) ?? []
      const whole = nodes.filter(({ path }) => keyOf(path) === key)
      return whole.length === 1 ? whole : nodes
    },
  }
}
