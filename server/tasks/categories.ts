import { inherited } from '../../api/house/inheritance.ts'
import type { Database } from '../core/data/database.ts'
import { pathTo, type TreeName } from '../core/house/trees.ts'

/** What the type says, or the nearest one above it that says anything: nodes inherit their settings. */
export const inheritedField = (db: Database, nodeID: number, field: string): unknown =>
  inherited(pathTo(db, nodeID), field)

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

/** What entries call these nodes: the last name, with those above it from the one on that is always written out. */
export function shortNames(db: Database, nodeIDs: number[]): Map<number, string> {
  const rows = db.all<{ nodeID: number; parentID: number | null; name: string; height: number; isWritten: number }>(
    `WITH RECURSIVE path(nodeID, parentID, name, height, isWritten) AS (
       SELECT ID, parentID, name, 0, instr(fields, '"showNameOnChilds"')
       FROM treeNodes WHERE ID IN (SELECT value FROM json_each(?))
       UNION ALL
       SELECT nodeID, treeNodes.parentID, treeNodes.name, height + 1, instr(treeNodes.fields, '"showNameOnChilds"')
       FROM treeNodes JOIN path ON treeNodes.ID = path.parentID)
     SELECT * FROM path ORDER BY height DESC`,
    JSON.stringify(nodeIDs),
  )
  const found = new Map<number, string[]>()
  for (const { nodeID, parentID, name, height, isWritten } of rows) {
    const above = found.get(nodeID)
    if (above || isWritten || !height) found.set(nodeID, [...(above ?? []), ...(parentID === null ? [] : [name])])
  }
  return new Map([...found].flatMap(([nodeID, names]) => (names.length ? [[nodeID, names.join(' > ')]] : [])))
}

/** Where an entry is, as the app says it. */
export const placeText = (db: Database, { locationID, locExtra }: { locationID: number | null; locExtra: string }) =>
  [locationID && shortNames(db, [locationID]).get(locationID), locExtra].filter(Boolean).join(', ')
