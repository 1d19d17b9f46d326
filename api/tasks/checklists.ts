import type { AttachmentPool, AttachmentRecord } from '../entries/attachments.ts'
import type { Answer, Flag, Id } from '../common.ts'
import type { ItemRef } from '../entries/notifications.ts'
import type { TaskAction } from './taskActions.ts'

export type ChecklistMode = 'alone' | 'each' | 'cooperative'
export type QuestType = 'quest' | 'headline' | 'status' | 'checkpoint' | 'measurement'
/** The input that an item has for its answer, besides the checkbox. */
export type QuestResponseKind = 'none' | 'optional' | 'required' | 'number' | 'select'
export type QuestState = 'unset' | 'done' | 'problem' | 'skipped' | 'process'
export type FollowUpKind = 'repair' | 'guest' | 'task' | 'handover'

/** A tree node, or free text. Same format as in the app's search inputs. */
export interface ChecklistTag {
  type: 'category' | 'tag'
  ID?: Id
  name: string
  shortName?: string
}

export interface QuestMeta {
  statusOption?: 'y/n' | 'y/n/a' | 'o/n' | 'o/n/a'
  /** Type of the entry to create after a negative answer. */
  createEntry?: FollowUpKind | null
  /** Old form of `createEntry: 'repair'`. */
  createRepair?: Flag
  typeOption?: 'none' | 'custom'
  /**
   * The type of a follow-up entry. The server stores an ID. The editor uses an array, of which only the first element
   * counts.
   */
  type?: Id | ChecklistTag[]
  locationOption?: 'none' | 'custom' | 'task' | 'checkpoint'
  location?: Id | ChecklistTag[]
  locExtra?: string
  nfcRequired?: Flag
  tagRequired?: Flag
  /** Bytes of the tag in hexadecimal, separated by ":". */
  nfcID?: string
  smartTagID?: string
  numberMin?: string
  numberMax?: string
  numberStep?: string
  selectOptions?: string[]
  assetID?: Id
  disableCheckAll?: Flag
}

export interface QuestAsset {
  ID: Id
  name: string
  counterType?: string
  measurementType?: 'meterReading' | 'consumption'
  unit?: string
  counterFactor?: number
}

/** An item of a checklist. */
export interface Quest {
  ID?: Id
  checklistID?: Id
  /** ID of the item that this one was copied from. */
  formerQuestID?: Id
  /** Starts at 1. */
  pos?: number
  /** HTML. */
  quest?: string
  questType: QuestType
  response: QuestResponseKind
  /** null or an empty array if nothing is set. */
  meta?: QuestMeta | null | []
  asset?: QuestAsset
}

export interface Checklist {
  ID?: Id
  formerChecklistID?: Id
  title?: string
  mode?: ChecklistMode
  /** With "haccpTimeLimit", answers can't be changed after the time limit of the hotel. */
  flags?: string[]
  fixedOrder?: boolean
  quests: Quest[]
}

/** Progress of a checklist. */
export interface ChecklistMeta {
  /** Number of items, without subheadings. */
  questCount: number
  done: number
  problem: number
  skipped: number
  process?: number
  /** Number of recipients who each answer the checklist, if there are several. */
  recipients?: number
}

/** The entry that a checklist belongs to: a task, a handover, or the work in a room. */
export interface ChecklistSubject {
  taskID?: Id
  dayID?: Id
  handoverID?: Id
  quorlID?: Id
  type?: string
  title?: string
  [field: string]: unknown
}

/** An answer to an item. */
export interface QuestResponse {
  questID: Id
  /** ID of the recipient for whom the answer counts. */
  userID: Id
  /** ID of the user who gave the answer. */
  activeUserID: Id
  state: QuestState
  response?: string | number | null
  comment?: string | null
  createTime?: number
  formerResponse?: Partial<QuestResponse> | null
  attachements?: AttachmentRecord[]
  attachementPool?: AttachmentPool | null
  attachementPoolID?: Id | null
  instanceID?: Id | null
  /** The follow-up entry that was created from this answer. */
  meta?: { itemType: FollowUpKind; itemID: Id; dayID?: Id } | null
  /** Missing if the follow-up entry was deleted, or if the user may not read it. */
  item?: { type: 'tmEvent' | 'handover'; value: ItemRef }
  /** Whether the follow-up entry was deleted, so that the app offers to create it again. */
  isFollowUpDeleted?: boolean
}

/** POST {base}/save and {base}/save/{checklistID}. Fields of the checklist override those of the subject. */
export interface ChecklistSaveRequest extends Checklist, Omit<ChecklistSubject, 'title'> {
  /** Whether to keep the answers to the checklist that is replaced. */
  transferResponses?: boolean | 0
  /** If false, change the stored checklist instead of creating a copy. */
  copyList?: boolean
  allowEmptyQuests?: boolean
  isDraft?: boolean
}

export interface ChecklistSaveAnswer extends Answer {
  checklist: Checklist & { ID: Id }
}

/** POST {base}/respond */
export interface QuestRespondRequest
  extends
    Pick<QuestResponse, 'questID' | 'state' | 'response' | 'comment' | 'createTime' | 'formerResponse' | 'meta'>,
    Partial<Pick<QuestResponse, 'userID' | 'activeUserID'>> {
  checklistID: Id
  item: ChecklistSubject
  /** Unix seconds when the first attempt to send this answer failed. Only set for retries. */
  responseTime?: number
  /** `createTime` of the latest answer that the device knows. */
  latestResponseCreateTime?: number | 'unset'
  ticket?: string
}

export type RespondError = 'userIsNotARecipient' | 'noChangeAllowed' | 'otherResponseInMeantime'

export interface QuestRespondAnswer extends Answer {
  changes?: { new: QuestResponse[] }
  errors?: { key: string; data?: { questID?: Id; existingResponse?: QuestResponse } }[]
  warningMessage?: string
  info?: 'taskStateChanged' | 'checklistCompleted'
  /** The status actions that are now available for the task, by user ID or "global". */
  actions?: Record<string, TaskAction[]>
}

/** POST {base}/setIncomplete */
export interface SetIncompleteRequest {
  checklistID: Id
  item: ChecklistSubject
}

export interface SetIncompleteAnswer extends Answer {
  changes: { new: QuestResponse[] }
}
