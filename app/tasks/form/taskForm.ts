import type { TagInputItem } from '@/core/people/recipients.ts'
import { daysFollowDeadline, noRepeat, type RepeatChoice } from '@/entries/repeats/repeatRule.ts'
import type { Checklist } from '@api/tasks/checklists.ts'
import type { NotificationFlag, TaskPriority } from '@api/tasks/tasks.ts'
import type { FinishType } from '@api/tasks/taskStates.ts'

/** What the form of a task, repair, guest request or tool entry holds. */
export interface TaskForm {
  headline: string
  /** Markup. */
  body: string
  category: TagInputItem[]
  location: TagInputItem[]
  tags: TagInputItem[]
  recipientList: TagInputItem[]
  /** Everybody in the hotel gets it. */
  toAll: boolean
  observers: TagInputItem[]
  /** Whether everybody may read it; nothing until somebody has decided. */
  public: boolean | null
  /** Nothing until somebody has decided, which matters only for several people. */
  taskType: FinishType | null
  needsAcception: boolean
  needsEval: boolean
  needsResult: boolean
  recipientEdit: boolean
  privateResult: boolean
  priority: TaskPriority
  /** Unix seconds. */
  deadline: number | null
  repeat: RepeatChoice
  /** "no" or minutes before the deadline. */
  remindRecipients: string
  remindCreater: string
  /** Comes along with entries from elsewhere. */
  remindSubscriber?: string
  /** "no" or minutes; for what is changed also "keep". */
  escalationTime: string
  escalationType: 'createTime' | 'deadline'
  notificationConfig: Record<NotificationFlag, boolean>
  sendCreateNotification: boolean
  includeInAnalytics: boolean
  newCreater: TagInputItem[]
  checklist?: Checklist
  /** The answers that were given already count for the changed list, too. */
  keepsAnswers: boolean
  /** Those that a tool or a repair's data type brings along. */
  [extra: ExtraName]: unknown
}

/** Their names may be those of other fields, too. */
export type ExtraName = `extra ${string}`
export const extraName = (name: string): ExtraName => `extra ${name}`
export const isExtra = (name: string): name is ExtraName => name.startsWith('extra ')

export const usualNotifications: TaskForm['notificationConfig'] = {
  commentCreater: true,
  commentSubscriber: true,
  commentRecipient: true,
  stateChangeCreater: true,
  stateChangeSubscriber: true,
  stateChangeRecipient: true,
  escalationCreater: true,
  escalationSubscriber: true,
  escalationRecipient: true,
  // Whoever writes it knows that it is there.
  createCreater: false,
  createSubscriber: true,
  createRecipient: true,
}

/** Tomorrow at nine. */
export function usualDeadline(now = new Date()): number {
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, 9).getTime() / 1000
}

export const newTaskForm = (now = new Date()): TaskForm => ({
  headline: '',
  body: '',
  category: [],
  location: [],
  tags: [],
  recipientList: [],
  toAll: false,
  observers: [],
  public: null,
  taskType: null,
  needsAcception: false,
  needsEval: false,
  needsResult: false,
  recipientEdit: false,
  privateResult: false,
  priority: 'normal',
  deadline: usualDeadline(now),
  repeat: daysFollowDeadline(noRepeat(), usualDeadline(now)),
  remindRecipients: '0',
  remindCreater: '0',
  escalationTime: 'no',
  escalationType: 'deadline',
  notificationConfig: { ...usualNotifications },
  sendCreateNotification: true,
  includeInAnalytics: false,
  newCreater: [],
  keepsAnswers: true,
})

export const isTask = (type: string) => ['TASK', 'TODO', 'WALK', 'INSPECTION'].includes(type)

/** Walks and inspections are nothing but their checklist, and always have a date. */
export const isRound = (type: string) => type === 'WALK' || type === 'INSPECTION'

/** Several people, or a group: then somebody has to say who of them does it. */
export const isForSeveral = ({ toAll, recipientList }: Pick<TaskForm, 'toAll' | 'recipientList'>) =>
  toAll || recipientList.length > 1 || recipientList[0]?.type === 'group'
