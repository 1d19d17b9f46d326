import type { Answer, Id } from '../common.ts'
import type { TemplateArea } from './entryTypes.ts'

/** A node of a tree that the server builds: categories, types, room locations. */
export interface CategoryTreeNode {
  ID: Id
  name: string
  /** 1 is the root that each quorl has in each tree. */
  level?: number
  quorlID?: Id
  /** A node lies inside another one of the same tree when its `l` and `r` lie between the other's. */
  treeID?: Id
  l?: number
  r?: number
  parent?: Id
  children?: CategoryTreeNode[]
  [field: string]: unknown
}

/** Quorl id to the root of the quorl's tree. */
export type TreeByQuorl = Record<string, CategoryTreeNode>

/** GET repairTypes/get and guestRequestTypes/get */
export interface TypeTrees extends Answer {
  types: TreeByQuorl
}

/** GET roomLocation/get */
export interface LocationTrees extends Answer {
  locations: TreeByQuorl
}

/** GET tasks2/categories */
export interface TaskCategoryTrees extends Answer {
  categories: TreeByQuorl
  /** Quorl id to the category that new tasks get. */
  defaultCategories: Record<string, Id>
}

/** GET handbook/categories. Nodes may carry `defaultTemplateID`. */
export interface HandbookCategoryTrees extends Answer {
  categories: TreeByQuorl
}

export type TemplateKind = TemplateArea | 'walk' | 'inspection'

/** GET templateCategories/get */
export interface TemplateCategoryTrees extends Answer, Record<TemplateKind, TreeByQuorl> {
  /** Categories that the person may not post in. */
  readOnly: Id[]
}
