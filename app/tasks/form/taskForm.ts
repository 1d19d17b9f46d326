import type { TagInputItem } from '@/core/people/recipients.ts'
import { toDate } from '@/core/time/dateTexts.ts'
import type { EntryFormKind, OccurrenceRef } from '@/entries/form/entryFormKind.ts'
import { adjustToDeadline, defaultRepeat, type RepeatValues } from '@/entries/repeats/repeatRule.ts'
import type { Checklist } from '@api/tasks/checklists.ts'
import type { NotificationFlag, TaskEvent, TaskPriority } from '@api/tasks/tasks.ts'
import type { FinishType } from '@api/tasks/taskStates.ts'
import type { DayAnswer } from '../occurrenceEntries.ts'

export type TaskFormKind = EntryFormKind<TaskForm, TaskEvent, DayAnswer<TaskEvent>, OccurrenceRef>

/** Values of the form for tasks, repairs, guest requests and tool entries. */
export interface TaskForm {
  headline: string
  /** HTML. */
  body: string
  category: TagInputItem[]
  location: TagInputItem[]
  tags: TagInputItem[]
  recipientList: TagInputItem[]
  /** Whether everybody in the hotel is a recipient. */
  toAll: boolean
  observers: TagInputItem[]
  /** Whether everybody may read the task. Null until the author decides. */
  public: boolean | null
  /**
   * Whether one or all recipients have to finish the task. Null until the user decides, which is only necessary if
   * there are several.
   */
  taskType: FinishType | null
  needsAcception: boolean
  needsEval: boolean
  needsResult: boolean
  recipientEdit: boolean
  privateResult: boolean
  priority: TaskPriority
  /** Unix seconds. */
  deadline: number | null
  repeat: RepeatValues
  /** Minutes before the deadline, or "no". */
  remindRecipients: string
  remindCreater: string
  /** The form has no input for this value. It is sent back as it was loaded. */
  remindSubscriber?: string
  /** Minutes until an unfinished task is escalated, or "no". "keep" leaves the value of an edited entry as it is. */
  escalationTime: string
  escalationType: 'createTime' | 'deadline'
  notificationConfig: Record<NotificationFlag, boolean>
  sendCreateNotification: boolean
  includeInAnalytics: boolean
  newCreater: TagInputItem[]
  checklist?: Checklist
  /** Whether existing answers are kept when the checklist has changed. */
  keepsAnswers: boolean
  /** Additional fields of a tool, or of a repair's data type. */
  [extra: ExtraName]: unknown
}

/**
 * Name of an additional field in the form, such as a tool's own. The prefix distinguishes it from other fields with the
 * same name.
 */
export type ExtraName = `extra ${string}`
export const extraName = (name: string): ExtraName => `extra ${name}`
export const isExtra = (name: string): name is ExtraName => name.startsWith('extra ')

export const defaultNotifications: TaskForm['notificationConfig'] = {
  commentCreater: true,
  commentSubscriber: true,
  commentRecipient: true,
  stateChangeCreater: true,
  stateChangeSubscriber: true,
  stateChangeRecipient: true,
  escalationCreater: true,
  escalationSubscriber: true,
  escalationRecipient: true,
  // Authors are not notified of their own new entries.
  createCreater: false,
  createSubscriber: true,
  createRecipient: true,
}

/** Returns tomorrow at 9:00 in Unix seconds. */
export function defaultDeadline(now = new Date()): number {
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, 9).getTime() / 1000
}

/** Returns the values of an empty form. Unless the user changes that, the task is due tomorrow. */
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
  deadline: defaultDeadline(now),
  repeat: adjustToDeadline(defaultRepeat(), defaultDeadline(now)),
  remindRecipients: '0',
  remindCreater: '0',
  escalationTime: 'no',
  escalationType: 'deadline',
  notificationConfig: { ...defaultNotifications },
  sendCreateNotification: true,
  includeInAnalytics: false,
  newCreater: [],
  keepsAnswers: true,
})

interface DefaultDeadline {
  /** The default that the form was filled with. */
  previousDefault: number
  /** Whether the user has begun to fill in the form. */
  isBegun: boolean
}

/**
 * Returns the current default deadline and its repeat rule, if they should replace those of a new entry whose form was
 * opened on an earlier day.
 */
export function renewedDeadline(
  { deadline, repeat }: TaskForm,
  { previousDefault, isBegun }: DefaultDeadline,
  now = new Date(),
): { deadline: number; repeat: RepeatValues } | undefined {
  const wasSelectedByUser = deadline !== previousDefault
  // A series keeps its first date, since it has days of its own.
  if (wasSelectedByUser || repeat.useRepeats) return undefined
  // Once the user has begun to fill in the form, the deadline stays until it is over.
  const isOver = toDate(previousDefault)! <= now
  if (isBegun && !isOver) return undefined

  const currentDefault = defaultDeadline(now)
  if (currentDefault === previousDefault) return undefined
  return { deadline: currentDefault, repeat: newTaskForm(now).repeat }
}

export const isTask = (type: string) => ['TASK', 'TODO', 'WALK', 'INSPECTION'].includes(type)

/** Whether entries of this type consist of a checklist, as walks and inspections do. Both always have a deadline. */
export const needsChecklist = (type: string) => type === 'WALK' || type === 'INSPECTION'

/**
 * Whether the task has several recipients, or a group. The author then has to choose whether one or all of them do it.
 */
export const isForSeveral = ({ toAll, recipientList }: Pick<TaskForm, 'toAll' | 'recipientList'>) =>
  toAll || recipientList.length > 1 || recipientList[0]?.type === 'group'
