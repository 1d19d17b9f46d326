import { entryType } from '@/core/org/entryTypes.ts'
import { quorls } from '@/core/org/quorls.ts'
import { guestRequestTypes, repairType, taskCategories, type CategoryTree } from '@/core/org/trees.ts'
import type { Section } from '@api/texts/catalog.ts'
import type { Id } from '@api/common.ts'
import type { TmToolRecord } from '@api/org/directory.ts'
import { tmToolType } from '@/core/org/tmToolType.ts'

/** Differences between tasks, repairs, guest requests and custom tools, for pages that serve all of them. */
export interface TaskKind {
  /** Section of the translation catalogs that contains the texts for this kind. */
  section: Extract<Section, 'tasks' | 'repairs' | 'guestRequests' | 'tmTool'>
  /** Tree of the categories of these entries. */
  tree?: CategoryTree
  tool?: TmToolRecord
}

const task: TaskKind = { section: 'tasks', tree: taskCategories }
const repair: TaskKind = { section: 'repairs', tree: repairType }
const guest: TaskKind = { section: 'guestRequests', tree: guestRequestTypes }
const fixedKinds: Record<string, TaskKind> = {
  TASK: task,
  TODO: task,
  WALK: task,
  INSPECTION: task,
  REPAIR: repair,
  GUEST: guest,
}

/** Returns the custom tool that defines a type, either in this hotel or in any. */
const toolOf = (type: string, quorlID?: Id) =>
  Object.values(quorls.getTmTools(quorlID) ?? {}).find(tool => tool.v2_tasks_type === type)

export function kindOf(type: string, quorlID?: Id): TaskKind {
  const fixed = fixedKinds[type]
  if (fixed) return fixed
  const tool = toolOf(type, quorlID) ?? toolOf(type)
  return {
    section: 'tmTool',
    tool,
    tree: tool?.categoryTreeKey ? tmToolType.getSpecialApiForKey(tool.categoryTreeKey) : undefined,
  }
}

/** Returns the route of the list that contains entries of this type. The app goes there after an entry is deleted. */
export const listRoute = (type: string) => entryType(type)?.list ?? '/tasks'
