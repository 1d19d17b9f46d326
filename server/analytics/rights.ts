import { permittedTools, analysableTools } from '../../api/analytics/analysableTools.ts'
import type { AnalyticsTool } from '../../api/analytics/statistics.ts'
import type { Database } from '../core/data/database.ts'
import { accessibleQuorls, visibleQuorls } from '../core/org/directory.ts'
import { rightsTable } from '../core/org/rights.ts'
import { sessionOf, type RequestContext } from '../core/org/access.ts'
import { HttpError } from '../core/httpError.ts'

interface QuorlRow {
  ID: number
  products: string
  tmTools: string
  /** The user's membership states in the hotel. Null if the user isn't a member. */
  states: string | null
}

/**
 * SQL condition for a row of "analyticsAreaPeople": whether it gives user ?1 access. Groups count only for users who
 * still work in their hotel.
 */
export const givesAccessSql = `(userID = ?1 OR groupID IN (
  SELECT groupID FROM groupMembers JOIN groups ON groups.ID = groupID JOIN memberships USING (quorlID, userID)
  WHERE userID = ?1 AND isActivated != '0'))`

/** Returns the tools to which clusters give the user access, by hotel. */
function toolsByCluster(db: Database, userID: number): Map<number, Set<AnalyticsTool>> {
  const rows = db.all<{ quorlID: number; tools: string }>(
    `SELECT quorlID, tools FROM analyticsAreaPeople JOIN analyticsAreaQuorls USING (areaID)
     WHERE ${givesAccessSql}`,
    userID,
  )
  const toolsByHotel = new Map<number, Set<AnalyticsTool>>()
  for (const { quorlID, tools } of rows) {
    const hotelTools = toolsByHotel.get(quorlID) ?? new Set<AnalyticsTool>()
    for (const tool of JSON.parse(tools) as AnalyticsTool[]) hotelTools.add(tool)
    toolsByHotel.set(quorlID, hotelTools)
  }
  return toolsByHotel
}

/**
 * Returns the tools whose metrics the user may see in each hotel, by their own permissions there or through a cluster.
 * `among` limits the hotels.
 */
export function metricAccess(request: RequestContext, among?: number[]): Map<number, Set<AnalyticsTool>> {
  const { db } = request.server
  const session = sessionOf(request)
  const { userID } = session
  const clusterTools = toolsByCluster(db, userID)
  const quorls = db.all<QuorlRow>(
    `SELECT ID, products, tmTools, states
     FROM quorls LEFT JOIN memberships ON quorlID = ID AND userID = ?1 AND isActivated != '0'
     WHERE (states IS NOT NULL OR ID IN (SELECT value FROM json_each(?2)))
       AND (?3 IS NULL OR ID IN (SELECT value FROM json_each(?3)))`,
    userID,
    JSON.stringify([...clusterTools.keys()]),
    among ? JSON.stringify(among) : null,
  )
  const quorlIDs = quorls.map(({ ID }) => ID)
  // A hotel can limit its data to certain networks and devices.
  const accessibleIDs = new Set(accessibleQuorls(db, session, quorlIDs))
  const rights = rightsTable(db, userID, quorlIDs, ['read', 'statistic', 'readOther', 'manage', 'administrate'])

  const toolsByHotel = new Map<number, Set<AnalyticsTool>>()
  for (const { ID, products, tmTools, states } of quorls) {
    if (!accessibleIDs.has(ID)) continue
    const hotel = { products: JSON.parse(products), tmTools: JSON.parse(tmTools) }
    const locks = states?.split(',') ?? []
    const ownTools = permittedTools(hotel, locks, rights[ID])
    const tools = analysableTools(hotel, locks).filter(
      tool => ownTools.includes(tool) || clusterTools.get(ID)?.has(tool),
    )
    if (tools.length) toolsByHotel.set(ID, new Set(tools))
  }
  return toolsByHotel
}

/** Throws unless the user may see the metrics of these tools in all of these hotels. */
export function requireMetricAccess(
  request: RequestContext,
  tools: AnalyticsTool | AnalyticsTool[],
  quorlIDs: number[],
) {
  const access = metricAccess(request, quorlIDs)
  const hasAccess = (quorlID: number) => [tools].flat().every(tool => access.get(quorlID)?.has(tool))
  if (!quorlIDs.every(hasAccess)) throw new HttpError(403, 'You don’t have permission to do this.')
}

/**
 * Returns the hotels that the user may add to clusters: those where they have the permission for analytics themselves.
 */
export function managedQuorls(request: RequestContext): Set<number> {
  const { db } = request.server
  const session = sessionOf(request)
  const { accessibleIDs } = visibleQuorls(db, session)
  const rights = rightsTable(db, session.userID, accessibleIDs, ['read'])
  return new Set(accessibleIDs.filter(quorlID => rights[quorlID]?.analytics?.read))
}
