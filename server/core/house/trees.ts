import type { CategoryTreeNode, TemplateKind, TreeByQuorl } from '../../../api/house/trees.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../data/database.ts'
import { nameStale } from './directory.ts'

/** A tree that each quorl has one of. Task tools bring trees of their own, named by their keys. */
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
  /** Nothing for the root. */
  parentID: number | null
  name: string
  /** What else travels with it, as JSON. */
  fields: string
  createTime: number
}

interface VersionedNode extends TreeNode {
  /** Grows with each change of its form. */
  editVersion: number | null
}

export const findNode = (db: Database, tree: TreeName, ID: unknown) =>
  db.get<TreeNode>('SELECT * FROM treeNodes WHERE tree = ? AND ID = ?', tree, Number(ID) || 0)

/** The quorls' trees, with the levels and bounds that the app compares nodes by. */
export function readTrees(db: Database, tree: TreeName, quorlIDs: number[]): TreeByQuorl {
  const rows = db.all<VersionedNode>(
    `SELECT ID, quorlID, parentID, name, fields, createTime,
       (SELECT max(ID) FROM entryEdits WHERE kind = 'treeNode' AND entryID = treeNodes.ID) AS editVersion
     FROM treeNodes
     WHERE tree = ? AND quorlID IN (SELECT value FROM json_each(?)) ORDER BY ID`,
    tree,
    JSON.stringify(quorlIDs),
  )
  const below = Map.groupBy(rows, row => row.parentID)

  let bound = 0
  function build(row: VersionedNode, level: number, treeID: number): CategoryTreeNode {
    const { ID, quorlID, name, createTime, editVersion } = row
    const l = ++bound
    const children = (below.get(ID) ?? []).map(child => build(child, level + 1, treeID))
    const parent = row.parentID === null ? {} : { parent: row.parentID }
    return {
      ...JSON.parse(row.fields),
      ID,
      name,
      level,
      quorlID,
      treeID,
      l,
      r: ++bound,
      ...parent,
      createTime,
      ...(editVersion && { editVersion }),
      children,
    }
  }
  return Object.fromEntries((below.get(null) ?? []).map(root => [root.quorlID, build(root, 1, root.ID)]))
}

/** A quorl's tree with nothing but these nodes and what lies above them. */
export function readBranches(db: Database, rootID: number, nodeIDs: number[]): TreeByQuorl {
  const rows = db.all<Pick<TreeNode, 'ID' | 'quorlID' | 'parentID' | 'name'>>(
    `WITH RECURSIVE up (ID) AS (
       SELECT value FROM json_each(?)
       UNION SELECT parentID FROM up JOIN treeNodes USING (ID) WHERE parentID IS NOT NULL)
     SELECT ID, quorlID, parentID, name FROM up JOIN treeNodes USING (ID) ORDER BY ID`,
    JSON.stringify([rootID, ...nodeIDs]),
  )
  const below = Map.groupBy(rows, row => row.parentID)
  const build = ({ ID, name }: (typeof rows)[number]): CategoryTreeNode => ({
    ID,
    name,
    children: (below.get(ID) ?? []).map(build),
  })
  return Object.fromEntries((below.get(null) ?? []).map(root => [root.quorlID, build(root)]))
}

/** A node and all below it: what a list shows that is filtered by a category. */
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

/** From the root down to the node itself, each with what it says. */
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

/** Gives the id of the new node. Without a parent it is the quorl's root. */
export function addNode(
  db: Database,
  node: { tree: TreeName; quorlID: number; parentID: number | null; name: string; fields?: object; createTime: number },
): number {
  return db.insert('treeNodes', { ...node, fields: JSON.stringify(node.fields ?? {}) })
}

/** To be called with every change of a tree. */
export function treeChanged(app: FastifyInstance, tree: TreeName, quorlIDs: number[]) {
  app.readyAnswers.clear()
  nameStale(app.db, [tree.startsWith('template ') ? 'templateCategories' : tree], quorlIDs)
}
