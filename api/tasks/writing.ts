import type { QuorlEntry, TmToolRecord } from '../house/directory.ts'
import { areas, type RightsModule } from '../house/entryTypes.ts'
import type { TaskKind } from './tasks.ts'

/** What it takes to write entries of a kind. */
export interface WritingRule {
  /** The product by which a quorl has them. */
  product: string
  /** Where the rights stand. */
  module: string
  createOwn: 'createSelf' | 'write'
  createForOthers: 'createOther' | 'write'
}

/** That of a kind which every quorl can have. */
interface HouseRule extends WritingRule {
  module: RightsModule
}

const orders = { createOwn: 'createSelf', createForOthers: 'createOther' } as const
const all = { createOwn: 'write', createForOthers: 'write' } as const
const task: HouseRule = { product: areas.task.module, module: 'tasks', ...orders }

/** What somebody has just seen and wants to pass on comes first. */
export const writingRules: Record<TaskKind, HouseRule> = {
  REPAIR: { product: areas.repair.module, module: 'repair', ...orders },
  GUEST: { product: areas.guest.module, module: 'guest', ...orders },
  TASK: task,
  TODO: task,
  WALK: { product: areas.task.module, module: 'walkthrough', ...all },
  INSPECTION: { product: areas.task.module, module: 'inspection', ...all },
}

export const toolRule = (tool: TmToolRecord): WritingRule => ({
  product: tool.productName,
  module: tool.accessedType ?? tool.key,
  ...all,
})

/** Guest requests and the entries of tools have neither a deadline nor days. */
export const hasDeadline = (type: string) => ['TASK', 'TODO', 'WALK', 'INSPECTION', 'REPAIR'].includes(type)

/** What somebody may do in a quorl, by module and action. */
type Granted = Record<string, Record<string, unknown>>

export const mayWrite = (
  products: readonly string[],
  granted: Granted = {},
  { product, module, createOwn, createForOthers }: WritingRule,
): boolean => products.includes(product) && Boolean(granted[module]?.[createOwn] || granted[module]?.[createForOthers])

/** The kinds of entries that somebody with these rights in a quorl may write there. A to-do is written as a task. */
export function writableKinds({ products, tmTools = [] }: Pick<QuorlEntry, 'products' | 'tmTools'>, granted?: Granted) {
  const rules = [...Object.entries(writingRules), ...tmTools.map(tool => [tool.v2_tasks_type, toolRule(tool)] as const)]
  return rules.flatMap(([type, rule]) => (type !== 'TODO' && mayWrite(products, granted, rule) ? type : []))
}
