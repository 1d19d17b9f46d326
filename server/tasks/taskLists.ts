import type { TmToolRecord } from '../../api/org/directory.ts'
import { areas, type Lock } from '../../api/org/entryTypes.ts'
import { toolRule, creationRules, type CreationRule } from '../../api/tasks/creationRules.ts'
import type { Database } from '../core/data/database.ts'
import { toolsOf } from '../core/org/tools.ts'
import type { TreeName } from '../core/org/trees.ts'
import { HttpError } from '../core/httpError.ts'

/** Settings that all entries of a list share. */
export interface TaskList extends CreationRule {
  /** Value of the `list` column; for a tool, its task type. */
  list: string
  /** Membership state that locks a user out of the list. */
  lock: Lock
  tree?: TreeName
  /** Sorted by deadline; other lists are sorted by urgency. */
  byDeadline?: true
  /** Entries have a number, so that staff can refer to them on the phone. */
  hasTickets?: true
  tool?: TmToolRecord
}

export const tasksList: TaskList = {
  ...creationRules.TASK,
  list: 'tasks',
  lock: areas.task.lock,
  tree: 'taskCategories',
  byDeadline: true,
}
export const repairsList: TaskList = {
  ...creationRules.REPAIR,
  list: 'repair',
  lock: areas.repair.lock,
  tree: 'repairTypes',
  hasTickets: true,
}
export const guestsList: TaskList = {
  ...creationRules.GUEST,
  list: 'guest',
  lock: areas.guest.lock,
  tree: 'guestTypes',
  hasTickets: true,
}

/** Returns the list with the entries of a tool. */
export const toolList = (tool: TmToolRecord): TaskList => ({
  ...toolRule(tool),
  list: tool.v2_tasks_type,
  lock: areas.tool.lock,
  tool,
  ...(tool.categoryTreeKey && { tree: `tmToolType_${tool.categoryTreeKey}` as const }),
})

const builtInListsByType = new Map<string, TaskList>(
  Object.entries({
    TASK: tasksList,
    TODO: tasksList,
    WALK: { ...tasksList, ...creationRules.WALK },
    INSPECTION: { ...tasksList, ...creationRules.INSPECTION },
    REPAIR: repairsList,
    GUEST: guestsList,
  }),
)

/** Returns the list for a task type. Without a `quorlID`, the tools of all hotels are searched. */
export function listOfType(db: Database, type: string, quorlID?: number): TaskList {
  const builtInList = builtInListsByType.get(type)
  if (builtInList) return builtInList
  const tool = toolsOf(db, quorlID).find(tool => tool.v2_tasks_type === type)
  if (!tool) throw new HttpError(400, 'This hotel doesn’t have this kind of entry')
  return toolList(tool)
}

/** Lists that exist in every hotel. All others belong to tools. */
export const builtInLists = ['tasks', 'repair', 'guest', 'template']

/** Returns the lock of a stored entry's list, even if the hotel no longer has that tool. */
export function lockOfList(list: string): Lock {
  // Users who are locked out of the tasks can't use templates either.
  const lockedList = list === 'template' ? tasksList.list : list
  const builtInList = [tasksList, repairsList, guestsList].find(builtIn => builtIn.list === lockedList)
  return builtInList?.lock ?? areas.tool.lock
}
