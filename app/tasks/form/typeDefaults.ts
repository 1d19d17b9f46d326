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

const finishTypes: Record<string, FinishType> = { 0: 'all', 1: 'one', 2: 'coop' }

/** Returns the options that a type of repair, guest request or tool entry sets, and defaults for the rest. */
export function typeOptions(path: Path) {
  const config = inheritedValue<TypeConfig>(path, 'config') ?? {}
  const escalation = inheritedValue<Partial<TaskForm>>(path, 'escalationTimes') ?? {}
  const flags = inheritedValue<NotificationFlag[]>(path, 'notificationConfig')
  const isPublic = inheritedValue<unknown>(path, 'isPublic')
  const isHeard = (flag: string) => flags?.includes(flag as NotificationFlag) ?? true
  const notificationConfig = Object.fromEntries(Object.keys(defaultNotifications).map(flag => [flag, isHeard(flag)]))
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
    notificationConfig: flags ? (notificationConfig as TaskForm['notificationConfig']) : { ...defaultNotifications },
  } satisfies Partial<TaskForm>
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

const isActive = ({ type, ID = '' }: TagInputItem, quorlID?: Id) =>
  type === 'group' ? membership.hasMembers(ID!) : people.isActive(quorls.getUser(ID!, quorlID) ?? { isActivated: '1' })

/**
 * Returns the default people of a type, as far as they are active. If all have left, those of the parent type are used.
 * If there are none either, the author has to choose somebody.
 */
export function peopleOfType(
  path: Path,
  field: 'defaultRecipients' | 'defaultObservers' | 'dispatcher',
): TagInputItem[] {
  const at = path.findLastIndex(node => setsField(field, node[field]))
  if (at < 0) return []
  const { [field]: named, quorlID } = path[at]!
  const here = recipientItems(named as RecipientsJson).filter(item => isActive(item, quorlID))
  return here.length || field === 'dispatcher' ? here : peopleOfType(path.slice(0, at), field)
}

/** Adds the default people of the type if the template names none. */
export function peopleOfTemplate({ toAll, recipientList, observers }: TaskForm, path: Path): Partial<TaskForm> {
  return {
    recipientList: toAll || recipientList.length ? recipientList : peopleOfType(path, 'defaultRecipients'),
    observers: observers.length ? observers : peopleOfType(path, 'defaultObservers'),
  }
}

const shortName = (item: TagInputItem) => ('shortName' in item && item.shortName) || item.name

/** Returns the default title of an entry from its category and location, such as "Taps · Room 214". */
export function autoTitle(type: string, category: TagInputItem[], location: TagInputItem[]): string {
  const [kind] = category.map(item => shortName(item).replace('>', '|'))
  const [place] = location.map(shortName)
  if (kind && place) return `${kind} · ${place}`
  if (kind || !place) return kind ?? ''
  return type === 'GUEST' ? `${lang.t('Guest request', 'guestRequests')} · ${place}` : place
}
