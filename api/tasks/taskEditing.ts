import type { Answer, Flag, Id, RecipientsJson } from '../common.ts'
import type { CustomFieldValue } from './customFields.ts'
import type { RepeatRule } from '../time/repeats.ts'
import type { ActionFieldValue } from './taskActions.ts'
import type { NotificationFlag, TaskEvent, TaskPriority } from './tasks.ts'
import type { FinishType, TaskState } from './taskStates.ts'
import type { Editing } from '../entries/templates.ts'

export type EditMode = 'onlyMe' | 'future'

/** POST tasks2/edit and the edit path of a tool. Times are "@" and unix seconds. */
export interface TaskEditRequest {
  silent?: boolean
  editOptions: {
    /** 0 for a new entry. */
    taskID: Id
    dayID?: Id
    editMode?: EditMode
    /** The kind; for a template followed by "_TEMPLATE". */
    type?: string
    becomeCreater?: boolean
    newCreaterID?: Id
    sendCreateNotification?: boolean
  }
  stateOptions: {
    finishType?: FinishType
    needsAcception?: Flag
    needsEvaluation?: Flag
    needsResult?: Flag
    recipientEdit?: Flag
    privateResult?: Flag
  }
  timeOptions: {
    start?: string
    repeatType?: RepeatRule['type']
    repeatEndDate?: string
    rate?: number | string
    dayOfWeek?: number[]
    /** As in a `RepeatRule`. */
    dayInMonth?: number
  }
  notificationOptions?: { role: Partial<Record<'CREATER' | 'RECIPIENTS' | 'SUBSCRIBER', number | string>> }
  basicData: {
    head: string
    text: string
    quorlID: Id
    notifyType?: string
    isDraft?: boolean
    templateID?: Id
    includeInAnalytics?: boolean
    priority?: TaskPriority
    ticket?: string
    notificationConfig?: Partial<Record<NotificationFlag, Flag>>
    detailMeta?: { escalationType?: string; escalationTime?: number | string }
    /** Joined by ",". */
    tags?: string
    categoryID?: Id
    category?: string
    locationID?: Id
    location?: string
    isPublic?: number | string
    deadlineType?: 'deadline' | 'noDeadline'
    additionalFields?: ActionFieldValue[]
  }
  ignoreEscalationData?: boolean
  recipients?: RecipientsJson
  observers?: RecipientsJson
  dataTypeID?: Id
  customFieldsValues?: CustomFieldValue[] | null
}

/** `errors` names what is wrong: "DAYID_COLLISION", "NO_VALID_USER_LEFT", "HEADLINE_TOO_LONG" ... */
export interface TaskEditAnswer extends Answer, Editing {
  event: TaskEvent
  /** The two days that collide. */
  errorInfo?: Record<'appointment1' | 'appointment2', { name: string; start: number; end: number }>
}

/** POST tasks2/delete */
export interface TaskDeleteRequest {
  editOptions: { editMode: EditMode; taskID: Id; dayID?: Id }
}

/** POST tasks2/getRepeats */
export interface RepeatDaysAnswer extends Answer {
  repeats: RepeatDay[]
}

export interface RepeatDay {
  /** "YYYY/MM/DD", which every browser reads as a local day once a time follows. */
  d: string
  startDayID: Id
  statusType: TaskState
  initialState?: TaskState
}

/** POST tasks2/deleteRepeats */
export interface DeleteRepeatsRequest {
  taskID: Id
  dayIDs: Id[]
}
