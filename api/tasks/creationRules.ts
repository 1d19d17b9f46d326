import type { QuorlEntry, TmToolRecord } from '../org/directory.ts'
import { areas, type RightsModule } from '../org/entryTypes.ts'
import type { TaskKind } from './tasks.ts'

/** What a user needs to create tasks of a type: a product of the hotel, and rights. */
export interface CreationRule {
  /** Product that a hotel needs for this type. */
  product: string
  /** Module whose rights apply. */
  module: string
  createOwn: 'createSelf' | 'write'
  createForOthers: 'createOther' | 'write'
}

/** Rule for a built-in type, which every hotel can have, unlike the types of custom tools. */
interface StandardRule extends CreationRule {
  module: RightsModule
}

const createRights = { createOwn: 'createSelf', createForOthers: 'createOther' } as const
const writeRight = { createOwn: 'write', createForOthers: 'write' } as const
const task: StandardRule = { product: areas.task.module, module: 'tasks', ...createRights }

/**
 * Rules for the built-in types of tasks, in the order in which users are offered them: things that they notice during
 * the day come first.
 */
export const creationRules: Record<TaskKind, StandardRule> = {
  REPAIR: { product: areas.repair.module, module: 'repair', ...createRights },
  GUEST: { product: areas.guest.module, module: 'guest', ...createRights },
  TASK: task,
  TODO: task,
  WALK: { product: areas.task.module, module: 'walkthrough', ...writeRight },
  INSPECTION: { product: areas.task.module, module: 'inspection', ...writeRight },
}

export const toolRule = (tool: TmToolRecord): CreationRule => ({
  product: tool.productName,
  module: tool.accessedType ?? tool.key,
  ...writeRight,
})

/**
 * Whether entries of this type have a deadline, and can be repeated. Guest requests and entries of custom tools can't.
 */
export const hasDeadline = (type: string) => ['TASK', 'TODO', 'WALK', 'INSPECTION', 'REPAIR'].includes(type)

/** Actions that the user may take in a hotel, by module. */
type Granted = Record<string, Record<string, unknown>>

export function mayCreateTasks(
  products: readonly string[],
  granted: Granted = {},
  { product, module, createOwn, createForOthers }: CreationRule,
): boolean {
  if (!products.includes(product)) return false
  const actions = granted[module] ?? {}
  return Boolean(actions[createOwn] || actions[createForOthers])
}

/** Returns the types of tasks that a user with these rights may create. To-dos are created as tasks. */
export function creatableKinds(
  { products, tmTools = [] }: Pick<QuorlEntry, 'products' | 'tmTools'>,
  granted?: Granted,
) {
  const rules = [
    ...Object.entries(creationRules),
    ...tmTools.map(tool => [tool.v2_tasks_type, toolRule(tool)] as const),
  ]
  const creatableRules = rules.filter(([type, rule]) => type !== 'TODO' && mayCreateTasks(products, granted, rule))
  return creatableRules.map(([type]) => type)
}
