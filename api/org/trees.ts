import type { Answer, Id } from '../common.ts'
import type { TemplateArea } from './entryTypes.ts'

/** A node of a tree: a category, a type or a location. */
export interface CategoryTreeNode {
  ID: Id
  name: string
  /** 1 for the root. Each hotel has its own root in each tree. */
  level?: number
  quorlID?: Id
  /** Nested set: a node is below another one in the same tree if its `l` and `r` are between those of the other. */
  treeID?: Id
  l?: number
  r?: number
  parent?: Id
  children?: CategoryTreeNode[]
  [field: string]: unknown
}

/** Category trees: the root node by hotel ID. */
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
  /** ID of the default category for new tasks, by hotel ID. */
  defaultCategories: Record<string, Id>
}

/** GET handbook/categories. Nodes may carry `defaultTemplateID`. */
export interface HandbookCategoryTrees extends Answer {
  categories: TreeByQuorl
}

export type TemplateKind = TemplateArea | 'walk' | 'inspection'

/** GET templateCategories/get */
export interface TemplateCategoryTrees extends Answer, Record<TemplateKind, TreeByQuorl> {
  /** IDs of categories in which the user may not create templates. */
  readOnly: Id[]
}
