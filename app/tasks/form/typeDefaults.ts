import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { membership } from '@/core/people/membership.ts'
import { people } from '@/core/people/people.ts'
import { quorls } from '@/core/org/quorls.ts'
import { recipientItems, type TagInputItem } from '@/core/people/recipients.ts'
import type { Id, RecipientsJson } from '@api/common.ts'
import { inheritedValue, setsField } from '@api/org/inheritance.ts'
import type { NotificationFlag, TaskPriority } from '@api/tasks/tasks.ts'
import type { FinishType } from '@api/tasks/taskStates.ts'
import type { CategoryTree } from '@/core/org/trees.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { defaultNotifications, type TaskForm } from './taskForm.ts'

type Path = CategoryTreeNode[]

interface TypeConfig {
  needsAcception?: unknown
  recipientEdit?: unknown
  needsEvaluation?: unknown
  needsResult?: unknown
  finishType?: unknown
}

/** Returns the nodes from the hotel's root down to a category, or only the root if there is no such category. */
export function typePath(tree: CategoryTree | undefined, quorlID: Id, categoryID?: Id | null): Path {
  const root = tree?.get(quorlID)
  const path = categoryID ? tree?.getPath(categoryID) : undefined
  if (path) return path
  return root ? [root] : []
}

const finishTypes: Record<string, FinishType> = { 0: 'all', 1: 'one', 2: 'coop' }

/** Returns the options that a type of repair, guest request or tool entry sets, and defaults for the rest. */
export function typeOptions(path: Path) {
  const config = inheritedValue<TypeConfig>(path, 'config') ?? {}
  const escalation = inheritedValue<Partial<TaskForm>>(path, 'escalationTimes') ?? {}
  const isPublic = inheritedValue<unknown>(path, 'isPublic')
  return {
    needsEval: hasValue(config.needsEvaluation),
    needsResult: hasValue(config.needsResult),
    recipientEdit: hasValue(config.recipientEdit),
    taskType: finishTypes[String(config.finishType ?? 1)] ?? 'one',
    sendCreateNotification: (inheritedValue(path, 'notificationType') ?? 'RECIPIENTS') === 'RECIPIENTS',
    priority: inheritedValue<TaskPriority>(path, 'priority') ?? 'normal',
    public: isPublic === undefined ? null : hasValue(isPublic),
    escalationTime: String(escalation.escalationTime ?? 'no'),
    escalationType: escalation.escalationType ?? 'createTime',
    notificationConfig: notificationsOfType(path),
  } satisfies Partial<TaskForm>
}

/** Returns who is notified of which events. The type lists only the notifications that are switched on. */
function notificationsOfType(path: Path): TaskForm['notificationConfig'] {
  const activeFlags = inheritedValue<NotificationFlag[]>(path, 'notificationConfig')
  if (!activeFlags) return { ...defaultNotifications }
  const allFlags = Object.keys(defaultNotifications) as NotificationFlag[]
  const config = allFlags.map(flag => [flag, activeFlags.includes(flag)])
  return Object.fromEntries(config) as TaskForm['notificationConfig']
}

/**
 * Whether a recipient has to accept the entry before working on it. If only one of several recipients does the work,
 * the others want to know who. Types of entries can require it from a single recipient, too; tasks have no types.
 */
export function needsAcceptance(
  path: Path | undefined,
  taskType: TaskForm['taskType'],
  isForSeveral: boolean,
): boolean {
  if (taskType !== 'one') return false
  if (!path) return isForSeveral
  const { needsAcception = 1 } = inheritedValue<TypeConfig>(path, 'config') ?? {}
  return hasValue(needsAcception) || isForSeveral
}

function isActive({ type, ID = '' }: TagInputItem, quorlID?: Id): boolean {
  if (type === 'group') return membership.hasMembers(ID!)
  // Users whom this device doesn't know count as active.
  return people.isActive(quorls.getUser(ID!, quorlID) ?? { isActivated: '1' })
}

/**
 * Returns the default people of a type, as far as they are active. If all have left, those of the parent type are used.
 * If there are none either, the author has to choose somebody.
 */
export function peopleOfType(
  path: Path,
  field: 'defaultRecipients' | 'defaultObservers' | 'dispatcher',
): TagInputItem[] {
  const index = path.findLastIndex(node => setsField(field, node[field]))
  if (index < 0) return []
  const { [field]: recipients, quorlID } = path[index]!
  const activePeople = recipientItems(recipients as RecipientsJson).filter(item => isActive(item, quorlID))
  // An entry can do without a dispatcher, so don't look for one in the parent types.
  if (activePeople.length || field === 'dispatcher') return activePeople
  return peopleOfType(path.slice(0, index), field)
}

/** Adds the default people of the type if the template names none. */
export function peopleOfTemplate({ toAll, recipientList, observers }: TaskForm, path: Path): Partial<TaskForm> {
  return {
    recipientList: toAll || recipientList.length ? recipientList : peopleOfType(path, 'defaultRecipients'),
    observers: observers.length ? observers : peopleOfType(path, 'defaultObservers'),
  }
}

const shortNameOf = (item: TagInputItem) => ('shortName' in item && item.shortName) || item.name

/** Returns the default title of an entry from its category and location, such as "Taps · Room 214". */
export function autoTitle(type: string, category: TagInputItem[], location: TagInputItem[]): string {
  const categoryName = category[0] ? shortNameOf(category[0]).replace('>', '|') : ''
  const locationName = location[0] ? shortNameOf(location[0]) : ''
  if (categoryName && locationName) return `${categoryName} · ${locationName}`
  if (categoryName || !locationName) return categoryName
  return type === 'GUEST' ? `${lang.t('Guest request', 'guestRequests')} · ${locationName}` : locationName
}
