import type { AttachmentRecord } from '../entries/attachments.ts'
import type { ChecklistMeta, QuestResponse } from './checklists.ts'
import type { CommentPool } from '../entries/comments.ts'
import type { Answer, Flag, Id, RecipientsJson } from '../common.ts'
import type { RepeatRule } from '../time/repeats.ts'
import type { ActionBox, ActionFieldValue, TaskActions } from './taskActions.ts'
import type { FinishType, RecipientState, TaskState } from './taskStates.ts'
import type { RoomStates } from '../roomStates.ts'

/** Custom tools have their own types, in addition to these. */
export type TaskKind = 'TASK' | 'TODO' | 'REPAIR' | 'GUEST' | 'WALK' | 'INSPECTION'

export type TaskPriority = 'low' | 'normal' | 'high' | 'max'

export interface TaskRecipient {
  recipientID: Id
  stateString: RecipientState
  since?: number
}

/** A status change of a task. */
export interface TaskHistoryRow {
  /** ID of the recipient whose status has changed. "0" or null if the status of the whole task has changed. */
  userID: Id | null
  createrID: Id
  result?: string
  /** Why a repair was put on hold, as HTML. */
  reason?: string
  /** Files that belong to the result. */
  attachements?: AttachmentRecord[]
  createTime: number
  /** The status action, and the resulting state. */
  action?: string
  stateString?: TaskState
}

/** Role of a user in a task. A subscriber observes the task, an ignorer has muted it. */
export type TaskRole = 'CREATER' | 'RECIPIENT' | 'SUBSCRIBER' | 'DISPATCHER' | 'IGNORER'

/** One occurrence of a task. Without `dayID`, it is a to-do. */
export interface TaskEvent {
  taskID: Id
  dayID?: Id
  /** Identifies the occurrence in notifications and activities. */
  eventID: Id
  /** A `TaskKind`, or the type of a custom tool. */
  type: string
  quorlID: Id
  title: string
  /** HTML. */
  text: string
  stateString: TaskState
  /** Type of a `ParkingState`, if the repair is on hold. */
  secondaryState?: string
  priority?: TaskPriority
  /** Unix seconds, or 0 without a deadline. */
  deadline: number
  createTime: number
  createrID: Id
  categoryID?: Id
  /** Name of the category, for users whose app doesn't have its tree. */
  catName?: string
  /** Free text, instead of a category or in addition to it. */
  catExtra?: string
  locationID?: Id
  locName?: string
  locExtra?: string
  /** Status of the room in which the task has to be done. Missing for completed tasks. */
  housekeeping?: RoomStates
  ticket?: string
  tags?: string[]
  options: {
    finishType: FinishType
    needsAcception?: boolean
    needsEvaluation?: boolean
    needsResult?: boolean
    recipientEdit?: boolean
    privateResult?: boolean
    /** "NONE" if nobody is notified when the task is created. */
    notificationType?: string
  }
  recipients: TaskRecipient[]
  /** The users' roles in the task, by user ID. */
  roles: Record<string, TaskRole[]>
  rights: {
    edit: boolean
    comment: boolean
    delete?: boolean
    /** Whether the user may put a repair on hold and resume it. */
    park?: boolean
  }
  actions?: TaskActions
  /** The users and groups that were selected as recipients. `recipients` contains every single user instead. */
  realRecipients: RecipientsJson
  observers: RecipientsJson
  history: TaskHistoryRow[]
  repeat?: RepeatRule
  /** Other occurrences of the task. */
  repeats?: RepeatRef[]
  taskGroupID?: Id
  clMeta?: ChecklistMeta
  /** Only for a single task, not in lists. */
  clResponses?: QuestResponse[]
  attachements: AttachmentRecord[]
  attachementPoolID?: Id
  commentPool?: CommentPool
  commentCount?: number
  previousReadTime?: number
  stateDistribution?: Partial<Record<TaskState, number>>
  dispatcher?: RecipientsJson
  dataTypeID?: Id
  customFieldPoolID?: Id
  detailMeta?: { parkingReason?: string; escalationType?: string; escalationTime?: number | string }
  includeInAnalytics?: boolean
  isPublic?: Flag
  templateID?: Id
  boxes?: ActionBox[]
  /** Values of a custom tool's fields, by the name of the field. Values of type "tree" are JSON strings. */
  additionalFields?: Record<string, unknown>
  notificationConfig?: Partial<Record<NotificationFlag, boolean>>
  reminder?: Partial<Record<'CREATER' | 'RECIPIENTS' | 'SUBSCRIBER', string>>
  escalationType?: string
  /** Unix seconds when the escalation is due. */
  escalationTime?: number
  isTemplate?: boolean
  isDraft?: boolean
}

