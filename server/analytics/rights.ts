import { toolsByRight, toolsIn } from '../../api/analytics/openTools.ts'
import type { AnalyticsTool } from '../../api/analytics/statistics.ts'
import type { Database } from '../core/data/database.ts'
import { openDoors, visibleQuorls } from '../core/house/directory.ts'
import { rightsTable } from '../core/house/rights.ts'
import { sessionOf, type Asker } from '../core/house/access.ts'
import { Refusal } from '../core/refusal.ts'

interface Place {
  ID: number
  products: string
  tmTools: string
  /** Null where she doesn't work. */
  states: string | null
}

/**
 * SQL for a row of "analyticsAreaPeople": whether it names person ?1. The groups of a hotel count only for those who
 * still work there.
 */
export const namesPerson = `(userID = ?1 OR groupID IN (
  SELECT groupID FROM groupMembers JOIN groups ON groups.ID = groupID JOIN memberships USING (quorlID, userID)
  WHERE userID = ?1 AND isActivated != '0'))`

/** What clusters name her for, by hotel. */
function toolsByCluster(db: Database, userID: number): Map<number, Set<AnalyticsTool>> {
  const rows = db.all<{ quorlID: number; tools: string }>(
    `SELECT quorlID, tools FROM analyticsAreaPeople JOIN analyticsAreaQuorls USING (areaID)
     WHERE ${namesPerson}`,
    userID,
  )
  const named = new Map<number, Set<AnalyticsTool>>()
  for (const { quorlID, tools } of rows) {
    named.set(quorlID, new Set([...(named.get(quorlID) ?? []), ...(JSON.parse(tools) as AnalyticsTool[])]))
  }
  return named
}

/**
 * The tools whose figures somebody may see, for each hotel in which there are any: by her own rights there, or by a
 * cluster. With `among`, only these hotels are looked at.
 */
export function openFigures(asker: Asker, among?: number[]): Map<number, Set<AnalyticsTool>> {
  const { db } = asker.server
  const session = sessionOf(asker)
  const { userID } = session
  const named = toolsByCluster(db, userID)
  const places = db.all<Place>(
    `SELECT ID, products, tmTools, states
     FROM quorls LEFT JOIN memberships ON quorlID = ID AND userID = ?1 AND isActivated != '0'
     WHERE (states IS NOT NULL OR ID IN (SELECT value FROM json_each(?2)))
       AND (?3 IS NULL OR ID IN (SELECT value FROM json_each(?3)))`,
    userID,
    JSON.stringify([...named.keys()]),
    among ? JSON.stringify(among) : null,
  )
  const IDs = places.map(({ ID }) => ID)
  const isOpen = new Set(openDoors(db, session, IDs))
  const rights = rightsTable(db, userID, IDs, ['read', 'statistic', 'readOther', 'manage', 'administrate'])

  const all = new Map<number, Set<AnalyticsTool>>()
  for (const { ID, states, ...place } of places) {
    if (!isOpen.has(ID)) continue
    const hotel = { products: JSON.parse(place.products), tmTools: JSON.parse(place.tmTools) }
    const locks = states?.split(',') ?? []
    const own = toolsByRight(hotel, locks, rights[ID])
    const tools = toolsIn(hotel, locks).filter(tool => own.includes(tool) || named.get(ID)?.has(tool))
    if (tools.length) all.set(ID, new Set(tools))
  }
  return all
}

/** Refuses whoever may not see what a tool, or several, came to in each of these hotels. */
export function requireFigures(asker: Asker, tools: AnalyticsTool | AnalyticsTool[], quorlIDs: number[]) {
  const open = openFigures(asker, quorlIDs)
  const isOpen = (quorlID: number) => [tools].flat().every(tool => open.get(quorlID)?.has(tool))
  if (!quorlIDs.every(isOpen)) throw new Refusal(403, 'You are not allowed to do this.')
}

/** The hotels whose figures she may give to others: those in which all of them are open to her by a right of her own. */
export function managedQuorls(asker: Asker): Set<number> {
  const { db } = asker.server
  const session = sessionOf(asker)
  const { open } = visibleQuorls(db, session)
  const rights = rightsTable(db, session.userID, open, ['read'])
  return new Set(open.filter(quorlID => rights[quorlID]?.analytics?.read))
}
