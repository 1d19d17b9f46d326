import { quorls } from '@/core/house/quorls.ts'
import { rights } from '@/core/house/rights.ts'
import { router } from '@/core/pages/router.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { TemplateKind } from '@api/house/trees.ts'
import { kindOf } from '../taskKinds.ts'
import { isTask } from './taskForm.ts'

// In what the kinds of the family differ in their form.

/** Which kind the address of the form asks for. */
export function typeGiven({ toolName, type, quorlID }: Partial<Record<string, string>>): string {
  const tool = toolName && quorls.getTmTools(quorlID)?.[toolName]
  const [, area] = router.currentRoute.value.path.split('/')
  const ofArea = { repair: 'REPAIR', guest: 'GUEST', walk: 'WALK' }[area ?? '']
  return (tool ? tool.v2_tasks_type : (type ?? ofArea)) ?? 'TASK'
}

/** Repairs, guest requests and tools have neither templates nor drafts. */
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
  return [titleCreate || lang.t('%type: new', 'tasks', named), titleEdit || lang.t('%type: edit', 'tasks', named)]
}

type Right = [module: string, action: string]

const ofTasks: Record<'hide' | 'give', Right> = { hide: ['task', 'public'], give: ['tasks', 'createOther'] }
const ofOthers: Partial<Record<string, typeof ofTasks>> = {
  REPAIR: { hide: ['repair', 'private'], give: ['repair', 'createOther'] },
  GUEST: { hide: ['guest', 'private'], give: ['guest', 'createOther'] },
}

/** Whether she may hide an entry from those who have nothing to do with it, or give it to others. */
export function mayInForm(action: 'hide' | 'give', type: string, quorlID: Id): boolean {
  const { tool } = kindOf(type, quorlID)
  const module = tool?.accessedType ?? tool?.key ?? ''
  const ofTool: typeof ofTasks = { hide: [module, 'private'], give: [module, 'write'] }
  const known = isTask(type) ? ofTasks : (ofOthers[type] ?? ofTool)
  return rights.hasAccess(quorlID, ...known[action])
}