export interface RepeatRef {
  taskID: Id
  dayID: Id
  deadline: number
  stateString: TaskState
  /**
   * Whether somebody has already started this later occurrence. If so, it remains when the user deletes an earlier
   * occurrence with all later ones.
   */
  staysAlone?: 0 | 1
}

/** POST tasks2/detail */
export interface TaskDetailRequest {
  taskID: Id
  dayID?: Id
  /** Whether the app reloads the task in the background: this doesn't mark it as read. */
  background?: boolean
}

export interface TaskDetailAnswer extends Answer {
  event: TaskEvent
  updateHistory: TaskUpdate[]
  /** 1 if somebody else is editing the task. */
  isLocked?: Flag
}

/** An edit of the task's content. */
export interface TaskUpdate {
  userID: Id
  createTime: number
}

/** POST tasks2/doAction and tasks2/remindAll */
export interface StatusActionRequest {
  /** Unix seconds when the user tapped, if the action was queued offline. */
  createTime?: number
  /** "markDone" and "submitResult" are sent as "do". */
  action: string
  taskID: Id
  dayID?: Id
  /** Key of the list in `TaskActions.elements`: a user ID or "global". */
  userID?: Id
  /** HTML. */
  result?: string
  ticket?: string
  additionalFields?: ActionFieldValue[]
}

/** `errors` is "INVALID_ACTION" if the action is no longer possible, because somebody else was faster. */
export interface StatusActionAnswer extends Answer {
  event: TaskEvent
}

/** POST tasks2/setSecondaryState. Empty strings resume the repair. */
export interface ParkingRequest {
  taskID: Id
  dayID?: Id
  state: string
  reason: string
}

export interface ParkingState {
  type: string
  label: string
  disabled?: Flag
  requiresReason?: Flag
}

/** POST tasks2/includeInAnalytics */
export interface IncludeInAnalyticsRequest {
  taskID: Id
  dayID?: Id
  includeInAnalytics: boolean
}

/** Type filters for lists and exports of tasks. */
export type TaskTypeFilter = 'TASK' | 'TODO' | 'TASK_TODO' | 'WALK' | 'INSPECTION'

/** POST tasks2.json, tasks2/repairs.json, guestRequest.json and the list path of a tool. */
export interface TaskListRequest {
  filter?: 'my' | 'all' | 'observed' | 'byMe' | 'forMe'
  showDone?: Flag
  showExpired?: Flag
  /** Return only the current occurrence of each series, out of those that match the other filters. */
  currentOnly?: Flag
  type?: string
  state?: string
  categoryID?: Id
  locationID?: Id
  /** Return only tasks in this category or location itself, not in those below it. */
  nodeOnly?: Flag
  userID?: Id
  groupID?: Id
  /** "DD.MM.YYYY", like `periodEnd`. */
  periodStart?: string
  periodEnd?: string
  taskID?: Id
  dayID?: Id
  singleItem?: Flag
  taskGroupID?: Id
  sort?: 'priority' | 'priority_old' | 'createTime' | 'createTimeDesc' | 'location' | 'newestState'
  /** "notParked", "parkingOnly", "normal", or the type of a parking state. */
  parkingState?: string
  quorlID?: Id
  priorityMin?: TaskPriority
  priorityMax?: TaskPriority
  /**
   * Whether the period selects tasks by the time when they were completed, instead of when they were created or due.
   */
  includeDoneInTimespan?: Flag
  ticket?: string
  /** Start of the requested page: `next` from the previous response. */
  first?: string
  /** Filters for the trees of a custom tool: the key of the tree, followed by "ID". */
  [treeFilter: `${string}ID`]: Id | undefined
}

export interface TaskListAnswer extends Answer {
  events: TaskEvent[]
  next?: string
  showMore: boolean
}

export type NotificationFlag =
  | 'commentCreater'
  | 'commentSubscriber'
  | 'commentRecipient'
  | 'stateChangeCreater'
  | 'stateChangeSubscriber'
  | 'stateChangeRecipient'
  | 'escalationSubscriber'
  | 'escalationRecipient'
  | 'escalationCreater'
  | 'createCreater'
  | 'createSubscriber'
  | 'createRecipient'

/** POST tasks2/countOnlyHers: open tasks that would have no recipient if a user left. */
export interface OnlyHersAnswer extends Answer {
  count: number
  /** Titles of the first few tasks. */
  titles: string[]
}
