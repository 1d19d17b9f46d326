import type { TmToolRecord } from '../org/directory.ts'
import { areas, type Lock } from '../org/entryTypes.ts'
import type { AnalyticsTool } from './statistics.ts'

/** Data of a hotel that decides which tools can be analysed there. */
interface AnalysedHotel {
  products: string[]
  tmTools?: Pick<TmToolRecord, 'key' | 'productName' | 'accessedType'>[]
}

interface Subject {
  tool: AnalyticsTool
  /** Product that enables the tool. */
  product: string
  /** Users who are locked out of this area can't see its metrics either. */
  lock: Lock
  /** Module in which the right "statistic" gives access. */
  module?: string
}

const modules = [areas.task, areas.repair, areas.guest, areas.housekeeping].map(
  ({ module, lock, rights: [rights] }): Subject => ({ tool: module, product: module, lock, module: rights }),
)
const staff: Subject = { tool: 'member', product: 'analytics', lock: areas.user.lock }

/** Returns what can be analysed in a hotel by a user with these states there. */
function subjectsIn({ products, tmTools = [] }: AnalysedHotel, states: string[]): Subject[] {
  // Without "analytics", a hotel may still have the statistics of its entries.
  const hasAll = products.includes('analytics')
  if (!hasAll && !products.includes('tmStatDiags')) return []
  const own = tmTools.map(({ key, productName, accessedType }): Subject => ({
    tool: key,
    product: productName,
    lock: areas.tool.lock,
    module: accessedType,
  }))
  return [...modules, ...own, staff].filter(
    ({ tool, product, lock }) =>
      products.includes(product) && !states.includes(lock) && (hasAll || tool !== areas.housekeeping.module),
  )
}

export const analysableTools = (place: AnalysedHotel, states: string[]): AnalyticsTool[] =>
  subjectsIn(place, states).map(({ tool }) => tool)

/** Returns the tools whose metrics the user may see, by the rights granted in this hotel. */
export function permittedTools(
  place: AnalysedHotel,
  states: string[],
  granted: Record<string, Record<string, unknown> | undefined> = {},
): AnalyticsTool[] {
  // External users may supervise the day's work, but not see the performance of each colleague over months.
  const rooms = states.includes('external') ? undefined : granted.housekeeping
  const oversees = rooms?.readOther || rooms?.manage || rooms?.administrate
  return subjectsIn(place, states)
    .filter(
      ({ tool, module = '' }) =>
        granted.analytics?.read || granted[module]?.statistic || (tool === 'housekeeping' && oversees),
    )
    .map(({ tool }) => tool)
}

/** Returns the right needed to schedule reports about a tool. Custom tools have their own module of rights. */
export function rightToReport(tool: AnalyticsTool, own?: { accessedType?: string } | false) {
  if (tool === staff.tool) return { module: 'analytics', action: 'read' } as const
  const module = (own && own.accessedType) || modules.find(one => one.tool === tool)?.module
  return { module: module ?? '', action: 'report' } as const
}
