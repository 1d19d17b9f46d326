import type { AnalyticsTool } from '../../../api/analytics/statistics.ts'
import type { Database } from '../../core/data/database.ts'
import { toolsOf } from '../../core/org/tools.ts'
import { guestsList, repairsList, tasksList, toolList, type TaskList } from '../../tasks/taskLists.ts'

/** A type of entries that are counted together, such as all repairs. */
export interface Family {
  /** Name of the type in requests and in the keys of metrics. */
  type: string
  /** Users need access to the metrics of this tool. */
  tool: AnalyticsTool
  list: TaskList
}

const builtInFamilies: Family[] = [
  { type: 'REPAIR', tool: 'repairTool', list: repairsList },
  { type: 'GUEST', tool: 'guestRequest', list: guestsList },
  { type: 'TASKS', tool: 'tasks2', list: tasksList },
]

/** Returns the families of entries that exist in one hotel, or in all hotels. */
export const familiesOf = (db: Database, quorlID?: number): Family[] => [
  ...builtInFamilies,
  ...toolsOf(db, quorlID).map(tool => ({ type: tool.v2_tasks_type, tool: tool.key, list: toolList(tool) })),
]

export const familyOf = (db: Database, type: string, quorlID?: number): Family | undefined =>
  builtInFamilies.find(family => family.type === type) ?? familiesOf(db, quorlID).find(family => family.type === type)
