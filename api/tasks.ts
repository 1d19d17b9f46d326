import type { AttachmentRecord } from './attachments.ts'
import type { QuestResponse } from './checklists.ts'
import type { CommentPool } from './comments.ts'
import type { Answer, Flag, Id } from './common.ts'
import type { GenericField } from './fields.ts'
import type { PdfOptions, PdfRequest } from './pdf.ts'
import type { SearchRequest } from './search.ts'
import type { RecipientState } from './taskStates.ts'

export type TaskState = 'pending' | 'inEvaluation' | 'inDispatch' | 'inProgress' | 'inProcess' | 'expired' | 'done'

/** The task types of the tools that a quorl defines come to these. */
export type TaskKind = 'TASK' | 'TODO' | 'REPAIR' | 'GUEST' | 'WALK' | 'INSPECTION'

export type TaskActionName =
  | 'remind'
  | 'finish'
  | 'accept'
  | 'regress'
  | 'cancel'
  | 'process'
  | 'reopen'
  | 'do'
  | 'dispatch'
  | 'dispatchWithChanges'

export type TaskPriority = 'low' | 'normal' | 'high' | 'max'
/** One recipient completes the entry, each does, or all do together. */
export type FinishType = 'one' | 'all' | 'coop'

/** One action that a person is offered. */
export interface TaskAction {
  /** A server's `TaskActionName`, or what the app makes of it for display. */
  action: string
  needsResult?: boolean
  additionalFields?: GenericField[]
  /** The list that the action stands in: a user id or "global". Set by the app. */
  userID?: Id
}

export interface TaskActions {
  /** How many lists there are. */
  length: number
  elements: Record<string, TaskAction[]>
}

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
  /** The files of the result. */
  attachements?: AttachmentRecord[]
  createTime: number
  /** What was done, and where it led. */
  action?: string
  stateString?: TaskState
}

export interface RepeatRule {
  type: 'noRepeat' | 'daily' | 'weekly' | 'monthly' | 'monthCount' | 'annual'
  /** Every n-th day, week, month or year. */
  rate: number
  /** The last repetition: noon of its day, as if the hotel's clocks showed UTC. */
  end?: number
  isAllDay?: boolean
  /** Monday is 1, Sunday 7. */
  dayOfWeek?: number[]
  /**
   * The day of the month that is meant, where the entry's own month is too short for it: 31 for one that is due on
   * 28 February. From 29 on it stands for the month's last Monday, too, where the fourth one had to do.
   */
  dayInMonth?: number
}

export interface ChecklistMeta {
  questCount: number
  done: number
  problem: number
  skipped: number
  process?: number
  /** How many people answer. */
  recipients: number
}

export interface RecipientsJson {
  user?: Id[]
  group?: Id[]
  all?: boolean
}

/** A subscriber observes the entry; an ignorer has muted it. */
export type TaskRole = 'CREATER' | 'RECIPIENT' | 'SUBSCRIBER' | 'DISPATCHER' | 'IGNORER'

/** A box with buttons and values that a tool shows on its entries. */
export interface ActionBox {
  /** Markup. */
  headline: string
  label?: { text: string; class?: string }
  show?: boolean
  buttons?: ActionBoxButton[]
  user?: Id
  time?: number
  values?: ActionBoxValue[]
}

export interface ActionBoxButton {
  label: string
  /** The name of one of the entry's actions, or the action itself. */
  action?: string | TaskAction
  class_m?: string
  options?: { label: string; action: string | TaskAction }[]
}

export interface ActionBoxValue {
  label?: string
  type: 'bool' | 'string' | 'text' | 'time' | 'user_group' | 'number' | 'tree' | 'select' | 'tmEvent' | 'handover'
  value: unknown
}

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
  housekeeping?: unknown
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
  eventID?: Id
  deadline: number
  stateString: TaskState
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

/** One filled additional field. */
export interface ActionFieldValue {
  name: string
  meta?: unknown
  value: unknown
}

/** POST tasks2/doAction and tasks2/remindAll */
export interface StatusActionRequest {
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

export type EditMode = 'onlyMe' | 'future'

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
  statusType?: TaskState
  initialState?: TaskState
}

/** POST tasks2/deleteRepeats */
export interface DeleteRepeatsRequest {
  taskID: Id
  dayIDs: Id[]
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
export interface TaskEditAnswer extends Answer {
  event: TaskEvent
  /** The two days that collide. */
  errorInfo?: Record<'appointment1' | 'appointment2', { name: string; start: number; end: number }>
}

/** One stored value of a custom field; only the column of the field's type is set. */
export interface CustomFieldValue {
  customFieldID: Id
  numberValue?: number | null
  stringValue?: string | null
  textValue?: string | null
  /** "YYYY-MM-DD" */
  dateValue?: string | null
  datetimeValue?: number | null
  booleanValue?: Flag | null
}

export interface CustomField {
  ID: Id
  name: string
  fieldType: 'string' | 'text' | 'number' | 'bool' | 'date' | 'datetime' | 'select' | 'radio'
  /** "Y" for a field that must be filled. */
  isRequired?: string
  /** Wins over `isRequired`. */
  required?: boolean
  meta?: {
    min?: number
    max?: number
    steps?: number
    options?: { value: string; label: string }[]
    verticalOrient?: boolean
    hideDate?: boolean
    hideTime?: boolean
  }
}

/** POST customField/dataTypeInfo/{dataTypeID} */
export interface DataTypeAnswer extends Answer {
  dataTypeInfo: { customFields: CustomField[] }
}

/** POST customField/listCustomFieldValues */
export interface CustomFieldValuesAnswer extends Answer {
  customFieldValuesList: CustomFieldValue[]
}

/** What a PDF dialog sends of its choices. */
export interface TaskPdfOptions extends PdfOptions {
  type?: string
  tableCol?: boolean
  description?: boolean
  checklist?: boolean
  checklistDetails?: boolean
  table?: Partial<Record<'priority' | 'deadline' | 'type' | 'title' | 'location' | 'attachements', boolean>>
}

/** POST tasks2/showPDFVersion and tasks2/showListPDFVersion */
export interface TaskPdfRequest extends PdfRequest {
  taskID?: Id
  dayID?: Id
  pdfOption: TaskPdfOptions
  type?: string
  /** The list's request body, or that of its search. */
  filters?: TaskListRequest | (SearchRequest & { q: string })
  hasChecklist?: boolean
  sections?: Record<string, string>
}

export type TaskExportColumn =
  | 'position'
  | 'id'
  | 'title'
  | 'creater'
  | 'recipients'
  | 'location'
  | 'locationPath'
  | 'category'
  | 'categoryPath'
  | 'ticket'
  | 'createTime'
  | 'priority'
  | 'newestState'
  | 'userNewestState'
  | 'timeNewestState'
  | 'text'
  | 'deadline'
  | 'timeProcess'
  | 'link'
  | 'result'
  | 'comments'

/** POST tmExport/task2Export, tmExport/tm2Export and tmExport/tmToolExport */
export interface TaskExportRequest {
  type: string
  cols: Record<string, boolean>
  minDate?: string
  maxDate?: string
  quorlID: Id
  /** "csv" asks for {csv}; without it the answer is an XLSX file as base64 text. */
  format?: 'csv' | 'xlsx'
}
