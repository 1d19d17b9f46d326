import type { Database } from '../core/database.ts'
import type { TreeName } from '../core/trees.ts'

/** What the type says, or the nearest one above it that says anything: nodes inherit their settings. */
export function inheritedField(db: Database, nodeID: number, field: string): unknown {
  const node = db.get<{ value: string }>(
    `WITH RECURSIVE path(ID, parentID, fields, height) AS (
       SELECT ID, parentID, fields, 0 FROM treeNodes WHERE ID = ?1
       UNION ALL
       SELECT treeNodes.ID, treeNodes.parentID, treeNodes.fields, height + 1
       FROM treeNodes JOIN path ON treeNodes.ID = path.parentID)
     SELECT fields -> ?2 AS value FROM path WHERE fields -> ?2 IS NOT NULL ORDER BY height LIMIT 1`,
    nodeID,
    `$."${field}"`,
  )
  return node && JSON.parse(node.value)
}

export const rootOf = (db: Database, tree: TreeName | undefined, quorlID: number): number | null =>
  db.get<{ ID: number }>(
    'SELECT ID FROM treeNodes WHERE tree = ? AND quorlID = ? AND parentID IS NULL',
    tree ?? '',
    quorlID,
  )?.ID ?? null

/** The names from below the root down to each of these nodes. */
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
