import { inheritedValue } from '../../api/org/inheritance.ts'
import type { Database } from '../core/data/database.ts'
import { pathTo, type TreeName } from '../core/org/trees.ts'

/**
 * Returns a setting of a node. If the node doesn't define it, it is inherited from the nearest node above that does.
 */
export const inheritedField = (db: Database, nodeID: number, field: string): unknown =>
  inheritedValue(pathTo(db, nodeID), field)

/** Returns the root of a tree, whose settings all types inherit. */
export function rootNodeID(db: Database, tree: TreeName | undefined, quorlID: number): number | null {
  const root = db.get<{ ID: number }>(
    'SELECT ID FROM treeNodes WHERE tree = ? AND quorlID = ? AND parentID IS NULL',
    tree ?? '',
    quorlID,
  )
  return root?.ID ?? null
}

/** Returns the path of each node: the names from below the root down to the node itself. */
export function allPathNames(db: Database, nodeIDs: number[]): Map<number, string[]> {
  const rows = db.all<{ nodeID: number; names: string }>(
    `WITH RECURSIVE path(nodeID, parentID, name, height) AS (
       SELECT ID, parentID, name, 0 FROM treeNodes WHERE ID IN (SELECT value FROM json_each(?))
       UNION ALL
       SELECT nodeID, treeNodes.parentID, treeNodes.name, height + 1
       FROM treeNodes JOIN path ON treeNodes.ID = path.parentID)
     SELECT nodeID, json_group_array(name ORDER BY height DESC) AS names
     FROM path WHERE parentID IS NOT NULL GROUP BY nodeID`,
    JSON.stringify(nodeIDs),
  )
  return new Map(rows.map(({ nodeID, names }) => [nodeID, JSON.parse(names)]))
}

export const pathNames = (db: Database, nodeID: number): string[] => allPathNames(db, [nodeID]).get(nodeID) ?? []

/**
 * Returns the label of each node as tasks show it, such as "Lift > Door": the names from the topmost node with
 * `showNameOnChilds` down, or just the node's own name.
 */
export function nodeLabels(db: Database, nodeIDs: number[]): Map<number, string> {
  const rows = db.all<{ nodeID: number; parentID: number | null; name: string; height: number; isWritten: number }>(
    `WITH RECURSIVE path(nodeID, parentID, name, height, isWritten) AS (
       SELECT ID, parentID, name, 0, instr(fields, '"showNameOnChilds"')
       FROM treeNodes WHERE ID IN (SELECT value FROM json_each(?))
       UNION ALL
       SELECT nodeID, treeNodes.parentID, treeNodes.name, height + 1, instr(treeNodes.fields, '"showNameOnChilds"')
       FROM treeNodes JOIN path ON treeNodes.ID = path.parentID)
     SELECT * FROM path ORDER BY height DESC -- from the root down to the node`,
    JSON.stringify(nodeIDs),
  )
  const namesOfNodes = new Map<number, string[]>()
  for (const { nodeID, parentID, name, height, isWritten } of rows) {
    const namesAbove = namesOfNodes.get(nodeID)
    const isNodeItself = height === 0
    if (!namesAbove && !isWritten && !isNodeItself) continue
    const names = namesAbove ?? []
    // The root is the hotel itself, so leave it out.
    const isRoot = parentID === null
    if (!isRoot) names.push(name)
    namesOfNodes.set(nodeID, names)
  }
  const withNames = [...namesOfNodes].filter(([, names]) => names.length)
  return new Map(withNames.map(([nodeID, names]) => [nodeID, names.join(' > ')]))
}

/** Returns the location of a task as the app shows it. */
export function locationText(
  db: Database,
  { locationID, locExtra }: { locationID: number | null; locExtra: string },
): string {
  const location = locationID ? nodeLabels(db, [locationID]).get(locationID) : undefined
  return [location, locExtra].filter(Boolean).join(', ')
}
