import type { AttachmentPool, AttachmentRecord } from '../entries/attachments.ts'
import type { Answer, Flag, Id } from '../common.ts'
import type { ItemRef } from '../entries/notifications.ts'
import type { TaskAction } from './taskActions.ts'

export type ChecklistMode = 'alone' | 'each' | 'cooperative'
export type QuestType = 'quest' | 'headline' | 'status' | 'checkpoint' | 'measurement'
/** What answer text an item takes. */
export type QuestResponseKind = 'none' | 'optional' | 'required' | 'number' | 'select'
export type QuestState = 'unset' | 'done' | 'problem' | 'skipped' | 'process'
export type FollowUpKind = 'repair' | 'guest' | 'task' | 'handover'

/** A node of a tree, or free text, as search pickers hold it. */
export interface ChecklistTag {
  type: 'category' | 'tag'
  ID?: Id
  name: string
  shortName?: string
}

export interface QuestMeta {
  statusOption?: 'y/n' | 'y/n/a' | 'o/n' | 'o/n/a'
  /** The kind of entry that a negative answer creates. */
  createEntry?: FollowUpKind | null
  /** Older form of `createEntry` "repair". */
  createRepair?: Flag
  typeOption?: 'none' | 'custom'
  /** The server keeps an id, the editor a list whose first element counts. */
  type?: Id | ChecklistTag[]
  locationOption?: 'none' | 'custom' | 'task' | 'checkpoint'
  location?: Id | ChecklistTag[]
  locExtra?: string
  nfcRequired?: Flag
  tagRequired?: Flag
  /** The tag's bytes in hexadecimal, joined by ":". */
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

/** One item of a checklist. */
export interface Quest {
  ID?: Id
  checklistID?: Id
  /** The item that this one was copied from. */
  formerQuestID?: Id
  /** Counted from 1. */
  pos?: number
  /** Markup. */
  quest?: string
  questType: QuestType
  response: QuestResponseKind
  /** Comes as null or as an empty list when nothing is set. */
  meta?: QuestMeta | null | []
  asset?: QuestAsset
}

export interface Checklist {
  ID?: Id
  formerChecklistID?: Id
  title?: string
  mode?: ChecklistMode
  /** "haccpTimeLimit": answers can't be changed any more after the quorl's time limit. */
  flags?: string[]
  fixedOrder?: boolean
  quests: Quest[]
}

/** How far a checklist has come. */
export interface ChecklistMeta {
  /** Items without subheadings. */
  questCount: number
  done: number
  problem: number
  skipped: number
  process?: number
  /** How many people answer, where an entry has several. */
  recipients?: number
}

/** What a checklist belongs to: an entry, a handover, a room's work. */
export interface ChecklistSubject {
  taskID?: Id
  dayID?: Id
  handoverID?: Id
  quorlID?: Id
  type?: string
  title?: string
  [field: string]: unknown
}

/** The answer to one item. */
export interface QuestResponse {
  questID: Id
  /** The recipient for whom the answer counts. */
  userID: Id
  /** Who gave it. */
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
  /** The entry that was created from this answer. */
  meta?: { itemType: FollowUpKind; itemID: Id; dayID?: Id } | null
  item?: { type: 'tmEvent' | 'handover'; value: ItemRef }
}

/** POST {base}/save and {base}/save/{checklistID}: the subject's fields, overlaid with the checklist's. */
export interface ChecklistSaveRequest extends Checklist, Omit<ChecklistSubject, 'title'> {
  /** Keeps the answers of the checklist that is replaced. */
  transferResponses?: boolean | 0
  /** false changes the stored checklist in place of a copy. */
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
  /** When its first sending failed; only on an answer that is sent again. */
  responseTime?: number
  /** The newest answer that the device knows. */
  latestResponseCreateTime?: number | 'unset'
  ticket?: string
}

export type RespondError = 'userIsNotARecipient' | 'noChangeAllowed' | 'otherResponseInMeantime'

export interface QuestRespondAnswer extends Answer {
  changes?: { new: QuestResponse[] }
  errors?: { key: string; data?: { questID?: Id; existingResponse?: QuestResponse } }[]
  warningMessage?: string
  info?: 'taskStateChanged' | 'checklistCompleted'
  /** The status actions now offered, by user id or "global". */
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
