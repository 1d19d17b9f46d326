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

const builtInSubjects = [areas.task, areas.repair, areas.guest, areas.housekeeping].map(
  ({ module, lock, rights: [rightsModule] }): Subject => ({
    tool: module,
    product: module,
    lock,
    module: rightsModule,
  }),
)
const staff: Subject = { tool: 'member', product: 'analytics', lock: areas.user.lock }

/** Returns what can be analysed in a hotel by a user with these states there. */
function subjectsIn({ products, tmTools = [] }: AnalysedHotel, states: string[]): Subject[] {
  // Without "analytics", a hotel may still have the statistics of its entries, which don't include rooms.
  const hasAnalytics = products.includes('analytics')
  if (!hasAnalytics && !products.includes('tmStatDiags')) return []
  const customSubjects = tmTools.map(({ key, productName, accessedType }): Subject => ({
    tool: key,
    product: productName,
    lock: areas.tool.lock,
    module: accessedType,
  }))
  return [...builtInSubjects, ...customSubjects, staff].filter(({ tool, product, lock }) => {
    if (!hasAnalytics && tool === areas.housekeeping.module) return false
    return products.includes(product) && !states.includes(lock)
  })
}

/** Returns the tools that can be analysed in a hotel, as far as the user isn't locked out of them. */
export const analysableTools = (hotel: AnalysedHotel, states: string[]): AnalyticsTool[] =>
  subjectsIn(hotel, states).map(({ tool }) => tool)

/** Returns the tools whose metrics the user may see, by the rights granted in this hotel. */
export function permittedTools(
  hotel: AnalysedHotel,
  states: string[],
  granted: Record<string, Record<string, unknown> | undefined> = {},
): AnalyticsTool[] {
  // External users may supervise the day's work, but not see the performance of each colleague over months.
  const roomRights = states.includes('external') ? undefined : granted.housekeeping
  const supervisesRooms = roomRights?.readOther || roomRights?.manage || roomRights?.administrate
  const permittedSubjects = subjectsIn(hotel, states).filter(({ tool, module = '' }) => {
    if (granted.analytics?.read || granted[module]?.statistic) return true
    return tool === 'housekeeping' && supervisesRooms
  })
  return permittedSubjects.map(({ tool }) => tool)
}

/** Returns the right needed to schedule reports about a tool. Custom tools have their own module of rights. */
export function rightToReport(tool: AnalyticsTool, customTool?: { accessedType?: string } | false) {
  if (tool === staff.tool) return { module: 'analytics', action: 'read' } as const
  const customModule = customTool ? customTool.accessedType : undefined
  const module = customModule || builtInSubjects.find(subject => subject.tool === tool)?.module
  return { module: module ?? '', action: 'report' } as const
}
