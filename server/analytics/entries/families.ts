import type { AnalyticsTool } from '../../../api/analytics/statistics.ts'
import type { Database } from '../../core/data/database.ts'
import { toolsOf } from '../../core/house/tools.ts'
import { guestsList, repairsList, tasksList, toolList, type TaskList } from '../../tasks/kinds.ts'

/** Entries that are counted together. */
export interface Family {
  /** Its name in requests and keys. */
  type: string
  /** Who may see this of a hotel may count them. */
  tool: AnalyticsTool
  list: TaskList
}

const houseFamilies: Family[] = [
  { type: 'REPAIR', tool: 'repairTool', list: repairsList },
  { type: 'GUEST', tool: 'guestRequest', list: guestsList },
  { type: 'TASKS', tool: 'tasks2', list: tasksList },
]

/** Those of a quorl, or of all. */
export const familiesOf = (db: Database, quorlID?: number): Family[] => [
  ...houseFamilies,
  ...toolsOf(db, quorlID).map(tool => ({ type: tool.v2_tasks_type, tool: tool.key, list: toolList(tool) })),
]

export const familyOf = (db: Database, type: string, quorlID?: number): Family | undefined =>
  houseFamilies.find(family => family.type === type) ?? familiesOf(db, quorlID).find(family => family.type === type)
