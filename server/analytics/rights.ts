import type { AnalyticsTool } from '../../api/figures/statistics.ts'
import type { RightsTable } from '../../api/rights.ts'
import { visibleQuorls } from '../core/house/directory.ts'
import { rightsTable } from '../core/house/rights.ts'
import { productsOf, toolsOf } from '../core/house/tools.ts'
import { sessionOf, type Asker } from '../core/requests/access.ts'
import { Refusal } from '../core/requests/refusal.ts'

type Granted = RightsTable[string]

const areas: Partial<Record<AnalyticsTool, (granted: Granted) => unknown>> = {
  repairTool: ({ repair }) => repair?.statistic,
  guestRequest: ({ guest }) => guest?.statistic,
  housekeeping: ({ housekeeping: rooms }) => rooms?.readOther ?? rooms?.manage ?? rooms?.administrate,
}

/** What can be analysed in a hotel at all. */
const toolsIn = (asker: Asker, quorlID: number, products: string[]): AnalyticsTool[] => [
  ...['tasks2', 'repairTool', 'guestRequest', 'housekeeping'].filter(one => products.includes(one)),
  ...toolsOf(asker.server.db, quorlID).flatMap(({ key, productName }) => (products.includes(productName) ? key : [])),
  'member',
]

/** The tools whose figures somebody may see, for each hotel in which there are any: by her own rights, or by a cluster. */
export function openFigures(asker: Asker): Map<number, Set<AnalyticsTool>> {
  const { db } = asker.server
  const session = sessionOf(asker)
  const { userID } = session
  const own = visibleQuorls(db, session).open
  const rights = rightsTable(db, userID, own)
  const all = new Map<number, Set<AnalyticsTool>>()
  const open = (quorlID: number, isOpen: (tool: AnalyticsTool) => unknown) => {
    const products = productsOf(db, quorlID)
    if (!products.includes('analytics')) return
    const tools = toolsIn(asker, quorlID, products).filter(isOpen)
    if (tools.length) all.set(quorlID, new Set([...(all.get(quorlID) ?? []), ...tools]))
  }

  for (const quorlID of own) {
    const granted = rights[quorlID] ?? {}
    const byKey = new Map(toolsOf(db, quorlID).map(({ key, accessedType }) => [key, accessedType ?? '']))
    open(
      quorlID,
      tool => granted.analytics?.read ?? areas[tool]?.(granted) ?? granted[byKey.get(tool) ?? '']?.statistic,
    )
  }
  const clusters = db.all<{ quorlID: number; tools: string }>(
    `SELECT quorlID, tools FROM analyticsAreaQuorls JOIN analyticsAreaPeople USING (areaID)
     WHERE userID = ?1 OR groupID IN (SELECT groupID FROM groupMembers WHERE userID = ?1)`,
    userID,
  )
  for (const { quorlID, tools } of clusters) {
    const named = new Set(JSON.parse(tools) as AnalyticsTool[])
    open(quorlID, tool => named.has(tool))
  }
  return all
}

/** Refuses whoever may not see what a tool came to in each of these hotels. */
export function requireFigures(asker: Asker, tool: AnalyticsTool, quorlIDs: number[]) {
  const open = openFigures(asker)
  if (!quorlIDs.every(quorlID => open.get(quorlID)?.has(tool))) {
    throw new Refusal(403, 'You do not have the right to do this')
  }
}
