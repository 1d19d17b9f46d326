import type { TmToolRecord } from '../house/directory.ts'
import { areas, type Lock } from '../house/entryTypes.ts'
import type { AnalyticsTool } from './statistics.ts'

/** A hotel, as far as it decides what can be analysed there. */
interface Place {
  products: string[]
  tmTools?: Pick<TmToolRecord, 'key' | 'productName' | 'accessedType'>[]
}

interface Subject {
  tool: AnalyticsTool
  /** The product that switches it on. */
  product: string
  /** Who is kept out of an area is kept out of its figures. */
  lock: Lock
  /** The module of rights whose "statistic" opens it. */
  module?: string
}

const modules = [areas.task, areas.repair, areas.guest, areas.housekeeping].map(
  ({ module, lock, rights: [rights] }): Subject => ({ tool: module, product: module, lock, module: rights }),
)
const people: Subject = { tool: 'member', product: 'analytics', lock: areas.user.lock }

/** What can be analysed in a hotel by somebody who has these states there. */
function subjectsIn({ products, tmTools = [] }: Place, states: string[]): Subject[] {
  // A hotel may have the statistics of its entries alone.
  const hasAll = products.includes('analytics')
  if (!hasAll && !products.includes('tmStatDiags')) return []
  const own = tmTools.map(({ key, productName, accessedType }): Subject => ({
    tool: key,
    product: productName,
    lock: areas.tool.lock,
    module: accessedType,
  }))
  return [...modules, ...own, people].filter(
    ({ tool, product, lock }) =>
      products.includes(product) && !states.includes(lock) && (hasAll || tool !== areas.housekeeping.module),
  )
}

export const toolsIn = (place: Place, states: string[]): AnalyticsTool[] =>
  subjectsIn(place, states).map(({ tool }) => tool)

/** Those whose figures are open to somebody by what is granted to her in this hotel. */
export function toolsByRight(
  place: Place,
  states: string[],
  granted: Record<string, Record<string, unknown> | undefined> = {},
): AnalyticsTool[] {
  // Whoever is from outside may lead the day's work, without seeing how each colleague has done hers for months.
  const rooms = states.includes('external') ? undefined : granted.housekeeping
  const oversees = rooms?.readOther || rooms?.manage || rooms?.administrate
  return subjectsIn(place, states)
    .filter(
      ({ tool, module = '' }) =>
        granted.analytics?.read || granted[module]?.statistic || (tool === 'housekeeping' && oversees),
    )
    .map(({ tool }) => tool)
}

/** What somebody needs to have the figures of a tool come by themselves. A hotel's own brings its module. */
export function rightToReport(tool: AnalyticsTool, own?: { accessedType?: string } | false) {
  if (tool === people.tool) return { module: 'analytics', action: 'read' } as const
  const module = (own && own.accessedType) || modules.find(one => one.tool === tool)?.module
  return { module: module ?? '', action: 'report' } as const
}
