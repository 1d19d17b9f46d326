import type { AnalyticsTool } from '../../../api/figures/statistics.ts'
import type { Database } from '../../core/data/database.ts'
import { toolsOf } from '../../core/house/tools.ts'
import { guestsList, repairsList, tasksList } from '../../tasks/kinds.ts'

/** Entries that are counted together. */
export interface Family {
  /** Its name in requests and keys. */
  type: string
  /** Who may see this of a hotel may count them. */
  tool: AnalyticsTool
  /** The list in which they stand. */
  list: string
}

const houseFamilies: Family[] = [
  { type: 'REPAIR', tool: 'repairTool', list: repairsList.list },
  { type: 'GUEST', tool: 'guestRequest', list: guestsList.list },
  { type: 'TASKS', tool: 'tasks2', list: tasksList.list },
]

/** Those of a quorl, or of all. */
export const familiesOf = (db: Database, quorlID?: number): Family[] => [
  ...houseFamilies,
  ...toolsOf(db, quorlID).map(({ v2_tasks_type: type, key }) => ({ type, tool: key, list: type })),
]

export const familyOf = (db: Database, type: string): Family | undefined =>
  houseFamilies.find(family => family.type === type) ?? familiesOf(db).find(family => family.type === type)
