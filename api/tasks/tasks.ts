import type { AttachmentRecord } from '../entries/attachments.ts'
import type { ChecklistMeta, QuestResponse } from './checklists.ts'
import type { CommentPool } from '../entries/comments.ts'
import type { Answer, Flag, Id, RecipientsJson } from '../common.ts'
import type { RepeatRule } from '../time/repeats.ts'
import type { ActionBox, ActionFieldValue, TaskActions } from './taskActions.ts'
import type { FinishType, RecipientState, TaskState } from './taskStates.ts'
import type { RoomStates } from '../roomStates.ts'

/** The task types of the tools that a quorl defines come to these. */
export type TaskKind = 'TASK' | 'TODO' | 'REPAIR' | 'GUEST' | 'WALK' | 'INSPECTION'

export type TaskPriority = 'low' | 'normal' | 'high' | 'max'

export interface TaskRecipient {
  recipientID: Id
  stateString: RecipientState
  since?: number
}

/** One change of state. */
export interface TaskHistoryRow {
  /** The recipient it is about; "0" or null when it is about the whole entry. */
  userID: Id | null
  createrID: Id
  result?: string
  /** Why it was put on hold. Markup. */
  reason?: string
  /** The files of the result. */
  attachements?: AttachmentRecord[]
  createTime: number
  /** What was done, and where it led. */
  action?: string
  stateString?: TaskState
}

/** A subscriber observes the entry; an ignorer has muted it. */
export type TaskRole = 'CREATER' | 'RECIPIENT' | 'SUBSCRIBER' | 'DISPATCHER' | 'IGNORER'

/** One day of an entry; without a `dayID` it is a to-do. */
export interface TaskEvent {
  taskID: Id
  dayID?: Id
  /** Names the day in notifications and activities. */
  eventID: Id
  /** A `TaskKind` or the task type of a tool. */
  type: string
  quorlID: Id
  title: string
  /** Markup. */
  text: string
  stateString: TaskState
  /** The key of a repair's parking state. */
  secondaryState?: string
  priority?: TaskPriority
  /** 0 when there is none. */
  deadline: number
  createTime: number
  createrID: Id
  categoryID?: Id
  /** The node's name, for those who do not hold the tree. */
  catName?: string
  /** What was typed in place of a node or after it. */
  catExtra?: string
  locationID?: Id
  locName?: string
  locExtra?: string
  /** How the room is in which it is still to be done. */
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
    /** "NONE" when nobody is told of the creation. */
    notificationType?: string
  }
  recipients: TaskRecipient[]
  /** By user id. */
  roles: Record<string, TaskRole[]>
  rights: {
    edit: boolean
    comment: boolean
    delete?: boolean
    /** Put a repair on hold, and take it up again. */
    park?: boolean
  }
  actions?: TaskActions
  /** Who was chosen, where `recipients` names each person. */
  realRecipients: RecipientsJson
  observers: RecipientsJson
  history: TaskHistoryRow[]
  repeat?: RepeatRule
  /** The entry's other days. */
  repeats?: RepeatRef[]
  taskGroupID?: Id
  clMeta?: ChecklistMeta
  /** Only in the detail. */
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
  /** What a tool's own fields hold, by name; those of type "tree" as JSON text. */
  additionalFields?: Record<string, unknown>
  notificationConfig?: Partial<Record<NotificationFlag, boolean>>
  reminder?: Partial<Record<'CREATER' | 'RECIPIENTS' | 'SUBSCRIBER', string>>
  escalationType?: string
  /** When the escalation is due. */
  escalationTime?: number
  isTemplate?: boolean
  isDraft?: boolean
}

export interface RepeatRef {
  taskID: Id
  dayID: Id
  deadline: number
  stateString: TaskState
  /** A later day that somebody has begun: it isn't deleted with an earlier one. */
  staysAlone?: 0 | 1
}

/** POST tasks2/detail */
export interface TaskDetailRequest {
  taskID: Id
  dayID?: Id
  /** Somebody else's change asks, not the reader: nothing counts as read. */
  background?: boolean
}

export interface TaskDetailAnswer extends Answer {
  event: TaskEvent
  updateHistory: TaskUpdate[]
  /** 1 while somebody else edits. */
  isLocked?: Flag
}

/** One edit of the entry itself. */
export interface TaskUpdate {
  userID: Id
  createTime: number
}

/** POST tasks2/doAction and tasks2/remindAll */
export interface StatusActionRequest {
  /** When she tapped it, where it had to wait. */
  createTime?: number
  /** "markDone" and "submitResult" travel as "do". */
  action: string
  taskID: Id
  dayID?: Id
  /** The list that the action stands in: a user id or "global". */
  userID?: Id
  /** Markup. */
  result?: string
  ticket?: string
  additionalFields?: ActionFieldValue[]
}

/** `errors` is "INVALID_ACTION" when somebody was faster. */
export interface StatusActionAnswer extends Answer {
  event: TaskEvent
}

/** POST tasks2/setSecondaryState; empty texts end the parking. */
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

/** By which types lists and exports of tasks are filtered. */
export type TaskTypeFilter = 'TASK' | 'TODO' | 'TASK_TODO' | 'WALK' | 'INSPECTION'

/** POST tasks2.json, tasks2/repairs.json, guestRequest.json and the list path of a tool. */
export interface TaskListRequest {
  filter?: 'my' | 'all' | 'observed' | 'byMe' | 'forMe'
  showDone?: Flag
  showExpired?: Flag
  type?: string
  state?: string
  categoryID?: Id
  locationID?: Id
  /** Only what is filed at these nodes themselves, not below them. */
  nodeOnly?: Flag
  userID?: Id
  groupID?: Id
  /** "DD.MM.YYYY", as `periodEnd`. */
  periodStart?: string
  periodEnd?: string
  taskID?: Id
  dayID?: Id
  singleItem?: Flag
  taskGroupID?: Id
  sort?: 'priority' | 'priority_old' | 'createTime' | 'createTimeDesc' | 'location' | 'newestState'
  /** "notParked", "parkingOnly", "normal" or the type of a parking state. */
  parkingState?: string
  quorlID?: Id
  priorityMin?: TaskPriority
  priorityMax?: TaskPriority
  /** The period holds what was done in it, whenever it was created or due. */
  includeDoneInTimespan?: Flag
  ticket?: string
  /** `next` of the chunk before. */
  first?: string
  /** A tool's trees: the tree's key followed by "ID". */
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

/** POST tasks2/countOnlyHers */
export interface OnlyHersAnswer extends Answer {
  count: number
  /** The first ones. */
  titles: string[]
}
