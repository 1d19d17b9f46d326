import { quorls } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import { router } from '@/core/pages/router.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { TemplateKind } from '@api/org/trees.ts'
import { kindOf } from '../taskKinds.ts'
import { isTask } from './taskForm.ts'

// Differences between the forms of the various kinds of tasks.

/** Returns the type of entry that the form's URL asks for. */
export function typeFromUrl({ toolName, type, quorlID }: Partial<Record<string, string>>): string {
  const tool = toolName ? quorls.getTmTools(quorlID)?.[toolName] : undefined
  if (tool) return tool.v2_tasks_type ?? 'TASK'
  // The hotel doesn't have this tool. For an unknown type, the form says that the user may not write here.
  if (toolName) return toolName
  // The path is "/repair/create", for example.
  const [, area = ''] = router.currentRoute.value.path.split('/')
  const typesOfAreas: Record<string, string> = { repair: 'REPAIR', guest: 'GUEST', walk: 'WALK' }
  return type ?? typesOfAreas[area] ?? 'TASK'
}

/** The kind of template for each type of task. Repairs, guest requests and tools have neither templates nor drafts. */
export const templateKinds: Record<string, TemplateKind> = {
  TASK: 'task',
  TODO: 'task',
  WALK: 'walk',
  INSPECTION: 'inspection',
}

const titles: Record<string, () => [create: string, change: string]> = {
  WALK: () => [lang.t('New walkthrough', 'tasks'), lang.t('Edit walkthrough', 'tasks')],
  INSPECTION: () => [lang.t('New inspection', 'tasks'), lang.t('Edit inspection', 'tasks')],
  REPAIR: () => [lang.t('New repair order', 'tasks'), lang.t('Edit repair order', 'tasks')],
  GUEST: () => [lang.t('New guest request', 'tasks'), lang.t('Edit guest request', 'tasks')],
}

export function titlesOf(type: string, quorlID: Id): [create: string, change: string] {
  const { tool } = kindOf(type, quorlID)
  if (!tool) return titles[type]?.() ?? [lang.t('New task', 'tasks'), lang.t('Edit task', 'tasks')]
  const { name, titleDetail = name, titleCreate, titleEdit } = tool
  const named = { '%type': titleDetail }
  return [
    titleCreate || lang.t('New entry: %type', 'tasks', named),
    titleEdit || lang.t('Edit entry: %type', 'tasks', named),
  ]
}

type Rules = Partial<Record<'categoryRequired' | 'locationRequired', unknown>>

/** Returns which fields the hotel requires for entries of this type. */
export function rulesOf(type: string, quorlID: Id): Rules {
  const settingNames: Record<string, string> = { REPAIR: 'repairForm', GUEST: 'guestForm' }
  const settingName = isTask(type) ? 'taskForm' : settingNames[type]
  const quorl = quorls.get()?.[quorlID] as Record<string, unknown> | undefined
  return (quorl?.[settingName ?? ''] as Rules | undefined) ?? {}
}

type Right = [module: string, action: string]
type FormRights = Record<'hide' | 'give', Right>

const rightsForTasks: FormRights = { hide: ['task', 'public'], give: ['tasks', 'createOther'] }
const rightsForReports: Partial<Record<string, FormRights>> = {
  REPAIR: { hide: ['repair', 'private'], give: ['repair', 'createOther'] },
  GUEST: { hide: ['guest', 'private'], give: ['guest', 'createOther'] },
}

function rightsForTool(type: string, quorlID: Id): FormRights {
  const { tool } = kindOf(type, quorlID)
  const module = tool?.accessedType ?? tool?.key ?? ''
  return { hide: [module, 'private'], give: [module, 'write'] }
}

/** Whether the user may hide an entry from uninvolved people (`hide`), or assign it to others (`give`). */
export function hasFormRight(action: 'hide' | 'give', type: string, quorlID: Id): boolean {
  const formRights = isTask(type) ? rightsForTasks : (rightsForReports[type] ?? rightsForTool(type, quorlID))
  return rights.hasAccess(quorlID, ...formRights[action])
}
