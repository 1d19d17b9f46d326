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
export function treeRows(nodes: CategoryTreeNode[], isOpen: (node: CategoryTreeNode) => boolean, level = 1): TreeRow[] {
  return nodes.flatMap((node, at) => {
    const children = node.children ?? []
    const open = children.length > 0 && isOpen(node)
    const row = {
      node,
      level,
      position: at + 1,
      siblings: nodes.length,
      hasChildren: children.length > 0,
      isOpen: open,
    }
    return [row, ...(open ? treeRows(children, isOpen, level + 1) : [])]
  })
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

/** Returns what a key does in a tree: move to another row, or expand or collapse the current one. */
export function treeKey(key: string, rows: TreeRow[], at: number): { to?: number; toggle?: true } | undefined {
  const row = rows[at]
  const last = rows.length - 1
  if (key === 'ArrowDown') return { to: Math.min(at + 1, last) }
  if (key === 'ArrowUp') return { to: Math.max(at - 1, 0) }
  if (key === 'Home') return { to: 0 }
  if (key === 'End') return { to: last }
  if (key === 'ArrowRight' && row?.hasChildren) return row.isOpen ? { to: at + 1 } : { toggle: true }
  if (key === 'ArrowLeft' && row) {
    if (row.isOpen) return { toggle: true }
    const parent = rows.slice(0, at).findLastIndex(one => one.level < row.level)
    return { to: Math.max(parent, 0) }
  }
}
