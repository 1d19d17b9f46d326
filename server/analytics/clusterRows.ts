import type { AnalyticsTool } from '../../api/analytics/statistics.ts'
import type { Database } from '../core/data/database.ts'

export interface NamedRow {
  type: 'user' | 'group'
  ID: number
  name: string
  tools: AnalyticsTool[]
}

export interface ClusterRow {
  ID: number
  name: string
  quorls: { ID: number; name: string }[]
  /** Users and groups with access to metrics of these hotels. */
  named: NamedRow[]
}

export function clusterRow(db: Database, areaID: number): ClusterRow | undefined {
  const area = db.get<{ ID: number; name: string }>('SELECT ID, name FROM analyticsAreas WHERE ID = ?', areaID)
  if (!area) return undefined
  const quorls = db.all<ClusterRow['quorls'][number]>(
    'SELECT ID, name FROM analyticsAreaQuorls JOIN quorls ON ID = quorlID WHERE areaID = ? ORDER BY folded(name)',
    areaID,
  )
  const named = db.all<Omit<NamedRow, 'tools'> & { tools: string }>(
    `SELECT * FROM (
       SELECT 'group' AS type, ID, name, tools FROM analyticsAreaPeople JOIN groups ON ID = groupID WHERE areaID = ?1
       UNION ALL
       SELECT 'user', ID, name, tools FROM analyticsAreaPeople JOIN users ON ID = userID WHERE areaID = ?1
     )
     ORDER BY type, folded(name)`,
    areaID,
  )
  return { ...area, quorls, named: named.map(row => ({ ...row, tools: JSON.parse(row.tools) })) }
}

/** Inserts or replaces a cluster. Returns its ID. */
export function writeCluster(
  db: Database,
  { name, quorlIDs, named }: { name: string; quorlIDs: number[]; named: Pick<NamedRow, 'type' | 'ID' | 'tools'>[] },
  { areaID: existingID, createrID }: { areaID?: number; createrID: number },
): number {
  const areaID = existingID ?? db.insert('analyticsAreas', { name, createrID })
  db.run('UPDATE analyticsAreas SET name = ? WHERE ID = ?', name, areaID)
  db.run('DELETE FROM analyticsAreaQuorls WHERE areaID = ?', areaID)
  db.run('DELETE FROM analyticsAreaPeople WHERE areaID = ?', areaID)
  for (const quorlID of quorlIDs) db.insert('analyticsAreaQuorls', { areaID, quorlID })
  for (const { type, ID, tools } of named) {
    db.insert('analyticsAreaPeople', { areaID, [`${type}ID`]: ID, tools: JSON.stringify(tools) })
  }
  return areaID
}

/**
 * Limits for all clusters that one user has created. `maxToolsLength` is in characters and includes lists of tools. It
 * is enough for some forty users in each of a hundred clusters.
 */
const maxToolsLength = 300_000
const maxClusters = 100

/**
 * Whether a user may save a new or changed cluster with these users and groups. Everybody who manages one of its hotels
 * loads the whole cluster, so too many users would make their analytics slow.
 */
export function isWithinQuota(
  db: Database,
  named: Pick<NamedRow, 'tools'>[],
  { areaID = 0, createrID }: { areaID?: number; createrID: number },
): boolean {
  const otherClusters = db.get<{ areas: number; letters: number }>(
    `SELECT count(DISTINCT ID) AS areas, total(length(tools) + 50) AS letters
     FROM analyticsAreas LEFT JOIN analyticsAreaPeople ON areaID = ID
     WHERE createrID = coalesce((SELECT createrID FROM analyticsAreas WHERE ID = ?1), ?2) AND ID != ?1`,
    areaID,
    createrID,
  )!
  // Each user or group counts 50 characters in addition to the tools, for the rest of the row.
  const letters = named.reduce((sum, { tools }) => sum + JSON.stringify(tools).length + 50, otherClusters.letters)
  return otherClusters.areas < maxClusters && letters <= maxToolsLength
}

/** Returns all users named in a cluster, directly or as member of a group. */
export function usersWithAccess(db: Database, areaID: number): number[] {
  const rows = db.all<{ userID: number }>(
    `SELECT userID FROM analyticsAreaPeople WHERE areaID = ?1 AND userID IS NOT NULL
     UNION
     SELECT groupMembers.userID FROM analyticsAreaPeople JOIN groupMembers USING (groupID) WHERE areaID = ?1`,
    areaID,
  )
  return rows.map(({ userID }) => userID)
}
