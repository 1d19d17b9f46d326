import type { TmToolRecord } from '../../api/directory.ts'
import { areas, type Lock } from '../../api/entryTypes.ts'
import type { Database } from '../core/database.ts'
import { Refusal } from '../core/refusal.ts'
import type { Action } from '../core/rights.ts'
import { toolsOf } from '../core/tools.ts'
import type { TreeName } from '../core/trees.ts'

/** What the entries of one list have in common. */
export interface TaskList {
  /** Its word in the database; a tool's is the task type of the tool. */
  list: string
  /** The state of people who are kept out. */
  lock: Lock
  /** Where its rights stand. */
  module: string
  createOwn: Action
  createForOthers: Action
  tree?: TreeName
  /** Ordered by deadline; all others by what is most pressing. */
  byDeadline?: true
  /** Its entries are numbered for those who speak of them on the phone. */
  hasTickets?: true
  tool?: TmToolRecord
}

const orders = { createOwn: 'createSelf', createForOthers: 'createOther' } as const

export const tasksList: TaskList = {
  ...orders,
  list: 'tasks',
  lock: areas.task.lock,
  module: 'tasks',
  tree: 'taskCategories',
  byDeadline: true,
}
export const repairsList: TaskList = {
  ...orders,
  list: 'repair',
  lock: areas.repair.lock,
  module: 'repair',
  tree: 'repairTypes',
  hasTickets: true,
}
export const guestsList: TaskList = {
  ...orders,
  list: 'guest',
  lock: areas.guest.lock,
  module: 'guest',
  tree: 'guestTypes',
  hasTickets: true,
}

export const toolList = (tool: TmToolRecord): TaskList => ({
  list: tool.v2_tasks_type,
  lock: areas.tool.lock,
  module: tool.accessedType ?? tool.key,
  tool,
  createOwn: 'write',
  createForOthers: 'write',
  ...(tool.categoryTreeKey && { tree: `tmToolType_${tool.categoryTreeKey}` as const }),
})

const byType = new Map<string, TaskList>(
  Object.entries({
    TASK: tasksList,
    TODO: tasksList,
    WALK: { ...tasksList, module: 'walkthrough', createOwn: 'write', createForOthers: 'write' },
    INSPECTION: { ...tasksList, module: 'inspection', createOwn: 'write', createForOthers: 'write' },
    REPAIR: repairsList,
    GUEST: guestsList,
  }),
)

export function listOfType(db: Database, type: string, quorlID: number): TaskList {
  const tool = byType.has(type) ? undefined : toolsOf(db, quorlID).find(one => one.v2_tasks_type === type)
  const found = byType.get(type) ?? (tool && toolList(tool))
  if (!found) throw new Refusal(400, 'This quorl has no such entries')
  return found
}

/** The lists that every quorl has; all others are those of tools. */
export const houseLists = ['tasks', 'repair', 'guest', 'template']

/** For what is stored already: the quorl may have given up the tool since. */
export const lockOfList = (list: string): Lock =>
  [tasksList, repairsList, guestsList].find(one => one.list === (list === 'template' ? 'tasks' : list))?.lock ??
  areas.tool.lock
