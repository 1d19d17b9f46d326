import type { Database } from '../../../core/data/database.ts'
import type { TreeName } from '../../../core/org/trees.ts'

interface NamedNode {
  ID: number
  /** The name with those of the nodes above it, such as "Heating > Boilers". */
  path: string
}

/** Splits a path at ">" and commas, since users also write "Cellar, Store". */
const keyOf = (path: string) =>
  path
    .split(/[>,]/)
    .map(name => name.trim().replace(/\s+/g, ' ').toLowerCase())
    .join('>')

export type TreeNames = ReturnType<typeof treeNames>

/**
 * Finds the nodes of a hotel's tree by name. The name can be preceded by its ancestors, as many as needed to make it
 * unique.
 */
export function treeNames(db: Database, tree: TreeName, quorlID: number) {
  const nodes = db.all<{ ID: number; parentID: number | null; name: string }>(
    'SELECT ID, parentID, name FROM treeNodes WHERE tree = ? AND quorlID = ?',
    tree,
    quorlID,
  )
  const byID = new Map(nodes.map(node => [node.ID, node]))
  const nodesByKey = new Map<string, NamedNode[]>()
  const all: NamedNode[] = []
  for (const { ID, parentID, name } of nodes) {
    // Skip the root, which is the hotel itself.
    if (parentID === null) continue
    // For example "Boilers" and "Heating > Boilers".
    let path = name
    const paths = [path]
    let ancestor = byID.get(parentID)
    while (ancestor && ancestor.parentID !== null) {
      path = `${ancestor.name} > ${path}`
      paths.push(path)
      ancestor = byID.get(ancestor.parentID)
    }
    const node = { ID, path }
    all.push(node)
    for (const key of new Set(paths.map(keyOf))) nodesByKey.set(key, [...(nodesByKey.get(key) ?? []), node])
  }
  return {
    all,
    find(text: string): NamedNode[] {
      const key = keyOf(text)
      const nodes = nodesByKey.get(key) ?? []
      const exactMatches = nodes.filter(({ path }) => keyOf(path) === key)
      return exactMatches.length === 1 ? exactMatches : nodes
    },
  }
}
