import type { Answer, Flag, Id, RecipientsJson } from '../common.ts'
import type { CustomFieldValue } from './customFields.ts'
import type { RepeatRule } from '../time/repeats.ts'
import type { ActionFieldValue } from './taskActions.ts'
import type { NotificationFlag, TaskEvent, TaskPriority } from './tasks.ts'
import type { FinishType, TaskState } from './taskStates.ts'
import type { Editing } from '../entries/templates.ts'

/** Which occurrences of a series are changed: "onlyMe" is this one, "future" this one and all later ones. */
export type EditMode = 'onlyMe' | 'future'

/** POST tasks2/edit and the edit path of a tool. Times are sent as "@" and Unix seconds. */
export interface TaskEditRequest {
  silent?: boolean
  editOptions: {
    /** 0 for a new task. */
    taskID: Id
    dayID?: Id
    editMode?: EditMode
    /** The type of task. For a template, "_TEMPLATE" is appended. */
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
    /** See `RepeatRule`. */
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
    /** Separated by commas. */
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

/** `errors` has keys such as "DAYID_COLLISION", "NO_VALID_USER_LEFT" or "HEADLINE_TOO_LONG". */
export interface TaskEditAnswer extends Answer, Editing {
  event: TaskEvent
  /** The two occurrences that are on the same date. */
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
  /** "YYYY/MM/DD". Together with a time, every browser parses this format as local time. */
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
