import type { CategoryTreeNode, TemplateKind, TreeByQuorl } from '../../../api/org/trees.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../data/database.ts'
import { invalidateClientCache } from './directory.ts'

/**
 * Trees of categories, types and locations that each hotel has once. Custom tools add their own trees, named by their
 * keys.
 */
export type TreeName =
  | 'taskCategories'
  | 'repairTypes'
  | 'guestTypes'
  | 'handbookCats'
  | 'ideaCategories'
  | 'locations'
  | 'assetTypes'
  | `template ${TemplateKind}`
  | `tmToolType_${string}`

export interface TreeNode {
  ID: number
  quorlID: number
  /** Null for the root. */
  parentID: number | null
  name: string
  /** Other fields that the API returns with the node, as JSON. */
  fields: string
  createTime: number
}

interface VersionedNode extends TreeNode {
  /** Grows with each edit, to detect conflicts. */
  editVersion: number | null
}

export const findNode = (db: Database, tree: TreeName, ID: unknown) =>
  db.get<TreeNode>('SELECT * FROM treeNodes WHERE tree = ? AND ID = ?', tree, Number(ID) || 0)

/** Returns the trees of these hotels. `level`, `l` and `r` (nested set) let the app compare the positions of nodes. */
export function readTrees(db: Database, tree: TreeName, quorlIDs: number[]): TreeByQuorl {
  const rows = db.all<VersionedNode>(
    `SELECT ID, quorlID, parentID, name, fields, createTime,
       (SELECT max(ID) FROM entryEdits WHERE kind = 'treeNode' AND entryID = treeNodes.ID) AS editVersion
     FROM treeNodes
     WHERE tree = ? AND quorlID IN (SELECT value FROM json_each(?)) ORDER BY ID`,
    tree,
    JSON.stringify(quorlIDs),
  )
  const childrenOf = Map.groupBy(rows, row => row.parentID)

  // The bounds of a node enclose those of all nodes below it: they are numbered on the way down and back up.
  let lastBound = 0
  function build(row: VersionedNode, level: number, treeID: number): CategoryTreeNode {
    const { ID, quorlID, parentID, name, createTime, editVersion } = row
    const l = ++lastBound
    const children = (childrenOf.get(ID) ?? []).map(child => build(child, level + 1, treeID))
    const r = ++lastBound
    return {
      ...JSON.parse(row.fields),
      ID,
      name,
      level,
      quorlID,
      treeID,
      l,
      r,
      parent: parentID ?? undefined,
      createTime,
      editVersion: editVersion ?? undefined,
      children,
    }
  }
  const roots = childrenOf.get(null) ?? []
  return Object.fromEntries(roots.map(root => [root.quorlID, build(root, 1, root.ID)]))
}

/** Returns the tree of a hotel, reduced to these nodes and their ancestors. */
export function readBranches(db: Database, rootID: number, nodeIDs: number[]): TreeByQuorl {
  const rows = db.all<Pick<TreeNode, 'ID' | 'quorlID' | 'parentID' | 'name'>>(
    `WITH RECURSIVE up (ID) AS (
       SELECT value FROM json_each(?)
       UNION SELECT parentID FROM up JOIN treeNodes USING (ID) WHERE parentID IS NOT NULL)
     SELECT ID, quorlID, parentID, name FROM up JOIN treeNodes USING (ID) ORDER BY ID`,
    JSON.stringify([rootID, ...nodeIDs]),
  )
  const childrenOf = Map.groupBy(rows, row => row.parentID)
  const build = ({ ID, name }: (typeof rows)[number]): CategoryTreeNode => ({
    ID,
    name,
    children: (childrenOf.get(ID) ?? []).map(build),
  })
  return Object.fromEntries((childrenOf.get(null) ?? []).map(root => [root.quorlID, build(root)]))
}

/** Returns the IDs of a node and all its descendants, for example to filter a list by category. */
export const nodesBelow = (db: Database, nodeID: number): number[] =>
  db
    .all<{ ID: number }>(
      `WITH RECURSIVE below(ID) AS (
         SELECT ID FROM treeNodes WHERE ID = ?
         UNION SELECT treeNodes.ID FROM treeNodes JOIN below ON parentID = below.ID)
       SELECT ID FROM below`,
      nodeID,
    )
    .map(({ ID }) => ID)

/** Returns the path from the root of a tree to this node, including both. */
export const pathTo = <Node = CategoryTreeNode>(
  db: Database,
  nodeID: number,
): (Node & { ID: number; name: string })[] =>
  db
    .all<TreeNode>(
      `WITH RECURSIVE up (ID, height) AS (
         VALUES (?, 0)
         UNION ALL SELECT parentID, height + 1 FROM up JOIN treeNodes ON treeNodes.ID = up.ID WHERE parentID IS NOT NULL)
       SELECT treeNodes.* FROM up JOIN treeNodes ON treeNodes.ID = up.ID ORDER BY height DESC`,
      nodeID,
    )
    .map(({ ID, name, fields }) => ({ ...JSON.parse(fields), ID, name }))

/** Inserts a node and returns its ID. Without a parent, the node is the root of the hotel's tree. */
export function addNode(
  db: Database,
  node: { tree: TreeName; quorlID: number; parentID: number | null; name: string; fields?: object; createTime: number },
): number {
  return db.insert('treeNodes', { ...node, fields: JSON.stringify(node.fields ?? {}) })
}

/** Clears the caches of a tree on the server and on all devices. Call this after every change of the tree. */
export function invalidateTree(app: FastifyInstance, tree: TreeName, quorlIDs: number[]) {
  app.responseCache.clear()
  invalidateClientCache(app.db, [tree.startsWith('template ') ? 'templateCategories' : tree], quorlIDs)
}
