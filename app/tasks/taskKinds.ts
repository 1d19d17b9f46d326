import { entryType } from '@/core/house/entryTypes.ts'
import { quorls } from '@/core/house/quorls.ts'
import { guestRequestTypes, repairType, taskCategories, type TreeQuestions } from '@/core/house/trees.ts'
import type { Section } from '@api/texts/catalog.ts'
import type { Id } from '@api/common.ts'
import type { TmToolRecord } from '@api/house/directory.ts'
import { tmToolType } from '@/core/house/tmToolType.ts'

/** In what the kinds of the family differ wherever one screen serves them all. */
export interface TaskKind {
  /** The section of its texts. */
  section: Extract<Section, 'tasks' | 'repairs' | 'guestRequests' | 'tmTool'>
  /** Where its categories are. */
  tree?: TreeQuestions
  tool?: TmToolRecord
}

const task: TaskKind = { section: 'tasks', tree: taskCategories }
const repair: TaskKind = { section: 'repairs', tree: repairType }
const guest: TaskKind = { section: 'guestRequests', tree: guestRequestTypes }
const known: Record<string, TaskKind> = {
  TASK: task,
  TODO: task,
  WALK: task,
  INSPECTION: task,
  REPAIR: repair,
  GUEST: guest,
}

/** Of a task type that isn't one of the fixed ones: the tool that some quorl, or this one, defines. */
const toolOf = (type: string, quorlID?: Id) =>
  Object.values(quorls.getTmTools(quorlID) ?? {}).find(tool => tool.v2_tasks_type === type)

export function kindOf(type: string, quorlID?: Id): TaskKind {
  const fixed = known[type]
  if (fixed) return fixed
  const tool = toolOf(type, quorlID) ?? toolOf(type)
  return {
    section: 'tmTool',
    tool,
    tree: tool?.categoryTreeKey ? tmToolType.getSpecialApiForKey(tool.categoryTreeKey) : undefined,
  }
}

/** The route of its list, for whoever leaves an entry that is gone. */
export const listOf = (type: string) => entryType(type)?.list ?? '/tasks'
