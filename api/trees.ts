import type { Id } from './common.ts'

/** A node of a tree that the server builds: categories, types, room locations. */
export interface CategoryTreeNode {
  ID: Id
  name: string
  level?: number
  children?: CategoryTreeNode[]
  [field: string]: unknown
}
