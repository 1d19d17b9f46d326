import type { TmToolRecord } from '../../api/house/directory.ts'
import { areas, type Lock } from '../../api/house/entryTypes.ts'
import { toolRule, writingRules, type WritingRule } from '../../api/tasks/writing.ts'
import type { Database } from '../core/data/database.ts'
import { toolsOf } from '../core/house/tools.ts'
import type { TreeName } from '../core/house/trees.ts'
import { Refusal } from '../core/refusal.ts'

/** What the entries of one list have in common. */
export interface TaskList extends WritingRule {
  /** Its word in the database; a tool's is the task type of the tool. */
  list: string
  /** The state of people who are kept out. */
  lock: Lock
  tree?: TreeName
  /** Ordered by deadline; all others by what is most pressing. */
  byDeadline?: true
  /** Its entries are numbered for those who speak of them on the phone. */
  hasTickets?: true
  tool?: TmToolRecord
}

export const tasksList: TaskList = {
  ...writingRules.TASK,
  list: 'tasks',
  lock: areas.task.lock,
  tree: 'taskCategories',
  byDeadline: true,
}
export const repairsList: TaskList = {
  ...writingRules.REPAIR,
  list: 'repair',
  lock: areas.repair.lock,
  tree: 'repairTypes',
  hasTickets: true,
}
export const guestsList: TaskList = {
  ...writingRules.GUEST,
  list: 'guest',
  lock: areas.guest.lock,
  tree: 'guestTypes',
  hasTickets: true,
}

export const toolList = (tool: TmToolRecord): TaskList => ({
  ...toolRule(tool),
  list: tool.v2_tasks_type,
  lock: areas.tool.lock,
  tool,
  ...(tool.categoryTreeKey && { tree: `tmToolType_${tool.categoryTreeKey}` as const }),
})

const byType = new Map<string, TaskList>(
  Object.entries({
    TASK: tasksList,
    TODO: tasksList,
    WALK: { ...tasksList, ...writingRules.WALK },
    INSPECTION: { ...tasksList, ...writingRules.INSPECTION },
    REPAIR: repairsList,
    GUEST: guestsList,
  }),
)

/** Without a quorl, a tool may be that of any. */
export function listOfType(db: Database, type: string, quorlID?: number): TaskList {
  const tool = byType.has(type) ? undefined : toolsOf(db, quorlID).find(one => one.v2_tasks_type === type)
  const found = byType.get(type) ?? (tool && toolList(tool))
  if (!found) throw new Refusal(400, 'This hotel has no such entries')
  return found
}

/** The lists that every quorl has; all others are those of tools. */
export const houseLists = ['tasks', 'repair', 'guest', 'template']

/** For what is stored already: the quorl may have given up the tool since. */
export const lockOfList = (list: string): Lock =>
  [tasksList, repairsList, guestsList].find(one => one.list === (list === 'template' ? 'tasks' : list))?.lock ??
  areas.tool.lock
