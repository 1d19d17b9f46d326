import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'

export interface TreeRow {
  node: CategoryTreeNode
  /** Depth of the row in the tree, starting at 1. */
  level: number
  /** Position among the rows with the same parent, starting at 1. */
  position: number
  siblings: number
  hasChildren: boolean
  isOpen: boolean
}

/** Returns the visible rows of a tree, from top to bottom. */
export function treeRows(
  nodes: CategoryTreeNode[],
  isExpanded: (node: CategoryTreeNode) => boolean,
  level = 1,
): TreeRow[] {
  const rows: TreeRow[] = []
  for (const [index, node] of nodes.entries()) {
    const children = node.children ?? []
    const hasChildren = children.length > 0
    const isOpen = hasChildren && isExpanded(node)
    rows.push({ node, level, position: index + 1, siblings: nodes.length, hasChildren, isOpen })
    if (isOpen) rows.push(...treeRows(children, isExpanded, level + 1))
  }
  return rows
}

/** Returns the nodes from the top level down to this node. */
export function pathTo(nodes: CategoryTreeNode[], id: Id): CategoryTreeNode[] {
  for (const node of nodes) {
    if (sameId(node.ID, id)) return [node]
    const rest = pathTo(node.children ?? [], id)
    if (rest.length) return [node, ...rest]
  }
  return []
}

/**
 * Returns what a key does in a tree: move to another row, or expand or collapse the current one. `index` is that of the
 * current row.
 */
export function treeKey(key: string, rows: TreeRow[], index: number): { to?: number; toggle?: true } | undefined {
  const row = rows[index]
  const lastIndex = rows.length - 1
  switch (key) {
    case 'ArrowDown':
      return { to: Math.min(index + 1, lastIndex) }
    case 'ArrowUp':
      return { to: Math.max(index - 1, 0) }
    case 'Home':
      return { to: 0 }
    case 'End':
      return { to: lastIndex }
    case 'ArrowRight':
      if (!row?.hasChildren) return undefined
      return row.isOpen ? { to: index + 1 } : { toggle: true }
    case 'ArrowLeft': {
      if (!row) return undefined
      if (row.isOpen) return { toggle: true }
      const parentIndex = rows.slice(0, index).findLastIndex(({ level }) => level < row.level)
      return { to: Math.max(parentIndex, 0) }
    }
    default:
      return undefined
  }
}
